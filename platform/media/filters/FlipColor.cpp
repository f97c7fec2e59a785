#include <algorithm>

#include "media/filters/ColourFilter.h"

namespace AVBased {

// Every colour becomes its complement, as bright as before.
static const Offer<IVideoFilter> flipColor("flip_color", [](IAVManager*) -> IVideoFilter* {
  return new ColourFilter([](ColourTables& tables) {
    for (int value = 0; value < 256; ++value)
      tables.blue[value] = tables.red[value] = static_cast<uint8_t>(std::min(2 * noColour - value, 255));
  });
});

}  // namespace AVBased
