#pragma once

#include "media/import/Film.h"

namespace AVBased {

// AVI, WAV, AIFF and ASF tell how many bytes they have, which is true more often than how long they last.
bool TellsSize(const AVInputFormat* format);

// Whether such a file tells of more than it has: FFmpeg then shortens the film to what is left, and says
// nothing. length: of that, in s. Leaves the file somewhere.
bool IsShorterThanTold(CInput& input, double length);

}  // namespace AVBased
