#pragma once

#include "avsrcutils/CRawVideoFrame.h"
#include "frame/ScalerTo420.h"
#include "media/import/Film.h"

namespace AVBased {

struct Planes {
  uint8_t* data[4] = {};
  int stride[4] = {};
};

Planes PlanesOf(const AVFrame* picture);

// What frames of films offer besides, under this name.
inline constexpr const char* decodedPictureName = "IDecodedPicture";

struct IDecodedPicture {
  // The picture as the decoder left it, only to be read, also after the frame's end by whoever keeps a
  // reference. Null once the frame's own pixels were asked for, and for any but upright, progressive video
  // of the same size.
  virtual const AVFrame* GetDecoded() = 0;

 protected:
  ~IDecodedPicture() = default;
};

// Makes frames of decoded pictures: upright, of one size, in the two formats that the program works with.
// Where a film changes its shape, the pictures get bars.
class CPictureMaker {
 public:
  CPictureMaker(unsigned width, unsigned height, const StreamDetails& stream);  // as displayed
  CPictureMaker(const CPictureMaker& other);  // for the same pictures, with nothing shared
  ~CPictureMaker();

  // The frame lies in the picture or in memory of its own, so it ends with the picture and with the next
  // call.
  CRawVideoFrame* Make(AVFrame* picture);

 private:
  class CFrame;

  using Size = CScalerTo420::Size;

  Size Fit(const AVFrame* picture) const;  // what it takes of the frame, as stored
  bool Fills(const AVFrame* picture) const;
  bool HasItsSize(const AVFrame* picture) const;
  bool IsPlain(const AVFrame* picture) const;  // neither size nor format change
  int Fields(const AVFrame* picture) const;    // that are scaled each by itself
  Planes Develop(AVFrame* picture, unsigned format);
  void ScaleWithAlpha(const AVFrame* picture, const Planes& source, Size from, const Planes& target, Size to);
  void Scale(const AVFrame* picture, unsigned format, const Planes& target);

  unsigned width_, height_;  // as stored
  Turn turn_;
  AVRational pixelAspect_;  // of the first pictures, by the codec: the file may overrule it
  CScalerTo420 scaler_;
  AVOwned<SwsContext> alphaScaler_;
  Owned<CRawVideoFrame> memory_, scratch_;
  std::unique_ptr<CFrame> frame_;
};

}  // namespace AVBased
