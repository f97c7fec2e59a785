#pragma once

#include <optional>

#include "plugin/edit/SETimeLine.h"
#include "plugin/play/CAudioFader.h"

namespace AVBased {

// An item's fades and volume.
class CItemSound {
 public:
  void Start(const SETimeLineItem& item, int itemStart);  // the item's place on the timeline, ms
  void Process(IRawAudioFrame* frame);                    // in place

 private:
  const SETimeLineItem* item_ = nullptr;
  int itemStart_ = 0;
  std::optional<CAudioFader> fadeIn_, fadeOut_;
};

}  // namespace AVBased
