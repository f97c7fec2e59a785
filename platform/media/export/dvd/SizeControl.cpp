/*
 * Decides how coarse the next groups become so that the film keeps to its average. GetLevel weighs
 * the groups in sight against the savings and the past, and GetRung fits that level to a single
 * group. Settle then books what the group took, and the next GetLevel builds on it.
 */
#include "media/export/dvd/SizeControl.h"

#include <algorithm>
#include <cmath>

#include "media/export/dvd/Quantiser.h"

namespace AVBased {

namespace {

constexpr double memory = 3000;   // pictures over which the past fades
constexpr double horizon = 2500;  // and over which savings are spent
// Of the average. Without it, a few seconds of snow would take all bits from the film around them.
constexpr double leastShare = 0.6;

}  // namespace

CSizeControl::CSizeControl(double average) : average_(average), pastBits_(Ladder().size()) {}

int CSizeControl::GetLevel(const Sight& sight, bool endsFilm) const {
  double pictures = 0;
  for (const CSizeCurve* group : sight) pictures += group->GetPictures();
  const double affordable = saved_ + pictures * average_;
  // Savings are handed out slowly: 250000 bits saved raise the rate aimed at by 250000 / 2500 =
  // 100 bits a picture.
  const double steady = (pastPictures_ + pictures) * (average_ + saved_ / horizon);
  for (int level = 0; level < LastRung(); ++level) {
    double bits = 0;
    for (const CSizeCurve* group : sight) bits += GetBits(*group, level);
    // At the end of the film nothing follows that could use the savings, so only the first limit
    // counts.
    if (bits <= affordable && (endsFilm || pastBits_[static_cast<size_t>(level)] + bits <= steady))
      return level;
  }
  return LastRung();
}

int CSizeControl::GetRung(const CSizeCurve& group, int level) const {
  const double least = leastShare * group.GetPictures() * average_;
  int rung = level;
  while (rung > 0 && group.GetBits(rung - 1) <= least) --rung;
  return rung;
}

double CSizeControl::GetBits(const CSizeCurve& group, int level) const {
  return group.GetBits(std::max(GetRung(group, level), group.GetFinest()));
}

void CSizeControl::Settle(const CSizeCurve& group, int rung) {
  saved_ += group.GetPictures() * average_ - group.GetBits(rung);
  // A group of 15 pictures leaves exp(-15 / 3000), about 99.5 %, of the older past.
  const double fading = std::exp(-group.GetPictures() / memory);
  pastPictures_ = pastPictures_ * fading + group.GetPictures();
  for (int level = 0; level <= LastRung(); ++level) {
    double& bits = pastBits_[static_cast<size_t>(level)];
    // Booked for each level, not just for the rung used, so that GetLevel can compare them all.
    bits = bits * fading + GetBits(group, level);
  }
}

}  // namespace AVBased
