#pragma once

#include <vector>

#include "media/export/dvd/SizeCurve.h"

namespace AVBased {

// Shares out the bits of a film of which only the past and the next seconds are known.
//
// A size buys the best picture when all groups have the same quantiser, here called the level: calm scenes
// then leave what busy ones need. The level is the one at which the last minutes would have had the
// film's rate. But bits are only borrowed from groups that are in sight, so that the film is no larger than
// its rate promises, whenever it ends.
class CSizeControl {
 public:
  using Sight = std::vector<const CSizeCurve*>;  // the groups that are written next

  explicit CSizeControl(double average);  // bits a picture

  int GetLevel(const Sight& sight, bool endsFilm) const;
  // The level, or a finer rung where that would leave the group very little. The player's buffer may still
  // ask for a coarser one.
  int GetRung(const CSizeCurve& group, int level) const;
  void Settle(const CSizeCurve& group, int rung);  // it was written

 private:
  double GetBits(const CSizeCurve& group, int level) const;

  const double average_;
  double saved_ = 0;  // bits; below 0 they are borrowed
  // What was written, fading with its age: its pictures, and what it would have taken at each level.
  double pastPictures_ = 0;
  std::vector<double> pastBits_;
};

}  // namespace AVBased
