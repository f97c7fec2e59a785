#include "plugin/play/CEmptyAudioSource.h"

namespace AVBased {

void CEmptyAudioSource::SetFormat(const SoundFormat& format) {
  if (frame_ && frame_->GetSampleRate() == format.rate && frame_->GetChannels() == format.channels) return;
  frame_.emplace(sfS16, true, true, format.rate, format.channels, 0, false);
}

IRawAudioFrame* CEmptyAudioSource::ReadSamples(unsigned samples) {
  // Cleared anew: whoever had the frame may have written into it.
  samples_.assign(size_t{samples} * frame_->GetChannels(), 0);
  *frame_->GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples_.data()),
                           static_cast<unsigned>(samples_.size() * sizeof samples_[0])};
  return &*frame_;
}

}  // namespace AVBased
