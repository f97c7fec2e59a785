#include "avsrcutils/CSoundSlice.h"

namespace AVBased {

IRawAudioFrame* CSoundSlice::Cut(IRawAudioFrame* frame, unsigned firstSample, unsigned count) {
  const KavroSampleFormat format = frame->GetSampleFormat();
  const unsigned channels = frame->GetChannels(), planes = frame->IsPacked() ? 1 : channels;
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

}  // namespace AVBased
