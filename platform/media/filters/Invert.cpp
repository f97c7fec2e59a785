/*
 * Mirrors brightness between black and white and both colour differences around noColour, through
 * tables filled once per filter setup.
 */
#include <algorithm>

#include "media/filters/ColourFilter.h"

namespace AVBased {

// A film negative.
static const Offer<IVideoFilter> invert("invert", [](IAVManager*) -> IVideoFilter* {
  return new ColourFilter([](ColourTables& tables) {
    for (int value = 0; value < 256; ++value) {
      tables.luma[value] = static_cast<uint8_t>(std::clamp(black + white - value, black, white));
      // With a neutral value of 128, 0 would become 256, which the cap turns into 255 instead of
      // wrapping to 0.
      tables.blue[value] = tables.red[value] = static_cast<uint8_t>(std::min(2 * noColour - value, 255));
    }
  });
});

}  // namespace AVBased
