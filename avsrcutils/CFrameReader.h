#pragma once

#include <algorithm>
#include <deque>
#include <optional>

#include "avsrcutils/CSoundSlice.h"
#include "platform/IAVSource.h"
#include "platform/Owned.h"

namespace AVBased {

struct SFrames {  // either may be null
  IRawVideoFrame* video = nullptr;
  IRawAudioFrame* audio = nullptr;
};

// Reads pictures and sound of a source side by side, whichever lags first. It can end a span at a time, to
// the sample, and keeps what lies beyond for the next one: no frame is lost or given twice.
class CFrameReader {
 public:
  CFrameReader(IAVSource* source, bool video, bool audio);  // which kinds are wanted

  // At least one frame, valid until the next call. False: the span or the source has ended. Throws when the
  // source fails.
  bool Read(SFrames& frames);

  void EndAt(int ms);
  // Of all spans together, from the first frame. A picture that comes right then is the last one given.
  void LimitTo(int ms) { length_ = ms; }
  bool BeginSpan();       // without an end; false: nothing is left
  void GoBackTo(int ms);  // and give once more what comes from then on

  int GetDuration() const { return source_->GetDuration(); }
  bool IsExhausted() const { return exhausted_ && pictures_.empty() && sounds_.empty(); }
  int GetEnd() const {  // of what was given, ms
    return static_cast<int>((video_ ? videoEnd_ : audioEnd_) / audioTicksPerMs);
  }

 private:
  static constexpr long long never = 1LL << 60;

  long long End() const { return std::min(end_, limit_); }
  bool Fetch(SFrames& frames);
  void BeginWithTheSound(IRawVideoFrame* first) const;
  void Hold(const SFrames& frames);
  bool IsDue(IRawVideoFrame* picture);
  bool IsDue(IRawAudioFrame* sound) const;
  SFrames TakeHeld();
  bool HasAllOfSpan() const;
  void Note(const SFrames& frames);

  IAVSource* const source_;
  const bool video_, audio_;
  bool exhausted_ = false, hadPicture_ = false, atLimit_ = false;
  // Times count in 100 ns.
  long long start_;          // where the source stood
  long long end_ = never;    // of the span
  long long limit_ = never;  // of all spans
  int length_ = -1;          // ms; until the first frame turns it into the limit
  bool hadLast_ = false;     // the picture at the limit
  bool begun_ = false;
  long long noPictureUntil_ = 0, noSoundUntil_ = 0;  // the source gave the other kind in its place
  long long lastVideo_ = 0, videoEnd_ = 0, lastAudio_ = 0, audioEnd_ = 0;  // of what was given
  std::deque<Owned<IRawVideoFrame>> pictures_;                             // read, and not given yet
  std::deque<Owned<IRawAudioFrame>> sounds_;
  Owned<IRawVideoFrame> picture_;  // given last
  Owned<IRawAudioFrame> sound_;
  CSoundSlice slice_;
};

}  // namespace AVBased
