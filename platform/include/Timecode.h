#pragma once

#include <cmath>

// A start timecode travels as a count of pictures: in the manager's property "MXFTimecode", beside the rate
// "num,den" in "MXFOrigFramerate", and from there to the program AppendMovTimecode.
namespace AVBased {

// At 29.97 and 59.94 pictures a second timecodes usually leave out numbers, to keep up with the clock. The
// count of one that does not is given with a minus sign.
inline bool DropsFrameNumbers(double rate) {
  return std::abs(rate - 29.97) < 0.01 || std::abs(rate - 59.94) < 0.01;
}

}  // namespace AVBased
