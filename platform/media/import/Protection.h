#pragma once

#include <string>

namespace AVBased {

// True for the program stream of a copy-protected DVD. Throws for an encrypted TiVo recording, which nothing
// here can open.
bool IsScrambled(const std::string& path);

}  // namespace AVBased
