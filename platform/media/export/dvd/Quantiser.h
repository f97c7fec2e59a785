#pragma once

#include <vector>

namespace AVBased {

// How coarsely a group of pictures is encoded. MPEG-2's scale alone leaps by a half or more where the picture
// is good, and ends before snow fits a DVD; so it is multiplied with a flat matrix of weights.
struct Quantiser {
  int scale;           // even, so that B pictures can have half as much again
  int weight;          // in sixteenths
  bool holds = false;  // the group shows its first picture throughout

  double Step() const { return scale * weight / 16.0; }
  // How much error the encoder accepts to save a bit. If it leapt with the scale, grain would come and go
  // from one rung to the next, and more than half of the size with it.
  double Price() const;
};

// All that are used, from the finest on, about 6 % apart. A place in it is called a rung. The last one holds
// the picture, and so makes any group fit.
const std::vector<Quantiser>& Ladder();

inline int LastRung() { return static_cast<int>(Ladder().size()) - 1; }

}  // namespace AVBased
