#pragma once

#include <optional>
#include <vector>

#include "avsrcutils/CRawAudioFrame.h"

namespace AVBased {

struct SoundFormat {
  unsigned rate = 44100, channels = 2;
};

// Silence, 16-bit and packed.
class CEmptyAudioSource {
 public:
  explicit CEmptyAudioSource(const SoundFormat& format) { SetFormat(format); }
  CEmptyAudioSource(const CEmptyAudioSource&) = delete;
  CEmptyAudioSource& operator=(const CEmptyAudioSource&) = delete;

  void SetFormat(const SoundFormat& format);
  unsigned GetRate() { return frame_->GetSampleRate(); }
  IRawAudioFrame* ReadFrame(unsigned samples);  // valid until the next call

 private:
  std::optional<CRawAudioFrame> frame_;
  std::vector<int16_t> samples_;
};

}  // namespace AVBased
