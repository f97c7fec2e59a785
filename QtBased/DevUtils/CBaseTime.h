#pragma once

#include <QMetaType>
#include <cmath>
#include <compare>
#include <limits>

// A time or a length in seconds. Times less than 10 microseconds apart are the same, in every comparison.
class CBaseTime {
 public:
  constexpr CBaseTime(double seconds = 0) : m_seconds(seconds) {}

  constexpr double ToSeconds() const { return m_seconds; }

  // Cut off, not rounded; what no int can hold becomes the nearest that one can.
  constexpr int ToMillisecond() const {
    using limits = std::numeric_limits<int>;
    const double ms = m_seconds * 1000;
    if (ms >= limits::max()) return limits::max();
    if (ms <= limits::min()) return limits::min();
    return ms == ms ? static_cast<int>(ms) : 0;
  }

  constexpr CBaseTime& operator+=(const CBaseTime& other) {
    m_seconds += other.m_seconds;
    return *this;
  }
  friend constexpr CBaseTime operator+(const CBaseTime& a, const CBaseTime& b) {
    return a.m_seconds + b.m_seconds;
  }
  friend constexpr CBaseTime operator-(const CBaseTime& a, const CBaseTime& b) {
    return a.m_seconds - b.m_seconds;
  }

  friend bool operator==(const CBaseTime& a, const CBaseTime& b) {
    return std::fabs(a.m_seconds - b.m_seconds) < 1e-5;
  }
  friend std::partial_ordering operator<=>(const CBaseTime& a, const CBaseTime& b) {
    return a == b ? std::partial_ordering::equivalent : a.m_seconds <=> b.m_seconds;
  }

 private:
  double m_seconds;
};

Q_DECLARE_METATYPE(CBaseTime)
