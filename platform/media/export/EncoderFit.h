#pragma once

#include "media/export/FilmPlan.h"

namespace AVBased {

// Moves what the profile left to the source to the nearest that the track's encoder can have, and settles
// which speakers its sound is for. What the profile names stays, and the encoder then says why it can't be;
// only a picture's odd edge is cut off where none can be.
void FitToEncoder(STrackPlan& track);

}  // namespace AVBased
