#pragma once

#include "media/import/Handles.h"

namespace AVBased {

// A silent packet that can stand anywhere in a sound of that kind, with its duration in ticks. Null when none
// can be made that the sound's decoder would take.
AVOwned<AVPacket> SilenceFor(const AVCodecParameters& codec);

}  // namespace AVBased
