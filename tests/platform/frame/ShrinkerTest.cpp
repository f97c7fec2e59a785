/*
 * Shrinks a smooth pattern from several sizes to 720 by 480 and compares each pixel with the value
 * the pattern has at that place. Waves works on relative positions, so ForEachPixel can use it
 * both to draw the large frame and to judge the small one.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "avsrcutils/CRawVideoFrame.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

using namespace AVBased;

namespace {

// Waves from the darkest to the brightest, other ones in each plane; x and y run from 0 to 1.
double Waves(unsigned plane, double x, double y) {
  return 127.5 + 127.5 * std::cos(M_PI * x * (21 - 4 * plane)) * std::cos(M_PI * y * (9 + plane));
}

// Adding 0.5 takes the middle of a pixel, which keeps positions comparable between different
// sizes.
template <class F>
void ForEachPixel(IRawVideoFrame* frame, F visit) {
  for (unsigned plane = 0; plane < 3; ++plane) {
    unsigned width = 0, stride = 0, rows = 0;
    uint8_t* data = frame->GetBuffer(plane, &width, &stride, &rows);
    for (unsigned y = 0; y < rows; ++y)
      for (unsigned x = 0; x < width; ++x)
        visit(data[size_t{y} * stride + x], Waves(plane, (x + 0.5) / width, (y + 0.5) / rows));
  }
}

}  // namespace

TEST(Shrinker, LeavesEverythingInItsPlaceUpToTheEdges) {
  const Owned<IImageConverter> converter(CreateImageConverterEx(pfYUV420P, 720, 480, 1));
  for (const auto& [width, height] :
       {std::pair{1920u, 1080u}, {722u, 482u}, {720u, 576u}, {4096u, 2160u}, {1080u, 1920u}}) {
    const Owned<CRawVideoFrame> large(CRawVideoFrame::Allocate(pfYUV420P, width, height));
    ForEachPixel(large.get(),
                 [](uint8_t& pixel, double exact) { pixel = static_cast<uint8_t>(std::lround(exact)); });
    IRawVideoFrame* small = converter->Convert(large.get());
    ASSERT_TRUE(small);
    double furthest = 0;
    ForEachPixel(
        small, [&](uint8_t pixel, double exact) { furthest = std::max(furthest, std::abs(pixel - exact)); });
    // The steepest luma wave changes by 127.5 * pi * 21 / 720, about 11.7, per pixel, so a shift
    // of half a pixel would already miss by nearly 6.
    EXPECT_LT(furthest, 2.5) << width << " x " << height;
  }
}
