#include <cmath>

#include "media/transitions/Transition.h"

namespace AVBased {

// The new picture comes in from the left and pushes the old one out.
static Mix Move(const Stage& stage, float x, float) {
  const float seam = std::round(stage.progress * stage.width);
  return {Edge(seam - x), x - seam, x - seam + stage.width};
}

static const Offer<IVideoFilter> offer("EffectNameMkLeftRightMove", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Move>);
});

}  // namespace AVBased
