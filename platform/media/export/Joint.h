#pragma once

#include "media/import/Handles.h"

namespace AVBased {

// Makes the key picture with which a copied clip begins follow the pictures of another clip. True: its group
// is open, so those that come after it and are shown before it can't be decoded there. Throws when no decoder
// could go on with it.
bool JoinAt(AVPacket* key, const AVCodecParameters& codec);

}  // namespace AVBased
