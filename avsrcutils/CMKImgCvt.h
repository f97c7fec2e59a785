#pragma once

#include "avsrcutils/CRawVideoFrame.h"

namespace AVBased {

// Makes an opaque overlay of one size out of 32-bit pictures of any size, taking the nearest pixels.
class CMKImgCvt {
 public:
  CMKImgCvt(int width, int height);
  // pfBGRA in, pfYUVA444P out: its own frame, filled anew by every call.
  CRawVideoFrame* Convert(IRawVideoFrame* source);

 private:
  int width_, height_;
  CRawVideoFrame frame_;
};

}  // namespace AVBased
