#pragma once

#include <vector>

#include "media/import/Handles.h"

// The packets of MPEG's codecs consist of units. Each follows a start code or, in some files, its length.

namespace AVBased {

int LengthBytes(const AVCodecParameters& codec);  // of such a length; 0: there are start codes
std::vector<int> UnitsOf(const AVPacket* packet, int lengthBytes);  // where they begin

// Those of the codec's header that a key picture needs before it in a file that has no header, and that
// FFmpeg's muxer doesn't put there.
std::vector<uint8_t> HeaderUnits(const AVCodecParameters& codec);

}  // namespace AVBased
