#pragma once

#include "media/import/Film.h"

namespace AVBased {

// How long an AVI, WAV or ASF file is by its own header, in bytes, when that is more than there is; else 0.
// FFmpeg shortens such a film to what is left and says nothing. Leaves the file somewhere.
int64_t FindMissingEnd(CInput& input);

}  // namespace AVBased
