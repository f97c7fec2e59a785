#pragma once

#include <cstddef>
#include <map>
#include <vector>

namespace AVBased {

// What a group of pictures takes at each rung of the ladder: exactly where it was tried, else as estimated
// from the nearest tries.
class CSizeCurve {
 public:
  struct Size {
    double bits, load;  // load: of the player's buffer
  };

  explicit CSizeCurve(int pictures) : pictures_(pictures) {}

  void Learn(int rung, Size size);  // once at least before the questions below

  int GetPictures() const { return pictures_; }
  double GetBits(int rung) const { return sizes_[static_cast<size_t>(rung)].bits; }
  int GetFinest() const { return finest_; }  // that the player may take: never one that was tried in vain

 private:
  Size Estimate(int rung) const;

  int pictures_;
  std::map<int, Size> tried_;
  std::vector<Size> sizes_;  // of every rung
  int finest_ = 0;
};

}  // namespace AVBased
