#pragma once

#include <optional>

#include "plugin/play/CTrimedAVSource.h"

namespace AVBased {

// A clip whose first and last pictures are known by what they show, since another decoder may have stamped
// them a little differently. A picture that isn't found is told as last exception, and the cut stays at its
// time.
class CAccruateTrimedAVSource final : public ITrimedAVSource {
 public:
  // Features as GetVideoFrameFeather gives them; 0: none. The source may stand anywhere. Throws when it can't
  // be read.
  CAccruateTrimedAVSource(TrimedClip clip, int startFeature, int endFeature);

  bool GetFrame(IRawVideoFrame** video, IRawAudioFrame** audio, int* videoPosition, long long* audioPosition,
                DesireType want) override {
    return inner_->GetFrame(video, audio, videoPosition, audioPosition, want);
  }
  int GetLastTimeStamp() override { return inner_->GetLastTimeStamp(); }
  int GetLead() override { return inner_->GetLead(); }
  void SetUseDesireFromPlayer(bool use) override { inner_->SetUseDesireFromPlayer(use); }
  void Free() override { delete this; }

  // Leads the source to where the search for a start picture at that time begins, and returns that place.
  // -1: there is nothing to search for, and it stands at the time itself; or it failed.
  int InnerSeekTo(int ms);
  // The sum of the first plane's diagonal, up to 300 bytes. -1: no frame.
  static int GetVideoFrameFeather(IRawVideoFrame* frame);
  // A copy of the sound between two of its ms, for the caller to Free. to -1: its end.
  static CRawAudioFrame* TrimAudioFrame(IRawAudioFrame* frame, int from, int to);

 private:
  struct Shown {
    int start, duration;  // ms
  };

  ~CAccruateTrimedAVSource() = default;

  std::optional<Shown> Find(int feature, int expected, int until);  // reads on from where the source stands
  unsigned FindStart();
  unsigned FindEnd(int feature);
  void Seek(int ms);

  const TrimedClip clip_;
  const int startFeature_;
  bool hasPictures_ = false;
  Owned<CTrimedAVSource> inner_;
};

}  // namespace AVBased
