/*
 * Scales a 32-bit picture to a fixed size and turns it into planar YUV with full alpha, in one
 * pass over the target's pixels. The result lives in the converter, so a later call overwrites it.
 */
#include "avsrcutils/CMKImgCvt.h"

#include <cstring>

namespace AVBased {

// The allocated frame is only a model: frame_ is a deep copy of it, and the model is released at
// once.
CMKImgCvt::CMKImgCvt(int width, int height)
    : width_(width),
      height_(height),
      frame_(*Owned<CRawVideoFrame>(CRawVideoFrame::Allocate(pfYUVA444P, static_cast<unsigned>(width),
                                                             static_cast<unsigned>(height)))) {}

CRawVideoFrame* CMKImgCvt::Convert(IRawVideoFrame* source) {
  unsigned width = 0, height = 0, stride = 0;
  source->GetDimension(&width, &height);
  const uint8_t* pixels = source->GetBuffer(0, nullptr, &stride, nullptr);
  const auto plane = [&](unsigned i, int row) {
    const CRawVideoFrame::FrameBuffer& buffer = frame_.GetBuffer(i);
    return buffer.data + size_t(row) * buffer.stride;
  };
  for (int row = 0; row < height_; ++row) {
    uint8_t *luma = plane(0, row), *blue = plane(1, row), *red = plane(2, row);
    // Truncating division picks the source row: from 100 rows to 50, row 10 reads row 20. Columns
    // work alike.
    const uint8_t* from = pixels + size_t(row) * height / size_t(height_) * stride;
    for (int column = 0; column < width_; ++column) {
      const uint8_t* pixel = from + size_t(column) * width / size_t(width_) * 4;
      const int b = pixel[0], g = pixel[1], r = pixel[2];
      // White gives (220 * 255 + 128 >> 8) + 16 = 235 and black 16. Greys give 128 in both other
      // planes, as their factors add up to 0.
      luma[column] = static_cast<uint8_t>(((66 * r + 129 * g + 25 * b + 128) >> 8) + 16);
      blue[column] = static_cast<uint8_t>(((-38 * r - 74 * g + 112 * b + 128) >> 8) + 128);
      red[column] = static_cast<uint8_t>(((112 * r - 94 * g - 18 * b + 128) >> 8) + 128);
    }
    std::memset(plane(3, row), 255, static_cast<size_t>(width_));
  }
  frame_.SetInterlaced(source->IsInterlaced());
  frame_.SetTimeStamp(source->GetTimeStamp());
  frame_.SetTopDown(source->IsTopDown());
  return &frame_;
}

}  // namespace AVBased
