#pragma once

#include "platform/Frames.h"

namespace AVBased {

// Brings pictures to a constant rate: each gets the slots that its time covers.
class CFrameSlots {
 public:
  explicit CFrameSlots(double fps) : fps_(fps) {}  // 0: pictures stay as they come

  int GetLength() const { return fps_ == 0 ? 0 : static_cast<int>(1000 / fps_) + 1; }  // of one, ms
  void Seek(int ms, bool toEnd);      // toEnd: no slot begins there, but the last one is still shown
  bool Place(IRawVideoFrame* frame);  // false: the picture falls between two slots

 private:
  double fps_;
  int start_ = 0;       // ms
  long long next_ = 0;  // the first free slot
};

}  // namespace AVBased
