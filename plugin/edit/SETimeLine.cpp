#include "plugin/edit/SETimeLine.h"

namespace AVBased {

int SETimeLine::GetDuration() const {
  unsigned sum = 0;
  for (const SETimeLineItem& item : items)
    if (!item.failed) sum += item.duration;
  return static_cast<int>(sum);
}

double SETimeLine::GetFrameRate() const { return fps > 0.01 && fps <= 160.0 ? fps : 0.0; }

}  // namespace AVBased
