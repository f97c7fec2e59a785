#include "KavroBased/Texts.h"

namespace KavroBased {

std::string IntToStr(int value) { return std::to_string(value); }

}  // namespace KavroBased
