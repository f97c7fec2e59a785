/*
 * Strips colour by mapping each blue and red difference to noColour; the brightness table isn't
 * touched here.
 */
#include "media/filters/ColourFilter.h"

namespace AVBased {

static const Offer<IVideoFilter> gray("gray", [](IAVManager*) -> IVideoFilter* {
  return new ColourFilter([](ColourTables& tables) {
    tables.blue.fill(noColour);
    tables.red.fill(noColour);
  });
});

}  // namespace AVBased
