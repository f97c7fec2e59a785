#include <algorithm>
#include <cmath>
#include <numbers>

#include "media/transitions/Transition.h"

namespace AVBased {

// A hand sweeps clockwise from twelve and uncovers the new picture.
static Mix Clock(const Stage& stage, float x, float y) {
  const float angle = stage.progress * 2 * std::numbers::pi_v<float>;
  const float right = x - stage.width / 2, down = y - stage.height / 2;
  const float behindHand = -(right * std::cos(angle) + down * std::sin(angle));
  return {Edge(stage.progress < 0.5f ? std::min(right, behindHand) : std::max(right, behindHand)), x, x};
}

static const Offer<IVideoFilter> offer("EffectNameMkClock", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, Clock);
});

}  // namespace AVBased
