#pragma once

#include "avsrcutils/CSoundSlice.h"
#include "platform/IAVSource.h"
#include "plugin/play/CEmptyAudioSource.h"

namespace AVBased {

// Sound from another file in place of a clip's own: a span of it, once or over and over.
class CReplaceAudioSource {
 public:
  // required: a source that fails makes a read or a seek throw; any other is just over.
  explicit CReplaceAudioSource(bool required = false) : required_(required) {}

  // The source stays the caller's. Times in ms of the file; an end of 0 is the file's own, and a time below 0
  // stays as it was. The sound begins anew, unless it is the whole timeline's and goes on under a later item.
  void SetSource(IAVSource* source, bool loop, int trimStart, int trimEnd, int item, bool timelineWide);
  void Seek(unsigned ms);  // since the sound began to play, however often it began anew

  // What both give is valid until the next call.
  // At most so many 100 ns of what comes next; null when the sound is over.
  IRawAudioFrame* ReadUpTo(int64_t t100ns);
  // Exactly so much, filled up with silence, and stamped right after the block before.
  IRawAudioFrame* ReadFrame(unsigned ms);
  unsigned CalcBufferDuration() const;  // ms that were read from the file and are still to play

 private:
  bool HasMore();
  bool Fetch();  // false: the span is over

  const bool required_;
  IAVSource* source_ = nullptr;
  bool loop_ = false;
  int trimStart_ = 0, trimEnd_ = 0;
  CEmptyAudioSource block_{SoundFormat()};
  int64_t blockTime_ = 0;  // of the next one, 100 ns
  CSoundSlice slice_;
  CEmptyAudioSource silence_{SoundFormat()};
  IRawAudioFrame* waiting_ = nullptr;  // the source's, behind a hole that silence fills
  int64_t due_ = 0;                    // when the source's next sound is expected, 100 ns of the file
  IRawAudioFrame* frame_ = nullptr;    // the source's, or silence
  unsigned next_ = 0, end_ = 0;        // of its samples, those still to play
  bool over_ = false;
  bool heard_ = false;  // since it last began: an empty span must not repeat for ever
};

}  // namespace AVBased
