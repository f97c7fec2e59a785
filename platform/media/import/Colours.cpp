#include "media/import/Colours.h"

#include <algorithm>
#include <cmath>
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

inline uint8_t Clip(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

void RemixChroma(const Factors& f, const uint8_t* blue, const uint8_t* red, uint8_t* toBlue, uint8_t* toRed,
                 int16_t* lift, int count) {
  constexpr int half = 1 << (bits - 1);
  for (int i = 0; i < count; ++i) {
    const int16_t b = static_cast<int16_t>(blue[i] - 128), r = static_cast<int16_t>(red[i] - 128);
    lift[2 * i] = lift[2 * i + 1] =
        static_cast<int16_t>(((f.lumaBlue * b + f.lumaRed * r + half) >> bits) + f.black);
    toBlue[i] = Clip(((f.blueBlue * b + f.blueRed * r + half) >> bits) + 128);
    toRed[i] = Clip(((f.redBlue * b + f.redRed * r + half) >> bits) + 128);
  }
}

void RemixLuma(const uint8_t* from, uint8_t* to, const int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) to[i] = Clip(from[i] + lift[i]);
}

void RemixFullLuma(int16_t factor, const uint8_t* from, uint8_t* to, const int16_t* lift, int count) {
  constexpr int half = 1 << (bits - 1);
  for (int i = 0; i < count; ++i)
    to[i] = Clip(((static_cast<int16_t>(from[i]) * factor + half) >> bits) + lift[i]);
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

void Remix(const Mixture& mixture, const Planes& from, const Planes& to, int width, int height) {
  const Factors factors = MakeFactors(mixture);
  std::vector<int16_t> lift(static_cast<size_t>(width) + 2);
  for (int row = 0; row < height / 2; ++row) {
    RemixChroma(factors, from.data[1] + row * from.stride[1], from.data[2] + row * from.stride[2],
                to.data[1] + row * to.stride[1], to.data[2] + row * to.stride[2], lift.data(), width / 2);
    for (int line = 2 * row; line < 2 * row + 2; ++line) {
      const uint8_t* source = from.data[0] + line * from.stride[0];
      uint8_t* target = to.data[0] + line * to.stride[0];
      if (mixture.fullRange)
        RemixFullLuma(factors.luma, source, target, lift.data(), width);
      else
        RemixLuma(source, target, lift.data(), width);
    }
  }
}

}  // namespace AVBased
