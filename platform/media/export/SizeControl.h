#pragma once

// Shares out the bits of a film that is encoded piece by piece. What easy pieces leave may be spent by later
// ones, but never the other way round: whenever the film ends, it is no larger than its rate promises.
class CSizeControl {
 public:
  // Bits a picture: on average, and as much as a player takes for long.
  CSizeControl(double average, double most) : average_(average), most_(most) {}

  double Plan(int pictures);  // bits for the next piece
  void Settle(double planned, double spent) { saved_ += planned - spent; }

 private:
  const double average_, most_;
  double saved_ = 0;  // bits
};
