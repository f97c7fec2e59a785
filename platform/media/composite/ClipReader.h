#pragma once

#include <string>

#include "platform/IAVSource.h"
#include "platform/Owned.h"

namespace AVBased {

struct IAVManager;

// The pictures of a file by time, without its sound.
class ClipReader {
 public:
  ClipReader(IAVManager* manager, const std::string& url);  // throws why it can't be opened

  // Makes the picture on screen at that time the current one: after the end that is the last one; in a loop
  // the clip starts over. True: it is another picture than before. Throws when reading fails.
  bool Show(int ms, bool loop);
  bool IsNear(int ms, bool loop) const;                // Show gets there by reading on, without a seek
  IRawVideoFrame* GetFrame() const { return frame_; }  // valid until the next Show; null: there is none
  bool IsStill() const { return still_; }              // one picture for all times
  void Refresh() {                                     // the next Show reads a still one anew
    if (still_) frame_ = nullptr;
  }
  int GetLength() const { return duration_; }  // ms; of one round of a loop
  IAVSource* GetSource() const { return source_.get(); }

 private:
  int InFilm(int ms, bool loop) const;
  bool ReadNext(bool keep);
  bool ReadLast(int before);

  Owned<IAVSource> source_;
  bool still_ = false, timeline_ = false;
  int duration_ = 0;
  IRawVideoFrame* frame_ = nullptr;
  int from_ = 0, until_ = 0;    // when the current picture is on screen
  Owned<IRawVideoFrame> kept_;  // near the end the current picture, which the source then drops
};

}  // namespace AVBased
