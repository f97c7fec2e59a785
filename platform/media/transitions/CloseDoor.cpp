#include <cmath>

#include "media/transitions/Transition.h"

namespace AVBased {

// The new picture's halves slide in from both sides and meet in the middle.
static Mix CloseDoor(const Stage& stage, float x, float) {
  const float middle = std::floor(stage.width / 2), open = std::round(middle * (1 - stage.progress));
  return x < middle ? Mix{Edge(middle - open - x), x, x + open} : Mix{Edge(x - middle - open), x, x - open};
}

static const Offer<IVideoFilter> offer("EffectNameMkCloseDoor", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<CloseDoor>);
});

}  // namespace AVBased
