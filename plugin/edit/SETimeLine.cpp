#include "plugin/edit/SETimeLine.h"

namespace AVBased {

int SETimeLine::GetDuration() const {
  unsigned sum = 0;
  for (const SETimeLineItem& item : items)
    if (!item.failed) sum += item.duration;
  return static_cast<int>(sum);
}

double SETimeLine::GetFrameRate() const { return fps > 0.01 && fps <= 160.0 ? fps : 0.0; }

const SETimeLineItem* SETimeLine::GetItemFromTime(int* index, unsigned time, int* position) const {
  *position = 0;
  unsigned start = 0;
  int i = 0;
  for (const SETimeLineItem& item : items) {
    if (!item.failed) {
      const unsigned end = start + item.duration;
      if (end >= time) {
        *position = static_cast<int>(time - start + item.trim_start);
        if (index) *index = i;
        return &item;
      }
      start = end;
    }
    ++i;
  }
  return nullptr;
}

}  // namespace AVBased
