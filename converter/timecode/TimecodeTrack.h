#pragma once

#include "converter/timecode/Atoms.h"

struct STimecode {
  unsigned scale = 25, pictureLength = 1;  // pictures a second, as a fraction
  bool dropsNumbers = false;
  uint32_t first = 0;  // the first picture's count
};

// A movie's description ("moov") with a timecode track for its pictures. The track's one sample, the count in
// 32 bits, must lie at that byte of the file. Throws when the movie has no pictures, or a timecode already.
Bytes WithTimecodeTrack(const Bytes& movie, const STimecode& timecode, uint64_t samplePosition);
