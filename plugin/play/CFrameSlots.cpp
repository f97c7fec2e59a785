#include "plugin/play/CFrameSlots.h"

#include <algorithm>
#include <cmath>

namespace AVBased {

void CFrameSlots::Seek(int ms) {
  start_ = ms;
  next_ = static_cast<long long>(ms * fps_ / 1000);
}

bool CFrameSlots::Place(IRawVideoFrame* frame) {
  const unsigned count = frame->GetDuplicatedCount(nullptr);
  if (count == 0) return false;
  if (fps_ == 0) return true;
  const double start = frame->GetTimeStamp(), end = start + double(frame->GetDuration()) * count;
  long long first = std::llround(start * fps_ / 1000);
  // A single free slot is rounding. Where more are free, the picture before still stands.
  if (first <= next_ + 1) first = next_;
  const long long slots = std::llround(end * fps_ / 1000) - first;
  if (slots <= 0) return false;
  next_ = first + slots;
  const unsigned slotMs = static_cast<unsigned>(1000 / fps_);
  frame->SetTimeStamp(std::max(static_cast<int>(first * 1000 / fps_), start_));
  frame->SetDuration(slotMs);
  frame->SetDuplicatedCount(static_cast<unsigned>(slots), slotMs);
  return true;
}

}  // namespace AVBased
