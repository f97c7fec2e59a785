/*
 * Stamps a picture on the middle of video frames, either on a copy or in place. The constructor
 * hands the picture to a CFrameDrawer and keeps its size; each draw then fetches it as YUVA or
 * BGRA, whichever suits the frame's pixel format.
 */
#include "avsrcutils/CDrawFrame.h"

#include "KavroBased/service/Guard.h"

namespace AVBased {

CDrawFrame::CDrawFrame(IRawVideoFrame* overlay) {
  unsigned width = 0, height = 0;
  overlay->GetDimension(&width, &height);
  width_ = static_cast<int>(width);
  height_ = static_cast<int>(height);
  drawer_ = std::make_unique<CFrameDrawer>(static_cast<uint16_t>(width), static_cast<uint16_t>(height));
  drawer_->AttachFrame(overlay);
}

IRawVideoFrame* CDrawFrame::DrawFrame(IRawVideoFrame* frame) {
  return Guard<IRawVideoFrame*>(nullptr, [&] {
    last_.reset(NotNull(frame)->Clone());
    if (last_) DrawFrameInPlace(last_.get());
    return last_.get();
  });
}

void CDrawFrame::DrawFrameInPlace(IRawVideoFrame* frame) {
  IRawVideoFrame* overlay = nullptr;
  switch (frame->GetPixelFormat()) {
    case pfYUV420P:
    case pfYUV422P:
    case pfYUV444P:
    case pfYUV410P:
    case pfYUV411P:
    case 12:
    case 13:
    case 14:
    case pfYUVA420P:
      overlay = drawer_->GetYUVA444Frame();
      break;
    case pfBGRA:
      overlay = drawer_->GetRGBA32Frame();
      break;
    // Frames of other formats stay as they are, and DrawFrame returns their copy unstamped.
    default:
      return;
  }
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  // A picture 400 wide on a frame of 1920 starts at 960 - 200 = 760. One of 640 on 320 starts at
  // -160, and the drawer cuts off what sticks out.
  drawer_->DrawFrame(static_cast<int16_t>(static_cast<int>(width) / 2 - width_ / 2),
                     static_cast<int16_t>(static_cast<int>(height) / 2 - height_ / 2), overlay, frame);
}

}  // namespace AVBased
