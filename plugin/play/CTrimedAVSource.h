#pragma once

#include <deque>

#include "avsrcutils/CSoundSlice.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"
#include "plugin/play/CEmptyAudioSource.h"
#include "plugin/play/CReplaceAudioSource.h"
#include "plugin/play/ITrimedAVSource.h"

namespace AVBased {

// A clip that is cut by time. Its source must stand at the start, or behind the frames that are pushed.
class CTrimedAVSource final : public ITrimedAVSource {
 public:
  explicit CTrimedAVSource(const TrimedClip& clip);

  bool GetFrame(IRawVideoFrame** video, IRawAudioFrame** audio, int* videoPosition, long long* audioPosition,
                DesireType want) override;
  int GetLastTimeStamp() override { return clip_.at + (over_ ? length_ : GetReached()); }
  int GetLead() override { return lead_; }
  void SetUseDesireFromPlayer(bool use) override { followsDesire_ = use; }
  void Free() override { delete this; }

  // Frames that were read from the source already. They are this object's from now on.
  void PushVCachedFrame(IRawVideoFrame* frame) { cached_.emplace_back(frame); }
  void PushACachedFrame(IRawAudioFrame* frame) { waiting_.emplace_back(frame); }
  std::string GetPath() const { return clip_.path; }

 private:
  ~CTrimedAVSource() = default;

  void Read(DesireType want, IRawAudioFrame** audio, IRawVideoFrame** video);
  bool TakePicture(IRawVideoFrame* frame);            // false: not to be shown
  IRawAudioFrame* TakeSound(IRawAudioFrame* frame);   // null: not now, or never
  IRawAudioFrame* MakeSound();                        // where the clip has none
  IRawAudioFrame* StampSound(IRawAudioFrame* frame);  // right after the sound before
  int64_t GetSoundTime() const;                       // where the next sound begins
  int64_t GetMissing() const;                         // how much sound has to be made from there on
  bool IsSoundMissing();
  int GetReached() const;  // by pictures and sound, ms
  void End();

  // Times without a unit are 100 ns since the span's start.
  std::deque<Owned<IRawVideoFrame>> cached_;  // the pictures before the source's next one
  Owned<IRawVideoFrame> out_;                 // the one of them that is out
  IRawVideoFrame* held_ = nullptr;            // read already, but the silence before it comes first
  const TrimedClip clip_;
  const int whole_;     // the span's length, ms
  const int expected_;  // how much of it the source says it has, ms
  CEmptyAudioSource silence_;
  CSoundSlice slice_;
  bool withSound_;
  bool soundGoesOn_;  // the clip's own
  bool picturesGoOn_;
  bool shown_ = false, heard_ = false;  // the first picture, the first own sound
  bool over_ = false, followsDesire_ = true;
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
