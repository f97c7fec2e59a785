/*
 * Narrows a sound frame to a span of samples or of time by pointing a second frame object into the
 * same memory. Within turns two times into sample numbers and leaves the rest to Cut.
 */
#include "avsrcutils/CSoundSlice.h"

#include <algorithm>

namespace AVBased {

IRawAudioFrame* CSoundSlice::Cut(IRawAudioFrame* frame, unsigned firstSample, unsigned count) {
  const KavroSampleFormat format = frame->GetSampleFormat();
  const unsigned channels = frame->GetChannels(), planes = frame->IsPacked() ? 1 : channels;
  // In packed sound the channels share one plane, so one sample spans them all: with 2 bytes and 2
  // channels it takes 4, and sample 100 starts at byte 400.
  const unsigned sampleBytes = SampleFormatBytes[format] * (frame->IsPacked() ? channels : 1);
  slice_.emplace(format, frame->IsLittleEndian(), frame->IsPacked(), frame->GetSampleRate(), channels,
                 frame->GetChannelsLayout(), false);
  for (unsigned i = 0; i < planes; ++i) {
    unsigned bytes = 0;
    *slice_->GetBuffer(i) = {frame->GetBuffer(i, &bytes) + size_t{firstSample} * sampleBytes,
                             count * sampleBytes};
  }
  return &*slice_;
}

IRawAudioFrame* CSoundSlice::Within(IRawAudioFrame* sound, int from, int to) {
  const int64_t stamp = sound->GetTimeStamp(), count = sound->GetSamplesCount();
  if (stamp == noAudioTime) return sound;
  const auto sample = [&](int ms) {
    // An edge outside the frame moves to its nearest end. At 48000 Hz, 1024 samples stamped 1000
    // ms and asked for 1010 to 2000 ms give samples 480 to 1024.
    return std::clamp<int64_t>(SamplesIn(ms * audioTicksPerMs - stamp, sound->GetSampleRate()), 0, count);
  };
  const int64_t first = sample(from), end = sample(to);
  if (end <= first) return nullptr;
  if (end - first == count) return sound;
  sound = Cut(sound, static_cast<unsigned>(first), static_cast<unsigned>(end - first));
  // Cut leaves the new frame without this frame's time, so it is set here.
  sound->SetTimeStamp(std::max<int64_t>(stamp, from * audioTicksPerMs));
  return sound;
}

}  // namespace AVBased
