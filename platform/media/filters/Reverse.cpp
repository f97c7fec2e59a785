/*
 * Flips a picture left to right, top to bottom or both, in place. Set stores the two switches;
 * Apply flips each plane accordingly and then brings the frame's border data and field order in
 * line with the moved pixels. With both switches off the frame isn't touched.
 */
#include <algorithm>

#include "frame/Slices.h"
#include "media/filters/Number.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Plane.h"

namespace AVBased {

namespace {

class Reverse : public VideoFilter {
  void Set(std::string_view name, const char* value) override {
    // A text without a number counts as 0 and so turns the switch off.
    if (name == "mirror") mirror_ = ToNumber(value, 0) != 0;
    if (name == "vertical") vertical_ = ToNumber(value, 0) != 0;
  }

  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    if (!mirror_ && !vertical_) return;
    const Picture picture(frame, Picture::withPads);
    for (int i = 0; i < picture.planeCount; ++i) Flip(picture.planes[i], picture.packed);

    // The borders moved with the pixels, so each takes the width of the opposite one.
    Borders borders = GetBorders(frame);
    if (mirror_) std::swap(borders.left, borders.right);
    if (vertical_) std::swap(borders.top, borders.bottom);
    frame->SetBorderData(&borders, sizeof borders);

    // Of an even number of rows, the last one belongs to the other field than the first.
    if (vertical_ && picture.Height() % 2 == 0) frame->SetTopFieldFirst(!frame->IsTopFieldFirst());
  }

  void Flip(const Plane& plane, bool packed) const {
    // Only the upper half is walked, as each step swaps two rows: of 5 rows, 0 and 1 change places
    // with 4 and 3, and row 2 stays.
    if (vertical_)
      InSlices(plane.height / 2, 64, [&](int first, int last) {
        for (int y = first; y < last; ++y)
          std::swap_ranges(plane.Row(y), plane.Row(y) + plane.width * (packed ? 4 : 1),
                           plane.Row(plane.height - 1 - y));
      });
    // Packed pixels are reversed as whole 32-bit values, which keeps the order of the bytes within
    // each.
    if (mirror_)
      InSlices(plane.height, 64, [&](int first, int last) {
        for (int y = first; y < last; ++y)
          packed ? std::reverse(plane.Pixels(y), plane.Pixels(y) + plane.width)
                 : std::reverse(plane.Row(y), plane.Row(y) + plane.width);
      });
  }

  bool mirror_ = false, vertical_ = false;
};

const Offer<IVideoFilter> offer("reverse", [](IAVManager*) -> IVideoFilter* { return new Reverse; });

}  // namespace

}  // namespace AVBased
