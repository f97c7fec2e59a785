/*
 * Finds the planned keys around a picture and splits the stretch between them into near-equal
 * groups of at most longest_; behind the last key each group has exactly longest_.
 */
#include "media/export/GroupPlan.h"

#include <algorithm>
#include <cmath>

namespace AVBased {

void CGroupPlan::SetKeyPictures(std::vector<long long> pictures) {
  keys_ = std::move(pictures);
  keys_.push_back(0);
  std::sort(keys_.begin(), keys_.end());
}

bool CGroupPlan::IsKey(long long picture) const {
  return std::binary_search(keys_.begin(), keys_.end(), picture);
}

bool CGroupPlan::StartsGroup(long long picture) const {
  const auto next = std::upper_bound(keys_.begin(), keys_.end(), picture);
  const long long place = picture - *std::prev(next);
  if (next == keys_.end()) return place % longest_ == 0;
  // 40 pictures with longest_ 15 make 3 groups, from 0, 13 and 26: place 13 gives 41 / 40 = 1, and
  // 40 / 3 = 13 matches.
  const long long pictures = *next - *std::prev(next), groups = (pictures + longest_ - 1) / longest_;
  // Group i starts at i × pictures / groups, rounded down.
  return (place * groups + groups - 1) / pictures * pictures / groups == place;
}

}  // namespace AVBased
