#pragma once

#include <optional>

#include "avsrcutils/CRawAudioFrame.h"

namespace AVBased {

// A part of a frame's samples, without copying them: valid as long as that frame and until the next Cut.
class CSoundSlice {
 public:
  IRawAudioFrame* Cut(IRawAudioFrame* frame, unsigned firstSample, unsigned count);
  IRawAudioFrame* Within(IRawAudioFrame* sound, int from, int to);  // ms; null: nothing is left

 private:
  std::optional<CRawAudioFrame> slice_;
};

// How many samples last so long, to the nearest.
inline int64_t SamplesIn(int64_t t100ns, unsigned rate) {
  constexpr int64_t second = audioTicksPerMs * 1000;
  return (t100ns * rate + second / 2) / second;
}

}  // namespace AVBased
