#include "plugin/play/CFrameSlots.h"

#include <algorithm>
#include <cmath>

namespace AVBased {

void CFrameSlots::Seek(int ms, bool toEnd) {
  start_ = ms;
  next_ = static_cast<long long>((toEnd ? ms - 1 : ms) * fps_ / 1000);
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
  // Slots of 33.37 ms have no length in whole ms, only where they begin and end.
  const auto at = [&](long long slot) { return std::max(static_cast<int>(slot * 1000 / fps_), start_); };
  frame->SetTimeStamp(at(first));
  frame->SetDuration(static_cast<unsigned>(std::max(at(next_) - at(first), 1)));
  frame->SetDuplicatedCount(1, 0);
  return true;
}

}  // namespace AVBased
