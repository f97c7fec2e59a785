#pragma once

#include <deque>

#include "avsrcutils/CSoundSlice.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"
#include "plugin/play/CEmptyAudioSource.h"
#include "plugin/play/CReplaceAudioSource.h"

namespace AVBased {

// The span of a clip that plays, and its place on the timeline. All in ms.
struct ClipSpan {
  unsigned start = 0;       // in the clip; the source must stand there
  unsigned end = toTheEnd;  // in the clip
  int at = 0;               // of start, on the timeline
};

// One clip as the timeline hears and sees it: nothing from outside its span, the first picture from the
// span's first instant on, sound without a gap from there to the end.
class CTrimedAVSource {
 public:
  // source and replacement stay the caller's. first: a picture that was read from the source already, or
  // null. replacement: heard instead of the clip's own sound, may be null. silence: the format of sound that
  // a clip lacks.
  CTrimedAVSource(IAVSource* source, Owned<IRawVideoFrame> first, const ClipSpan& span,
                  SimpleEditTimeLineMode mode, CReplaceAudioSource* replacement, const SoundFormat& silence);

  // Frames stamped on the timeline, valid until the next call. want as in IAVSource.
  // False: the clip is over. Throws when reading fails.
  bool GetFrame(IRawAudioFrame** audio, IRawVideoFrame** video, DesireType want);
  // The timeline's time when the clip is over; until then, how far it has come.
  int GetLastTimeStamp() const { return span_.at + (over_ ? length_ : GetReached()); }

 private:
  void Read(DesireType want, IRawAudioFrame** audio, IRawVideoFrame** video);
  bool TakePicture(IRawVideoFrame* frame);            // false: not to be shown
  IRawAudioFrame* TakeSound(IRawAudioFrame* frame);   // null: not now, or never
  IRawAudioFrame* MakeSound();                        // where the clip has none
  IRawAudioFrame* StampSound(IRawAudioFrame* frame);  // right after the sound before
  int64_t GetSoundTime() const;                       // where the next sound begins
  bool IsSoundMissing();                              // before missingUntil_
  int GetReached() const;                             // by pictures and sound, ms
  void End();

  // Times without a unit are 100 ns since the span's start.
  IAVSource* source_;
  Owned<IRawVideoFrame> first_;     // the picture before the source's next one
  Owned<IRawVideoFrame> out_;       // the same, once the reader has it
  IRawVideoFrame* held_ = nullptr;  // read already, but the silence before it comes first
  const ClipSpan span_;
  const int whole_;  // the span's length, ms
  CReplaceAudioSource* replacement_;
  CEmptyAudioSource silence_;
  CSoundSlice slice_;
  bool withSound_;
  bool soundGoesOn_;  // the clip's own
  bool picturesGoOn_;
  bool shown_ = false, heard_ = false;  // the first picture, the first own sound
  bool over_ = false;
  int pictureStart_ = 0, pictureEnd_ = 0;  // ms since the span's start
  int length_ = 0;                         // ms
  // Recorders' clocks for sound and pictures differ. The sound plays on evenly, the pictures follow it.
  int lead_ = 0;                               // ms by which the sound is behind its time stamps
  int64_t missingUntil_ = 0;                   // up to here sound has to be made
  std::deque<Owned<IRawAudioFrame>> waiting_;  // the clip's own, to follow that
  Owned<IRawAudioFrame> taken_;                // the one of them that is out
  unsigned rate_ = 0;                          // of the latest sound
  int64_t rateSince_ = 0, samples_ = 0;        // when that rate began, and how many there were
};

}  // namespace AVBased
