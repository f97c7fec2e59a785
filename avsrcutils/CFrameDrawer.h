#pragma once

#include <cstdint>
#include <memory>

#include "avsrcutils/CMKImgCvt.h"
#include "platform/FrameHelpers.h"

namespace AVBased {

// Blends one overlay plane into one plane of the picture below, both of 8-bit samples. Widths are bytes of a
// row. Of the overlay every hStep-th column and vStep-th row count; alpha has its geometry. x and y are
// places in the destination plane and may lie outside. The worker exports it under this name, in which the
// types have their place, so nothing here is const.
KAVRO_API void draw_component(uint8_t* dst, int dstStride, int dstWidth, int dstHeight, bool dstTopDown,
                              uint8_t* src, int srcStride, int srcWidth, int srcHeight, bool srcTopDown,
                              int hStep, int vStep, uint8_t* alpha, int x, int y);

// Lays one picture over many. It is converted once for each family of frames below, not for each frame.
// Opaque white gives 254: the sum is divided by 256.
class CFrameDrawer {
 public:
  // The overlay's size; 0xFFFF for one of them keeps that of the attached frame.
  CFrameDrawer(uint16_t width, uint16_t height);

  void AttachFrame(IRawVideoFrame* overlay);
  // The overlay for RGB and for YUV frames, the drawer's own; null when nothing is attached.
  IRawVideoFrame* GetRGBA32Frame();
  IRawVideoFrame* GetYUVA444Frame();
  bool HasFrame() const { return rgb_ || yuv_; }
  void ClearFrame() { rgb_ = yuv_ = nullptr; }

  // overlay: one of the two above. Does nothing for a destination that it doesn't fit.
  void DrawFrame(int16_t x, int16_t y, IRawVideoFrame* overlay, IRawVideoFrame* destination);

 private:
  enum class Mode { none, yuv, rgb };

  Owned<IImageConverter> toYUV_, toRGB_;
  Mode mode_ = Mode::none;                          // the family of the overlay used last
  IRawVideoFrame *rgb_ = nullptr, *yuv_ = nullptr;  // the converters'
  std::unique_ptr<CMKImgCvt> own_;
};

}  // namespace AVBased
