#include <algorithm>

#include "media/filters/Number.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Overlay.h"

namespace AVBased {

namespace {

// Depth for red and cyan glasses. A flat picture has none to tell, so what is lower is taken to be nearer, as
// the ground is: there the two eyes' pictures lie further apart.
class Anaglyph : public VideoFilter {
  void Set(std::string_view name, const char* value) override {
    if (name == "2d_3d_type") on_ = ToNumber(value, 0) != 0;
    if (name == "2d_3d_depth") depth_ = std::clamp(ToNumber(value, 0), 0.0, 100.0);
  }

  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    const Picture whole(frame, Picture::withPads);
    const QRect area = GetRoomInsideBorders(frame);
    if (!on_ || area.isEmpty()) return;
    const QImage flat = scaler_.Scale(frame, {whole.Width(), whole.Height()}).copy();
    // Of the lowest row, for each eye: half a percent of the width at depth 0, two percent at 100.
    const double most = area.width() * (0.005 + 0.00015 * depth_);
    LayOver(frame, area, [&](int x, int y, int count, uint32_t* pixels) {
      const auto* row = reinterpret_cast<const uint32_t*>(flat.constScanLine(y));
      const auto at = [&](int column) { return row[std::clamp(column, area.left(), area.right())]; };
      const int shift = qRound(most * (y - area.top()) / area.height());
      for (int i = 0; i < count; ++i)
        pixels[i] = 0xFF000000 | (at(x + i - shift) & 0xFF0000) | (at(x + i + shift) & 0xFFFF);
    });
  }

  bool on_ = true;
  double depth_ = 0;
  FrameScaler scaler_;
};

const Offer<IVideoFilter> offer("2D_3D_TransForm", [](IAVManager*) -> IVideoFilter* { return new Anaglyph; });

}  // namespace

}  // namespace AVBased
