/*
 * Runs a subclass's Set and Apply inside Guard, and gives Apply the means to read and scale
 * samples. A block is changed either as a clone or in place.
 */
#include "media/filters/AudioFilter.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"

namespace AVBased {

void AudioFilter::SetParameter(const char* name, const char* value) {
  Guard([&] { Set(NotNull(name), NotNull(value)); });
}

IRawAudioFrame* AudioFilter::ProcessFrame(IRawAudioFrame* frame) {
  return Guard<IRawAudioFrame*>(nullptr, [&] {
    // The filter keeps the clone, so the pointer returned is good only until the next call.
    result_.reset(NotNull(frame)->Clone());
    if (!result_) ThrowPending("The sound can't be copied");
    Apply(result_.get());
    return result_.get();
  });
}

void AudioFilter::ProcessFrameInPlace(IRawAudioFrame* frame) {
  Guard([&] { Apply(NotNull(frame)); });
}

std::span<int16_t> AudioFilter::GetSamples(IRawAudioFrame* frame) {
  if (frame->GetSampleFormat() != sfS16 || !frame->IsPacked() || !frame->IsLittleEndian())
    Throw(e_BadParameter, "Audio effects need packed 16-bit sound");
  unsigned bytes = 0;
  uint8_t* data = frame->GetBuffer(0, &bytes);
  return {reinterpret_cast<int16_t*>(data), bytes / sizeof(int16_t)};
}

int16_t AudioFilter::Scale(int16_t sample, float factor) {
  // Clipped before the cast: 30000 at factor 2 becomes 32767, not a number that int16_t can't
  // hold.
  return static_cast<int16_t>(std::clamp(static_cast<float>(sample) * factor, -32768.0f, 32767.0f));
}

}  // namespace AVBased
