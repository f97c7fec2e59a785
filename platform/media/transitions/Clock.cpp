#include <algorithm>

#include "media/transitions/Transition.h"

namespace AVBased {

// A hand sweeps clockwise from twelve and uncovers the new picture.
static Mix Clock(const Stage& stage, float x, float y) {
  const float right = x - stage.width / 2, down = y - stage.height / 2;
  const float behindHand = -(right * stage.cosine + down * stage.sine);
  return {Edge(stage.progress < 0.5f ? std::min(right, behindHand) : std::max(right, behindHand)), x, x};
}

static const Offer<IVideoFilter> offer("EffectNameMkClock", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Clock>);
});

}  // namespace AVBased
