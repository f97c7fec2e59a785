/*
 * Predicts a group's size and load at each rung from the few that were tried. Learn adds a try and
 * works out the whole table anew with Estimate, so the getters only look things up.
 */
#include "media/export/dvd/SizeCurve.h"

#include <algorithm>
#include <cmath>

#include "media/export/dvd/Quantiser.h"

namespace AVBased {

namespace {

// In logarithms the size falls along a nearly straight line as the step grows.
constexpr double usualSlope = 1.1, flattest = 0.4, steepest = 3;
constexpr double worthATry = 1.03;  // an estimated load

double Apart(int from, int to) {
  return std::log(Ladder()[static_cast<size_t>(to)].Step() / Ladder()[static_cast<size_t>(from)].Step());
}

}  // namespace

void CSizeCurve::Learn(int rung, Size size) {
  tried_[rung] = size;
  sizes_.clear();
  finest_ = 0;
  for (int at = 0; at <= LastRung(); ++at) {
    sizes_.push_back(Estimate(at));
    // Ends up one past the coarsest rung that doesn't fit. An estimate may be 3 % over, as it may
    // be wrong; a real try may not.
    if (sizes_.back().load > (tried_.contains(at) ? 1 : worthATry)) finest_ = std::min(at + 1, LastRung());
  }
}

CSizeCurve::Size CSizeCurve::Estimate(int rung) const {
  // The tries around it, or the outermost two.
  auto coarser = tried_.lower_bound(rung);
  // Beyond the coarsest try the last two are used, before the finest the first two. After a single
  // try both ends are the same one.
  if (coarser == tried_.end()) --coarser;
  if (coarser == tried_.begin() && tried_.size() > 1) ++coarser;
  const auto finer = coarser == tried_.begin() ? coarser : std::prev(coarser);

  const auto& [nearest, known] = rung - finer->first < coarser->first - rung ? *finer : *coarser;
  const auto estimate = [&, apart = Apart(nearest, rung), from = known](double Size::*what) {
    const double between = Apart(finer->first, coarser->first);
    const double slope =
        between > 0 ? std::log(finer->second.*what / coarser->second.*what) / between : usualSlope;
    // With one try, a step twice as large gives 2 to the power of -1.1, about 47 % of the size.
    return from.*what * std::exp(-apart * std::clamp(slope, flattest, steepest));
  };
  return {estimate(&Size::bits), estimate(&Size::load)};
}

}  // namespace AVBased
