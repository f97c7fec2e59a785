/*
 * Hands out silent sound frames of any asked length in a settable rate and channel count. One
 * frame object and one sample buffer are used again for each read, with the frame pointing into
 * the buffer.
 */
#pragma once

#include <algorithm>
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
  // SetFormat fills frame_, which the other methods use without a check.
  explicit CEmptyAudioSource(const SoundFormat& format) { SetFormat(format); }
  explicit CEmptyAudioSource(int channels)
      : CEmptyAudioSource(SoundFormat{.channels = static_cast<unsigned>(channels)}) {}
  CEmptyAudioSource(const CEmptyAudioSource&) = delete;
  CEmptyAudioSource& operator=(const CEmptyAudioSource&) = delete;

  void SetFormat(const SoundFormat& format);
  unsigned GetRate() { return frame_->GetSampleRate(); }
  // Both are valid until the next call.
  IRawAudioFrame* ReadSamples(unsigned samples);
  IRawAudioFrame* ReadFrame(unsigned ms) {
    // 20 ms at 44100 Hz are 882 samples.
    return ReadSamples(std::min(ms, 1000u) * GetRate() / 1000);
  }  // a second at most

 private:
  std::optional<CRawAudioFrame> frame_;
  std::vector<int16_t> samples_;
};

}  // namespace AVBased
