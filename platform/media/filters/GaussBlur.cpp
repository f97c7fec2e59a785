/*
 * Softens a picture plane by plane with a 5 × 5 blur. Remember first copies the plane, then each
 * row is summed from five rows of the copy and after that from five neighbours along the row.
 * Splitting it so takes ten products' worth of pixels instead of twenty-five. The copy is shared
 * by the slices and must be complete before the first of them writes.
 */
#include <QRgb>
#include <algorithm>
#include <atomic>
#include <cstring>
#include <vector>

#include "frame/Slices.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Plane.h"

namespace AVBased {

namespace {

// A row or column of the 5 × 5 weights, from its middle outwards. The sum over all five is 16.
struct Weights {
  int centre, near, far;
};
constexpr Weights fullSize = {6, 4, 1};
// The variance is 2 * 2 / 16 = 1/4, a spread of half a pixel; for the full size it is (2 * 4 + 2 *
// 4) / 16 = 1, a spread of one.
constexpr Weights halfSize = {12, 2, 0};  // the same softness seen in planes of half the size

class GaussBlur : public VideoFilter {
  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    const Picture picture(frame, Picture::withoutPads);
    for (int i = 0; i < picture.planeCount; ++i)
      Blur(picture.planes[i], picture.packed ? 4 : 1, i == 0 ? fullSize : halfSize);
  }

  void Blur(const Plane& plane, int step, Weights weights) {
    const int bytes = plane.width * step, margin = 2 * step;
    if (bytes == 0 || plane.height == 0) return;
    // Rows are written in place while their neighbours are still needed as they were, also by
    // other slices, so all reading is done from the copy.
    const bool translucent = Remember(plane, step);
    InSlices(plane.height, 32, [&](int first, int last) {
      std::vector<uint16_t> sums(static_cast<size_t>(bytes + 2 * margin));
      for (int y = first; y < last; ++y) {
        const auto row = [&](int offset) {
          // Beyond the top and bottom the outermost row is repeated.
          return before_.data() + size_t(bytes) * std::clamp(y + offset, 0, plane.height - 1);
        };
        SumRows(row(-2), row(-1), row(0), row(1), row(2), bytes, weights, &sums[margin]);
        for (int i = 0; i < margin; ++i) {
          // The outermost pixels are repeated two deep on both sides, as far as the weights reach;
          // i % step keeps each channel with its own kind.
          sums[i] = sums[margin + i % step];
          sums[margin + bytes + i] = sums[margin + bytes - step + i % step];
        }
        SumColumns(sums.data(), bytes, step, weights, plane.Row(y));
        if (!translucent) continue;
        // The whole plane was summed premultiplied, so opaque rows go through this too: blurring
        // may have brought them translucency from a neighbour.
        for (int x = 0; x < plane.width; ++x) plane.Pixels(y)[x] = qUnpremultiply(plane.Pixels(y)[x]);
      }
    });
  }

  // Copies the plane. Where it is translucent, hidden colours must not shine through: true tells that the
  // copy is premultiplied.
  bool Remember(const Plane& plane, int step) {
    const size_t bytes = size_t(plane.width) * step;
    before_.resize(bytes * plane.height);
    std::atomic<bool> translucent = false;
    InSlices(plane.height, 64, [&](int first, int last) {
      for (int y = first; y < last; ++y) {
        uint8_t* to = &before_[bytes * y];
        std::memcpy(to, plane.Row(y), bytes);
        if (step != 4) continue;
        uint32_t* pixels = reinterpret_cast<uint32_t*>(to);
        uint32_t all = 0xFFFFFFFF;
        // The top byte stays 255 only if it is 255 in each pixel of the row.
        for (int x = 0; x < plane.width; ++x) all &= pixels[x];
        // Premultiplying changes nothing in an opaque row, so it fits in with the others as it is.
        if (all >> 24 == 255) continue;
        translucent = true;
        for (int x = 0; x < plane.width; ++x) pixels[x] = qPremultiply(pixels[x]);
      }
    });
    return translucent;
  }

  static void SumRows(const uint8_t* a, const uint8_t* b, const uint8_t* c, const uint8_t* d,
                      const uint8_t* e, int bytes, Weights w, uint16_t* __restrict sums) {
    // At most 16 * 255 = 4080, which fits 16 bits with no rounding yet.
    for (int i = 0; i < bytes; ++i)
      sums[i] = static_cast<uint16_t>(w.centre * c[i] + w.near * (b[i] + d[i]) + w.far * (a[i] + e[i]));
  }

  static void SumColumns(const uint16_t* sums, int bytes, int step, Weights w, uint8_t* __restrict row) {
    // The sums begin with the margin of two pixels, so c starts at the row's first real pixel.
    const uint16_t *a = sums, *b = a + step, *c = b + step, *d = c + step, *e = d + step;
    // Both passes together multiply by 16 * 16 = 256, which the shift takes out again; 128 rounds
    // to the nearest. White stays white: (4080 * 16 + 128) >> 8 is 255.
    for (int i = 0; i < bytes; ++i)
      row[i] =
          static_cast<uint8_t>((w.centre * c[i] + w.near * (b[i] + d[i]) + w.far * (a[i] + e[i]) + 128) >> 8);
  }

  std::vector<uint8_t> before_;
};

const Offer<IVideoFilter> offer("simple_gauss_blur",
                                [](IAVManager*) -> IVideoFilter* { return new GaussBlur; });

}  // namespace

}  // namespace AVBased
