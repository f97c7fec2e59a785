/*
 * Changes the loudness of sound frames in place, either by one gain or by a gain that moves in
 * small steps. Fade cuts a frame into blocks of about 5 ms, and Step scales each through
 * ProcessAudioFade before it moves the gain on. Gain and elapsed time stay in the object between
 * frames, so one fader must get the frames of one stretch in their order.
 */
#include "plugin/play/CAudioFader.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>
#include <type_traits>

#include "avsrcutils/CRawAudioFrame.h"

namespace AVBased {

namespace {

constexpr int stepMs = 5;

template <class T>
void Scale(uint8_t* bytes, int count, double gain, bool swapped) {
  constexpr bool fraction = std::is_floating_point_v<T>;
  constexpr double low = fraction ? -1.0 : static_cast<double>(std::numeric_limits<T>::min());
  constexpr double high = fraction ? 1.0 : static_cast<double>(std::numeric_limits<T>::max());
  for (; count > 0; --count, bytes += sizeof(T)) {
    if (swapped) std::reverse(bytes, bytes + sizeof(T));
    T sample;
    std::memcpy(&sample, bytes, sizeof sample);
    // Clamped while still a double, because a cast of a value that the integer type can't hold is
    // undefined: 30000 * 1.5 becomes 32767 in 16 bits.
    sample = static_cast<T>(std::clamp(sample * gain, low, high));
    std::memcpy(bytes, &sample, sizeof sample);
    if (swapped) std::reverse(bytes, bytes + sizeof(T));
  }
}

using Scaler = void (*)(uint8_t* bytes, int count, double gain, bool swapped);

Scaler ScalerOf(KavroSampleFormat format) {
  switch (format) {
    case sfS8:
      return Scale<int8_t>;
    case sfU8:
      return Scale<uint8_t>;
    case sfS16:
      return Scale<int16_t>;
    case sfU16:
      return Scale<uint16_t>;
    case sfS32:
      return Scale<int32_t>;
    case sfU32:
      return Scale<uint32_t>;
    case sfFloat:
      return Scale<float>;
    case sfDouble:
      return Scale<double>;
    default:
      return nullptr;
  }
}

}  // namespace

void ProcessAudioFade(IRawAudioFrame* frame, double gain, int firstSample, int sampleCount) {
  const Scaler scale = ScalerOf(frame->GetSampleFormat());
  if (!scale || sampleCount <= 0) return;
  const bool swapped = frame->IsLittleEndian() != (std::endian::native == std::endian::little);
  const int channels = static_cast<int>(frame->GetChannels());
  const int interleaved = frame->IsPacked() ? channels : 1, planes = frame->IsPacked() ? 1 : channels;
  // In bytes within one plane: sample 220 of 16-bit stereo lies at 880 when packed, at 440 when
  // each channel has its own plane.
  const size_t offset = size_t{SampleFormatBytes[frame->GetSampleFormat()]} * interleaved * firstSample;
  for (int plane = 0; plane < planes; ++plane) {
    unsigned bytes = 0;
    if (uint8_t* data = frame->GetBuffer(plane, &bytes))
      scale(data + offset, sampleCount * interleaved, gain, swapped);
  }
}

// A fade from 0 to 1 over 1000 ms moves by 0.005 a step. Below 5 ms the gain doesn't move, and a
// duration of 0 isn't divided by.
CAudioFader::CAudioFader(unsigned durationMs, double startGain, double endGain)
    : gain_(startGain),
      step_(durationMs >= stepMs ? (endGain - startGain) / durationMs * stepMs : 0),
      duration_(durationMs) {}

bool CAudioFader::Fade(IRawAudioFrame* frame) {
  const int rate = static_cast<int>(frame->GetSampleRate());
  const int count = static_cast<int>(frame->GetSamplesCount());
  // At 44100 Hz a block has 220 samples. A frame of 1024 gives four and a rest of 144, counted as
  // 3 ms; one of 950 gives three and a last step of 290, counted as 6 ms.
  const int block = std::max(rate * stepMs / 1000, 1);
  int whole = count / block, rest = count % block;
  if (whole >= 1 && rest > 0 && rest < block / 2) {
    // Too short for a step of its own.
    --whole;
    rest += block;
  }
  for (int k = 0; k < whole; ++k) Step(frame, k * block, block, stepMs);
  // A rate of 0 isn't divided by: its blocks are one sample long and leave no rest.
  if (rest > 0) Step(frame, whole * block, rest, static_cast<unsigned>(rest * 1000LL / rate));
  return elapsed_ < duration_;
}

void CAudioFader::Step(IRawAudioFrame* frame, int firstSample, int sampleCount, unsigned ms) {
  ProcessAudioFade(frame, gain_, firstSample, sampleCount);
  // The clamp stops rounding from carrying the gain past silence or full loudness.
  if (elapsed_ < duration_) gain_ = std::clamp(gain_ + step_, 0.0, 1.0);
  elapsed_ += ms;
}

}  // namespace AVBased
