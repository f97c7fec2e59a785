#pragma once

#include "media/import/Film.h"

namespace AVBased {

// True for the program stream of a copy-protected DVD. Throws for an encrypted TiVo recording, which nothing
// here can open.
bool IsScrambled(const std::string& path);

// True for a recording that its receiver had no key for.
bool IsEncryptedBroadcast(CInput& input);

// True for what only its seller's programs can play. middle: of the film on the file's clock, in µs. Leaves
// the file somewhere.
bool IsEncrypted(CInput& input, int64_t middle);

}  // namespace AVBased
