/*
 * Builds the ladder at the first call and hands out the same list from then on.
 */
#include "media/export/dvd/Quantiser.h"

#include <algorithm>
#include <cmath>

namespace AVBased {

namespace {

constexpr int largestScale = 20, largestWeight = 255;

}  // namespace

double Quantiser::Price() const { return std::min<double>(Step(), largestScale); }

const std::vector<Quantiser>& Ladder() {
  static const std::vector<Quantiser> ladder = [] {
    std::vector<Quantiser> rungs;
    for (double step = 0.75; step * 16 < largestScale * largestWeight; step *= 1.06) {
      // The weight stays near 16 while it can: smaller ones lie too far apart.
      const int scale = std::clamp(2 * static_cast<int>(step / 2 + 0.25), 2, largestScale);
      // A step of 0.75 gives scale 2 and weight 6, and 2 * 6 / 16 is 0.75 again.
      const Quantiser next{scale, static_cast<int>(std::lround(16 * step / scale))};
      // Rounding can give the same step twice; a rung that is no coarser than the one before is
      // dropped.
      if (rungs.empty() || next.Step() > rungs.back().Step()) rungs.push_back(next);
    }
    rungs.push_back({largestScale, largestWeight, true});
    return rungs;
  }();
  return ladder;
}

}  // namespace AVBased
