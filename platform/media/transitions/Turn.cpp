#include <cmath>

#include "media/transitions/Transition.h"

namespace AVBased {

// The old picture narrows to a line as if it turned, and widens as the new one.
static Mix Turn(const Stage& stage, float x, float) {
  const float middle = stage.width / 2, narrowness = std::abs(1 - 2 * stage.progress);
  const float column = narrowness > 0 ? middle + (x - middle) / narrowness : -1;
  return {stage.progress < 0.5f ? 0.0f : 1.0f, column, column};
}

static const Offer<IVideoFilter> offer("EffectNameMkTurn", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Turn>);
});

}  // namespace AVBased
