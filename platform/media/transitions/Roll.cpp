#include "media/transitions/Transition.h"

namespace AVBased {

// The new picture unrolls from the top.
static Mix Roll(const Stage& stage, float x, float y) {
  return {Edge(stage.progress * stage.height - y), x, x};
}

static const Offer<IVideoFilter> offer("EffectNameMkRoll", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Roll>);
});

}  // namespace AVBased
