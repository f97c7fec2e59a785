#pragma once

#include <algorithm>

#include "QtBased/DevUtils/CBaseTime.h"

struct RZTrim {
  CBaseTime start, end;
};

// Keeps the span that the user cuts out of a file inside it, and between a second and the longest allowed.
// The point that is set stops at the other one, which then gives way.
class CTrimRules {
 public:
  static constexpr CBaseTime shortest = 1;  // of a file that is shorter: all of it

  CTrimRules(const CBaseTime& duration, const CBaseTime& longest)
      : m_duration(duration),
        m_shortest(std::min(shortest, duration)),
        m_longest(std::min(longest, duration)) {}

  RZTrim WithStart(const RZTrim& trim, const CBaseTime& time) const {
    const CBaseTime start = std::min({std::max(time, CBaseTime(0)), m_duration - m_shortest, trim.end});
    return {start, std::max(std::min(trim.end, start + m_longest), start + m_shortest)};
  }
  RZTrim WithEnd(const RZTrim& trim, const CBaseTime& time) const {
    const CBaseTime end = std::max(std::min(std::max(time, m_shortest), m_duration), trim.start);
    return {std::min(std::max(trim.start, end - m_longest), end - m_shortest), end};
  }
  RZTrim Shortened(const RZTrim& trim) const {
    return {trim.start, std::min(trim.end, trim.start + m_longest)};
  }

 private:
  CBaseTime m_duration, m_shortest, m_longest;
};
