/*
 * Turns a picture by a quarter and fits it into the middle of a frame whose size doesn't change.
 * Apply takes a scaled copy of the frame, turns and shrinks it, blanks the frame and lays the copy
 * over it. GetWindow gives the room that the turned picture may take.
 */
#include <QTransform>
#include <algorithm>
#include <cstring>

#include "media/filters/Number.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Colour.h"
#include "media/pixels/Overlay.h"

namespace AVBased {

namespace {

// A picture turned by 90° is later cut to the 4:3 window in its middle (its sides or its top and bottom go),
// so all of it must fit in there.
QRect GetWindow(int width, int height) {
  // 1920x1080 loses 240 on each side, which leaves 1440x1080; 720x1280 loses 370 at each end,
  // which leaves 720x540. A wide picture narrower than 4:3 gives a negative number, later raised
  // to 0.
  const int sides = width > height ? (width - height * 4 / 3) / 2 : 0;
  const int ends = width > height ? 0 : (height - width * 3 / 4) / 2;
  return QRect(0, 0, width, height).adjusted(std::max(sides, 0), ends, -std::max(sides, 0), -ends);
}

void Clear(const Picture& picture) {
  for (int i = 0; i < picture.planeCount; ++i)
    for (int y = 0; y < picture.planes[i].height; ++y)
      std::memset(picture.planes[i].Row(y),
                  picture.packed ? 0
                  : i == 0       ? black
                                 : noColour,
                  size_t(picture.planes[i].width) * (picture.packed ? 4 : 1));
}

class Rotate90 : public VideoFilter {
  void Set(std::string_view name, const char* value) override {
    // Only 2 means clockwise; another number, or none, turns the other way. Without this parameter
    // the initial value, clockwise, holds.
    if (name == "Rotate90XDerection") clockwise_ = ToNumber(value, 0) == 2;
  }

  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    const Picture picture(frame, Picture::withPads);
    const QSize size(picture.Width(), picture.Height());
    if (size.isEmpty()) return;
    const QRect window = GetWindow(size.width(), size.height());
    // 1920x1080 becomes about 607x1080. At least one pixel is kept each way, since a very long
    // picture could shrink to nothing.
    const QSize fitted = size.transposed().scaled(window.size(), Qt::KeepAspectRatio).expandedTo({1, 1});
    const QImage turned = scaler_.Scale(frame, size)
                              .transformed(QTransform().rotate(clockwise_ ? 90 : -90))
                              .scaled(fitted, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // Must come after the turned copy is made, as that is read from this same frame.
    Clear(picture);
    LayOver(frame, {(size.width() - fitted.width()) / 2, (size.height() - fitted.height()) / 2}, turned);
    // The old borders no longer match the new picture, so default ones replace them.
    Borders none;
    frame->SetBorderData(&none, sizeof none);
  }

  bool clockwise_ = true;
  FrameScaler scaler_;
};

const Offer<IVideoFilter> offer("EffectNameRotate90X",
                                [](IAVManager*) -> IVideoFilter* { return new Rotate90; });

}  // namespace

}  // namespace AVBased
