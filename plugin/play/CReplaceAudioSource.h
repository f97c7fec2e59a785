#pragma once

#include "avsrcutils/CSoundSlice.h"
#include "platform/IAVSource.h"

namespace AVBased {

// Sound from another file in place of a clip's own: a span of it, once or over and over.
class CReplaceAudioSource {
 public:
  // The source stays the caller's. Times in ms of the file; an end of 0 or less is the file's own.
  // required: a source that fails makes ReadFrame throw; any other is just over.
  CReplaceAudioSource(IAVSource* source, bool loop, int trimStart, int trimEnd, bool required = false);

  // Comes first. ms: since the sound began to play, however often it began anew.
  void Seek(unsigned ms);
  // At most so many 100 ns of what comes next; null when the sound is over. Valid until the next call.
  IRawAudioFrame* ReadFrame(int64_t t100ns);

 private:
  bool Fetch();  // false: the span is over

  IAVSource* source_;
  bool loop_, required_;
  int trimStart_, trimEnd_;
  CSoundSlice slice_;
  IRawAudioFrame* frame_ = nullptr;  // the source's
  unsigned next_ = 0, end_ = 0;      // of its samples, those still to play
  bool over_ = false;
  bool heard_ = false;  // since it last began: an empty span must not repeat for ever
};

}  // namespace AVBased
