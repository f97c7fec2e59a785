/*
 * Mixes the old and new picture pixel by pixel in place, with progress as the new one's share.
 */
#include "media/transitions/Transition.h"

namespace AVBased {

static Mix Fade(const Stage& stage, float x, float) { return {stage.progress, x, x}; }

static const Offer<IVideoFilter> offer("EffectNameMkFade", [](IAVManager* manager) -> IVideoFilter* {
  return new Transition(manager, ForRow<Fade>);
});

}  // namespace AVBased
