#pragma once

#include "media/import/Film.h"

namespace AVBased {

// Discs and recordings carry a running clock, which starts anew where parts were joined. False when it does
// so in this file: then neither its length nor a place in it can be told by stamps.
bool HasSteadyClock(CInput& input, int64_t origin);

struct Measured {
  std::vector<double> ends;   // of each stream of the file, in seconds from the film's first instant
  std::vector<Place> places;  // only where the clock starts anew
  bool blank = false;         // room was made for a copy that broke off: there are zeros in place of packets
};

// Reads from where the file stands, which is about that time in ticks, to its end.
Measured Measure(CInput& input, int64_t origin, int64_t from = 0);

}  // namespace AVBased
