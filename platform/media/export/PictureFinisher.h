#pragma once

#include "media/import/Handles.h"

namespace AVBased {

// The last step before an encoder that wants its pictures otherwise than we keep them: with more bits or more
// colour samples, in the colours of high definition, or as two fields.
class CPictureFinisher {
 public:
  // The picture itself where it suits, else one that is valid until the next call.
  AVFrame* Finish(AVFrame* picture, const AVCodecContext* encoder);

 private:
  void Convert(const AVFrame* picture, const AVCodecContext* encoder);

  AVOwned<SwsContext> converter_;
  AVOwned<AVFrame> converted_ = Take(av_frame_alloc());
};

}  // namespace AVBased
