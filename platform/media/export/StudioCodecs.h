#pragma once

#include "media/export/FilmPlan.h"

namespace AVBased {

// Profiles name the codecs of editing programs as those do, "XDCAM EX 1080p25". Turns such a name into
// FFmpeg's encoder and its options, with the size, rate and bit rate that the name stands for. Other names
// are left alone.
void ResolveStudioCodec(STrackPlan& track);

}  // namespace AVBased
