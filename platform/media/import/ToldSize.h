#pragma once

#include "media/import/Film.h"

namespace AVBased {

// Whether an AVI, WAV or ASF file tells of more bytes than it has: FFmpeg then shortens the film to what is
// left, and says nothing. length: of that, in s. Leaves the file somewhere.
bool IsShorterThanTold(CInput& input, double length);

}  // namespace AVBased
