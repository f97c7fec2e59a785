/*
 * Paints test pictures from a function of x and y, reads colours back out of them and measures how
 * far two pictures differ, so that tests can treat BGRA and planar YUV frames alike. Paint and
 * ColourAt both reach memory through SampleAt, which hides row direction and plane size. Their
 * conversions are each other's inverse except for rounding and the halved colour resolution. The
 * manager that makes the filters is created on first use and kept until the process ends.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <ostream>
#include <utility>
#include <vector>

#include "avsrcutils/CRawVideoFrame.h"
#include "platform/Filters.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

namespace AVBased {

inline IAVManager& Manager() {
  static IAVManager* manager = CreateAVManager(PROGRAM_DIR, nullptr);
  return *manager;
}

struct Colour {
  int r = 0, g = 0, b = 0, a = 255;

  // The channel that differs most decides, and alpha counts as one.
  int DistanceTo(const Colour& other) const {
    return std::max(
        {std::abs(r - other.r), std::abs(g - other.g), std::abs(b - other.b), std::abs(a - other.a)});
  }
};

inline std::ostream& operator<<(std::ostream& out, const Colour& c) {
  return out << '(' << c.r << ' ' << c.g << ' ' << c.b << ' ' << c.a << ')';
}

using Frame = Owned<IRawVideoFrame>;
using Painter = std::function<Colour(int x, int y)>;

// A plane's sample as a consumer finds it, whichever way the rows run.
inline uint8_t* SampleAt(IRawVideoFrame* frame, unsigned plane, int x, int y) {
  unsigned rowBytes = 0, stride = 0, rows = 0;
  uint8_t* data = frame->GetBuffer(plane, &rowBytes, &stride, &rows);
  const int size = frame->GetPixelFormat() == pfBGRA ? 4 : 1;
  // Colour planes of odd pictures may lack a sample for the last column or row; the nearest one
  // stands in. Only the upper end is held, so x and y must not be negative.
  x = std::min(x, static_cast<int>(rowBytes) / size - 1);
  y = std::min(y, static_cast<int>(rows) - 1);
  return data + ptrdiff_t{stride} * (frame->IsTopDown() ? y : static_cast<int>(rows) - 1 - y) + x * size;
}

inline Frame Paint(unsigned format, int width, int height, const Painter& painter, bool topDown = true) {
  Owned<CRawVideoFrame> frame(CRawVideoFrame::Allocate(format, width, height));
  // This has to precede the painting, because SampleAt asks the frame for its row direction.
  frame->SetTopDown(topDown);
  const auto byte = [](double value) {
    return static_cast<uint8_t>(std::lround(std::clamp(value, 0.0, 255.0)));
  };
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      const Colour c = painter(x, y);
      if (format == pfBGRA) {
        uint8_t* pixel = SampleAt(frame.get(), 0, x, y);
        pixel[0] = byte(c.b), pixel[1] = byte(c.g), pixel[2] = byte(c.r), pixel[3] = byte(c.a);
        continue;
      }
      *SampleAt(frame.get(), 0, x, y) = byte(16 + 0.2568 * c.r + 0.5041 * c.g + 0.0979 * c.b);
      // One colour sample is the mean of a whole 2 by 2 block. An odd last column or row has no
      // such block and is skipped, which also keeps the painter from being asked outside the
      // picture.
      if (x % 2 || y % 2 || x + 1 == width || y + 1 == height) continue;
      Colour sum{0, 0, 0, 0};
      for (const Colour& d : {c, painter(x + 1, y), painter(x, y + 1), painter(x + 1, y + 1)})
        sum.r += d.r, sum.g += d.g, sum.b += d.b;
      *SampleAt(frame.get(), 1, x / 2, y / 2) =
          byte(128 + (-0.1482 * sum.r - 0.2910 * sum.g + 0.4392 * sum.b) / 4);
      *SampleAt(frame.get(), 2, x / 2, y / 2) =
          byte(128 + (0.4392 * sum.r - 0.3678 * sum.g - 0.0714 * sum.b) / 4);
    }
  return frame;
}

inline Colour ColourAt(IRawVideoFrame* frame, int x, int y) {
  const uint8_t* sample = SampleAt(frame, 0, x, y);
  if (frame->GetPixelFormat() == pfBGRA) return {sample[2], sample[1], sample[0], sample[3]};
  // An example of the rounding: 200 90 60 is stored as 119, 99 and 178 and comes back as 200 91
  // 61. Alpha is not stored, so it reads as 255.
  const double luma = 1.1644 * (*sample - 16), blue = *SampleAt(frame, 1, x / 2, y / 2) - 128.0,
               red = *SampleAt(frame, 2, x / 2, y / 2) - 128.0;
  const auto byte = [](double value) { return static_cast<int>(std::lround(std::clamp(value, 0.0, 255.0))); };
  return {byte(luma + 1.596 * red), byte(luma - 0.3918 * blue - 0.813 * red), byte(luma + 2.0172 * blue)};
}

using Parameters = std::vector<std::pair<const char*, const char*>>;

inline Owned<IVideoFilter> MakeFilter(const char* name, const Parameters& parameters = {}) {
  Owned<IVideoFilter> filter(Manager().CreateVideoFilter(name));
  // An unknown effect may give null, which is passed on for the test to check.
  if (filter)
    for (const auto& [key, value] : parameters) filter->SetParameter(key, value);
  return filter;
}

// The largest difference between two pictures of one size. Single pixels may stand out where one format has
// half the colour: `spared` of a thousand are not counted.
inline int Difference(IRawVideoFrame* a, IRawVideoFrame* b, int spared = 0) {
  unsigned width = 0, height = 0;
  a->GetDimension(&width, &height);
  std::vector<int> distances;
  for (int y = 0; y < static_cast<int>(height); ++y)
    for (int x = 0; x < static_cast<int>(width); ++x)
      distances.push_back(ColourAt(a, x, y).DistanceTo(ColourAt(b, x, y)));
  std::sort(distances.begin(), distances.end());
  // With 6144 pixels and 5 spared, the 30 largest distances are passed over. The pictures must not
  // be empty, and `spared` must stay below 1000.
  return distances[distances.size() - 1 - distances.size() * spared / 1000];
}

}  // namespace AVBased
