#pragma once

#include <algorithm>
#include <array>
#include <cmath>

namespace AVBased {

// Brings colours for screens that shine brighter than paper to ours: of films and photos alike.
class CHighRange {
 public:
  using Colour = std::array<float, 3>;  // red, green and blue from 0 to 1, as they are stored

  static const CHighRange& PQ() {
    static const CHighRange range(LightOfPQ, 10000, 1);
    return range;
  }
  static const CHighRange& HLG() {
    static const CHighRange range(LightOfHLG, 1000, 1.2);
    return range;
  }

  // Without branches and checks, so that a loop over it becomes one for several colours at once.
  Colour ToOurs(const Colour& stored) const {
    const float r = Look(light_, stored[0]), g = Look(light_, stored[1]), b = Look(light_, stored[2]);
    const float boost = Look(boost_, std::sqrt(0.2627f * r + 0.678f * g + 0.0593f * b));
    // From the primaries of BT.2020 to ours.
    const Colour light{1.6605f * r - 0.5876f * g - 0.0728f * b, -0.1246f * r + 1.1329f * g - 0.0083f * b,
                       -0.0182f * r - 0.1006f * g + 1.1187f * b};
    // All three are dimmed as much as the brightest must be, so that a bright sky stays blue.
    const float brightest = boost * std::max(std::max(light[0], light[1]), light[2]), over = brightest - knee;
    const float dimmed = boost * (knee + (1 - knee) * over / (over + 1 - knee)) / brightest;
    const float scale = over > 0 ? dimmed : boost;
    const auto store = [&](float part) { return Look(stored_, std::sqrt(std::max(part * scale, 0.f))); };
    return {store(light[0]), store(light[1]), store(light[2])};
  }

 private:
  static constexpr int steps = 2047;
  using Table = std::array<float, steps + 1>;  // for values from 0 to 1
  static constexpr double paperWhite = 203;    // candelas a square metre
  static constexpr float knee = 0.4f;          // of paper white; all that is brighter shares the rest

  // Both give light from 0 to 1.
  static double LightOfHLG(double value) {
    return value <= 0.5 ? value * value / 3 : (std::exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12;
  }
  static double LightOfPQ(double value) {
    const double power = std::pow(value, 1 / 78.84375);
    return std::pow(std::max(power - 0.8359375, 0.0) / (18.8515625 - 18.6875 * power), 1 / 0.1593017578125);
  }

  // peak: what light of 1 is, in candelas. gamma: by which the screen itself stretches brightness.
  CHighRange(double (*lightOf)(double), double peak, double gamma) {
    for (size_t i = 0; i <= steps; ++i) {
      const double value = double(i) / steps;
      light_[i] = float(lightOf(value));
      boost_[i] = float(peak / paperWhite * std::pow(value * value, gamma - 1));
      stored_[i] = float(std::pow(value * value, 1 / 2.4));
    }
  }

  static float Look(const Table& table, float value) {
    return table.data()[static_cast<int>(std::clamp(value, 0.f, 1.f) * steps + 0.5f)];
  }

  Table light_;           // by the stored value
  Table boost_, stored_;  // by the root of light, which spends more steps on the dark
};

}  // namespace AVBased
