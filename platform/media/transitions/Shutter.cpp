#include <cmath>

#include "media/transitions/Transition.h"

namespace AVBased {

// Eight blinds open at once, each from its top.
static Mix Shutter(const Stage& stage, float x, float y) {
  const float blind = stage.height / 8;
  return {Edge(stage.progress * blind - std::fmod(y, blind)), x, x};
}

static const Offer<IVideoFilter> offer("EffectNameMkShutter", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Shutter>);
});

}  // namespace AVBased
