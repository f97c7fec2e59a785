#pragma once

#include "avsrcutils/CRawVideoFrame.h"
#include "media/import/Film.h"

namespace AVBased {

struct Planes {
  uint8_t* data[4] = {};
  int stride[4] = {};
};

// Makes frames of decoded pictures: upright, of one size, in the two formats that the program works with.
class CPictureMaker {
 public:
  CPictureMaker(unsigned width, unsigned height, const Turn& turn);  // as displayed

  // The frame lies in the picture or in memory of its own, so it ends with the picture and with the next
  // call.
  CRawVideoFrame* Make(AVFrame* picture);

 private:
  void Scale(const AVFrame* picture, AVPixelFormat from, AVPixelFormat to, const Planes& target);

  unsigned width_, height_;  // as stored
  Turn turn_;
  AVOwned<SwsContext> scaler_;
  Owned<CRawVideoFrame> memory_, scratch_;
  std::unique_ptr<CRawVideoFrame> frame_;
};

}  // namespace AVBased
