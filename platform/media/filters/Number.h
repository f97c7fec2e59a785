#pragma once

#include <charconv>
#include <cmath>
#include <cstring>

namespace AVBased {

// The number that a parameter's text begins with, whatever the user's language; `otherwise` when it has none.
inline double ToNumber(const char* text, double otherwise) {
  double number = 0;
  const auto [end, error] = std::from_chars(text, text + std::strlen(text), number);
  return error == std::errc() && std::isfinite(number) ? number : otherwise;
}

}  // namespace AVBased
