#pragma once

#include <string>

namespace KavroBased {

std::string IntToStr(int value);

}  // namespace KavroBased
