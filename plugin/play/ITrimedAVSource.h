#pragma once

#include <string>

#include "platform/ISimpleEditTimeLine.h"
#include "plugin/play/CEmptyAudioSource.h"

namespace AVBased {

class CReplaceAudioSource;

// What plays of a clip, and where on the timeline. Times in ms. What is pointed at stays the caller's.
struct TrimedClip {
  IAVSource* source = nullptr;
  std::string path;
  unsigned start = 0, end = toTheEnd;  // in the clip
  int at = 0;                          // of start, on the timeline
  int position = 0;                    // of start, in the item: where a seek led
  SimpleEditTimeLineMode mode = tmAudioAndVideo;
  CReplaceAudioSource* replacement = nullptr;  // heard instead of the clip's own sound
  SoundFormat silence;                         // of sound that the clip lacks
};

// One clip as the timeline hears and sees it: nothing from outside its span, the first picture from the
// span's first instant on, sound without a gap from there to the end.
struct ITrimedAVSource {
  // Frames stamped on the timeline, valid until the next call, and how far into the item each is, in ms and
  // in 100 ns; those two may be null. want as in IAVSource. False: the clip is over. Throws when reading
  // fails.
  virtual bool GetFrame(IRawVideoFrame** video, IRawAudioFrame** audio, int* videoPosition,
                        long long* audioPosition, DesireType want) = 0;
  // The timeline's time when the clip is over; until then, how far it has come.
  virtual int GetLastTimeStamp() = 0;
  virtual int GetLead() = 0;  // ms by which pictures come later now than their clip says
  // True, as at first: the reader says which kind comes next. False: the one that lags does.
  virtual void SetUseDesireFromPlayer(bool use) = 0;
  virtual void Free() = 0;

 protected:
  ~ITrimedAVSource() = default;
};

}  // namespace AVBased
