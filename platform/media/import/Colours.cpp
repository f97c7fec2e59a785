#include "media/import/Colours.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace AVBased {

namespace {

constexpr int bits = 14;  // of a factor's fraction

// Brightness changes by what the two colour differences of its place say; those depend on each other only.
struct Factors {
  int16_t luma, lumaBlue, lumaRed, blueBlue, blueRed, redBlue, redRed;
  int16_t black;
};

Factors MakeFactors(const Mixture& from) {
  const double green = 1 - from.red - from.blue;
  // Red, green and blue less brightness, for one unit of each colour difference.
  const double blueOfBlue = 2 * (1 - from.blue), greenOfBlue = -blueOfBlue * from.blue / green;
  const double redOfRed = 2 * (1 - from.red), greenOfRed = -redOfRed * from.red / green;
  const double ourGreen = 1 - ourMixture.red - ourMixture.blue;
  const double lumaBlue = ourGreen * greenOfBlue + ourMixture.blue * blueOfBlue;
  const double lumaRed = ourMixture.red * redOfRed + ourGreen * greenOfRed;
  const double blueUnit = 2 * (1 - ourMixture.blue), redUnit = 2 * (1 - ourMixture.red);
  const double chromaStep = from.fullRange ? 1 / 255.0 : 1 / 224.0,
               lumaStep = from.fullRange ? 1 / 255.0 : 1 / 219.0;
  const auto fixed = [](double factor) { return static_cast<int16_t>(std::lround(factor * (1 << bits))); };
  return {.luma = fixed(219 * lumaStep),
          .lumaBlue = fixed(219 * chromaStep * lumaBlue),
          .lumaRed = fixed(219 * chromaStep * lumaRed),
          .blueBlue = fixed(224 * chromaStep * (blueOfBlue - lumaBlue) / blueUnit),
          .blueRed = fixed(224 * chromaStep * -lumaRed / blueUnit),
          .redBlue = fixed(224 * chromaStep * -lumaBlue / redUnit),
          .redRed = fixed(224 * chromaStep * (redOfRed - lumaRed) / redUnit),
          .black = static_cast<int16_t>(from.fullRange ? 16 : 0)};
}

// All in 16 bits, of which processors work on many at once.
inline uint8_t Clip(int16_t value) { return static_cast<uint8_t>(std::clamp<int16_t>(value, 0, 255)); }

// factor * value, with 5 bits of fraction left; value is at most 8 bits and a sign.
inline int16_t Part(int16_t factor, int16_t value) {
  return static_cast<int16_t>(int32_t{factor} * static_cast<int16_t>(value * 128) >> 16);
}

inline int16_t Sum(int16_t a, int16_t b) {
  return static_cast<int16_t>(static_cast<int16_t>(a + b + 16) >> 5);
}

// The rows are changed in place; lift is what the brightness around each colour changes by.
void RemixChroma(const Factors f, uint8_t* blue, uint8_t* red, int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) {
    const auto b = static_cast<int16_t>(blue[i] - 128), r = static_cast<int16_t>(red[i] - 128);
    lift[i] = static_cast<int16_t>(Sum(Part(f.lumaBlue, b), Part(f.lumaRed, r)) + f.black);
    blue[i] = Clip(static_cast<int16_t>(Sum(Part(f.blueBlue, b), Part(f.blueRed, r)) + 128));
    red[i] = Clip(static_cast<int16_t>(Sum(Part(f.redBlue, b), Part(f.redRed, r)) + 128));
  }
}

void Double(const int16_t* from, int16_t* to, int count) {
  for (int i = 0; i < count; ++i) to[2 * i] = to[2 * i + 1] = from[i];
}

void RemixLuma(uint8_t* row, const int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) row[i] = Clip(static_cast<int16_t>(row[i] + lift[i]));
}

void RemixFullLuma(const int16_t factor, uint8_t* row, const int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) row[i] = Clip(static_cast<int16_t>(Sum(Part(factor, row[i]), 0) + lift[i]));
}

}  // namespace

Mixture MixtureOf(const AVFrame* picture) {
  const bool full = picture->color_range == AVCOL_RANGE_JPEG;
  switch (picture->colorspace) {
    case AVCOL_SPC_BT709:
      return {0.2126, 0.0722, full};
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
      return {0.2627, 0.0593, full};
    case AVCOL_SPC_SMPTE240M:
      return {0.212, 0.087, full};
    case AVCOL_SPC_UNSPECIFIED:
      if (picture->width >= 1280 || picture->height > 576) return {0.2126, 0.0722, full};
      [[fallthrough]];
    default:
      return {ourMixture.red, ourMixture.blue, full};
  }
}

void Remix(const Mixture& mixture, const Planes& from, const Planes& to, int width, int first, int last) {
  const Factors factors = MakeFactors(mixture);
  const auto size = static_cast<size_t>(width);
  std::vector<int16_t> half(size / 2), lift(size);
  const auto take = [&](int plane, int row, int count) {
    uint8_t* target = to.data[plane] + ptrdiff_t{row} * to.stride[plane];
    const uint8_t* source = from.data[plane] + ptrdiff_t{row} * from.stride[plane];
    if (target != source) std::memcpy(target, source, static_cast<size_t>(count));
    return target;
  };
  for (int row = first; row < last; ++row) {
    RemixChroma(factors, take(1, row, width / 2), take(2, row, width / 2), half.data(), width / 2);
    Double(half.data(), lift.data(), width / 2);
    for (int line = 2 * row; line < 2 * row + 2; ++line) {
      if (mixture.fullRange)
        RemixFullLuma(factors.luma, take(0, line, width), lift.data(), width);
      else
        RemixLuma(take(0, line, width), lift.data(), width);
    }
  }
}

}  // namespace AVBased
