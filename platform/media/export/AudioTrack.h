#pragma once

#include <vector>

#include "media/export/Encoder.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

namespace AVBased {

// The sound half of an export: any sound in, one unbroken stream out. Works on the caller's thread.
class CAudioTrack {
 public:
  CAudioTrack(COutput& output, const SStreamParams& wanted);

  void Write(IRawAudioFrame* frame, double ms);  // in the output's time
  void FillUntil(double ms);                     // silence where no sound has come
  double GetEnd() const;                         // of what was written, ms
  void End();

 private:
  void EncodeFull() { EncodeBlocks(encoder_->frame_size > 0 ? encoder_->frame_size : 1024); }
  void EncodeBlocks(int count);

  CEncoder encoder_;
  Owned<IAudioResampler> resampler_;  // to packed floats
  AVOwned<SwrContext> packer_;        // from those to what the encoder takes
  std::vector<float> pending_;        // too little for the encoder
  long long samples_ = 0;             // written, a channel; the pending ones among them
  int64_t encoded_ = 0;
};

}  // namespace AVBased
