#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

namespace AVBased {

// Says which pictures of a film open a group, that is, are I pictures. Planned times do; what lies between
// two of them is divided evenly, since a DVD's navigation only takes up groups of about half a second.
class CGroupPlan {
 public:
  explicit CGroupPlan(unsigned longest) : longest_(longest) {}

  void SetKeyPictures(std::vector<long long> pictures);  // ascending
  bool StartsGroup(long long picture) const;
  bool IsKey(long long picture) const;  // planned as such

 private:
  unsigned longest_;  // pictures in a group
  std::vector<long long> keys_{0};
};

// The first picture that is shown at that time or later.
inline long long PictureFrom(double ms, double rate) {
  const double rounding = 0.6;  // ms that a stored time may be off
  return std::max(0LL, std::llround(std::ceil((ms - rounding) * rate / 1000)));
}

}  // namespace AVBased
