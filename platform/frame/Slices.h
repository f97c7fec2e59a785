#pragma once

#include <functional>

#include "KavroBased/service/Exception.h"

namespace AVBased {

// Calls body(first, last) for pieces of 0…count that the processors share, and returns when all is done.
// No piece is smaller than `least`: less work than that isn't worth another thread. Calls may nest.
// What the body throws first is thrown here.
KAVRO_API void InSlices(int count, int least, const std::function<void(int first, int last)>& body);

}  // namespace AVBased
