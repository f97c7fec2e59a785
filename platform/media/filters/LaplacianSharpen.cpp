/*
 * Sharpens a picture through its brightness only. A first pass copies the brightness of the first
 * plane, or computes it from packed pixels, into brightness_; a second pass compares each value
 * with its neighbours there and writes the difference back into the frame. Both run in slices of
 * rows, and the second needs the first to be complete.
 */
#include <algorithm>
#include <cstring>
#include <vector>

#include "frame/Slices.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Colour.h"

namespace AVBased {

namespace {

// Adds to each pixel how much brighter it is than its four neighbours. Colours stay: they would get fringes.
class LaplacianSharpen : public VideoFilter {
  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    const Picture picture(frame, Picture::withoutPads);
    const Plane& plane = picture.planes[0];
    const int width = plane.width, height = plane.height;
    if (width == 0 || height == 0) return;
    // One spare column on each side lets the inner loop read x - 1 and x + 1 without testing for
    // the edges.
    const size_t stride = static_cast<size_t>(width) + 2;
    brightness_.resize(stride * height);
    InSlices(height, 32, [&](int first, int last) {
      for (int y = first; y < last; ++y) {
        uint8_t* row = &brightness_[stride * y];
        if (picture.packed)
          GetBrightness(plane.Pixels(y), width, row + 1);
        else
          std::memcpy(row + 1, plane.Row(y), width);
        row[0] = row[1];
        row[width + 1] = row[width];
      }
    });
    // A separate pass, because rows are changed in place here while their neighbours, perhaps in
    // another slice, still need the old brightness.
    InSlices(height, 32, [&](int first, int last) {
      std::vector<int16_t> detail(width);
      for (int y = first; y < last; ++y) {
        const uint8_t* row = &brightness_[stride * y + 1];
        // The top and bottom rows stand in for their own missing neighbour, which then adds no
        // difference.
        const uint8_t* above = y > 0 ? row - stride : row;
        const uint8_t* below = y < height - 1 ? row + stride : row;
        // A pixel of 100 among neighbours of 90 gets 400 - 360 = 40 and ends at 140; an even area
        // gets 0. The extremes, ±1020, fit 16 bits.
        for (int x = 0; x < width; ++x)
          detail[x] = static_cast<int16_t>(4 * row[x] - row[x - 1] - row[x + 1] - above[x] - below[x]);
        if (picture.packed)
          AddToPixels(plane.Pixels(y), width, detail.data());
        else
          AddToLuma(plane.Row(y), width, detail.data());
      }
    });
  }

  static void GetBrightness(const uint32_t* pixels, int count, uint8_t* __restrict brightness) {
    for (int i = 0; i < count; ++i) {
      const uint32_t pixel = pixels[i];
      // The weights add up to 256, so white stays 255 after the shift; 128 rounds.
      brightness[i] = static_cast<uint8_t>(
          (29 * (pixel & 255) + 150 * (pixel >> 8 & 255) + 77 * (pixel >> 16 & 255) + 128) >> 8);
    }
  }

  static void AddToPixels(uint32_t* pixels, int count, const int16_t* __restrict detail) {
    for (int i = 0; i < count; ++i) {
      const int pixel = static_cast<int>(pixels[i]);
      const int b = std::clamp((pixel & 255) + detail[i], 0, 255);
      const int g = std::clamp((pixel >> 8 & 255) + detail[i], 0, 255);
      const int r = std::clamp((pixel >> 16 & 255) + detail[i], 0, 255);
      // All three colours moved by the same amount, and the top byte is kept as it was.
      pixels[i] = (pixels[i] & 0xFF000000) | static_cast<uint32_t>(r << 16 | g << 8 | b);
    }
  }

  static void AddToLuma(uint8_t* luma, int count, const int16_t* __restrict detail) {
    for (int i = 0; i < count; ++i)
      luma[i] = static_cast<uint8_t>(std::clamp(luma[i] + detail[i], black, white));
  }

  std::vector<uint8_t> brightness_;  // of the picture before, with its edges repeated left and right
};

const Offer<IVideoFilter> offer("simple_laplacian_sharpen",
                                [](IAVManager*) -> IVideoFilter* { return new LaplacianSharpen; });

}  // namespace

}  // namespace AVBased
