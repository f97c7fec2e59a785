#pragma once

#include <algorithm>
#include <cmath>

namespace AVBased {

// The first picture that is shown at that time or later: the one that becomes a key picture when the time is
// planned as such.
inline long long PictureFrom(double ms, double rate) {
  const double rounding = 0.6;  // ms that a stored time may be off
  return std::max(0LL, std::llround(std::ceil((ms - rounding) * rate / 1000)));
}

}  // namespace AVBased
