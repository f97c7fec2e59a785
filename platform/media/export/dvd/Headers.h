#pragma once

#include "media/import/Handles.h"

namespace AVBased {

// What an encoded picture says of itself and FFmpeg's encoder can't be told: the time of its group, and that
// it is a progressive frame of an interlaced sequence, as films on pressed discs are.
// first: the place of the group's first picture in the film.
void MendHeaders(AVPacket* picture, const AVCodecContext* film, long long first);

// After this picture: without it a player may keep the last ones to itself.
void EndSequence(AVPacket* picture);

}  // namespace AVBased
