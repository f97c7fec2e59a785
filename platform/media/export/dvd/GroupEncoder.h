#pragma once

#include <vector>

#include "media/export/dvd/Quantiser.h"
#include "media/import/Handles.h"

namespace AVBased {

using Pictures = std::vector<AVOwned<AVFrame>>;
using Packets = std::vector<AVOwned<AVPacket>>;

// Encodes a closed group, which needs no other and may stand anywhere in the film: a packet for each picture,
// in the order of decoding, with its place in the group as its time. Any thread may call.
// film: an opened encoder, of which only the properties are read.
Packets EncodeGroup(const AVCodecContext* film, const Pictures& pictures, const Quantiser& quantiser);

}  // namespace AVBased
