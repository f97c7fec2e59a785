#pragma once

#include "avsrcutils/CFrameDrawer.h"

namespace AVBased {

// Stamps one picture into the middle of frames.
class CDrawFrame {
 public:
  explicit CDrawFrame(IRawVideoFrame* overlay);  // which may go afterwards
  // A stamped copy, valid until the next call; null on failure.
  IRawVideoFrame* DrawFrame(IRawVideoFrame* frame);
  void DrawFrameInPlace(IRawVideoFrame* frame);

 private:
  int width_ = 0, height_ = 0;
  std::unique_ptr<CFrameDrawer> drawer_;
  Owned<IRawVideoFrame> last_;
};

}  // namespace AVBased
