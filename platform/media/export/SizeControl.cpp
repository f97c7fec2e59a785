#include "media/export/SizeControl.h"

#include <algorithm>

double CSizeControl::Plan(int pictures) {
  constexpr double horizon = 250;   // pictures over which savings are spent
  constexpr double recovery = 100;  // and over which a debt is paid back
  const double extra = saved_ / (saved_ > 0 ? horizon : recovery);
  const double planned = pictures * std::clamp(average_ + extra, average_ / 4, most_);
  saved_ += pictures * average_ - planned;
  return planned;
}
