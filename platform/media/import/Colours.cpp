#include "media/import/Colours.h"

#include <algorithm>
#include <array>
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

// Red, green and blue, or what they exceed brightness by.
using Colour = std::array<double, 3>;

// From the primaries of BT.2020 to those of ours.
Colour Narrow(const Colour& c) {
  return {1.6605 * c[0] - 0.5876 * c[1] - 0.0728 * c[2], -0.1246 * c[0] + 1.1329 * c[1] - 0.0083 * c[2],
          -0.0182 * c[0] - 0.1006 * c[1] + 1.1187 * c[2]};
}

Factors MakeFactors(const Mixture& from) {
  const double green = 1 - from.red - from.blue, ourGreen = 1 - ourMixture.red - ourMixture.blue;
  const double blueUnit = 2 * (1 - from.blue), redUnit = 2 * (1 - from.red);
  Colour ofBlue{0, -blueUnit * from.blue / green, blueUnit}, ofRed{redUnit, -redUnit * from.red / green, 0};
  if (from.curve) {
    ofBlue = Narrow(ofBlue);
    ofRed = Narrow(ofRed);
  }
  const double chromaStep = from.fullRange ? 1 / 255.0 : 1 / 224.0,
               lumaStep = from.fullRange ? 1 / 255.0 : 1 / 219.0;
  const auto fixed = [](double factor) { return static_cast<int16_t>(std::lround(factor * (1 << bits))); };
  const auto luma = [&](const Colour& c) {
    return ourMixture.red * c[0] + ourGreen * c[1] + ourMixture.blue * c[2];
  };
  const auto blue = [&](const Colour& c) {
    return fixed(224 * chromaStep * (c[2] - luma(c)) / (2 * (1 - ourMixture.blue)));
  };
  const auto red = [&](const Colour& c) {
    return fixed(224 * chromaStep * (c[0] - luma(c)) / (2 * (1 - ourMixture.red)));
  };
  return {.luma = fixed(219 * lumaStep),
          .lumaBlue = fixed(219 * chromaStep * luma(ofBlue)),
          .lumaRed = fixed(219 * chromaStep * luma(ofRed)),
          .blueBlue = blue(ofBlue),
          .blueRed = blue(ofRed),
          .redBlue = red(ofBlue),
          .redRed = red(ofRed),
          .black = static_cast<int16_t>(from.fullRange ? 16 : 0)};
}

// Light on the screen, in candelas a square metre, for a grey of the value 0…1.
double LightOfHLG(double value) {
  const double scene =
      value <= 0.5 ? value * value / 3 : (std::exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12;
  return 1000 * std::pow(scene, 1.2);
}

double LightOfPQ(double value) {
  const double power = std::pow(value, 1 / 78.84375);
  return 10000 *
         std::pow(std::max(power - 0.8359375, 0.0) / (18.8515625 - 18.6875 * power), 1 / 0.1593017578125);
}

// Paper white becomes nearly white; what shines brighter shares the rest.
double ToOurs(double light) {
  constexpr double paperWhite = 203, knee = 0.7;
  const double level = light / paperWhite;
  const double shown = level < knee ? level : knee + (1 - knee) * (1 - std::exp((knee - level) / (1 - knee)));
  return std::pow(shown, 1 / 2.4);
}

// spread: by how much more than its colours the brightness of a picture is stretched on the screen.
Curve MakeCurve(double (*lightOf)(double), double spread) {
  Curve curve{};
  const auto ours = [&](int code) {
    return 219 * ToOurs(lightOf(std::clamp((code - 16) / 219.0, 0.0, 1.0)));
  };
  for (int code = 0; code < 256; ++code) {
    curve.luma[code] = static_cast<uint8_t>(std::lround(16 + ours(code)));
    curve.gain[code] =
        static_cast<int16_t>(std::lround((ours(code + 4) - ours(code - 4)) / 8 / spread * 256));
  }
  return curve;
}

const Curve* CurveOf(const AVFrame* picture) {
  static const Curve hlg = MakeCurve(LightOfHLG, 1.2), pq = MakeCurve(LightOfPQ, 1);
  if (picture->color_trc == AVCOL_TRC_ARIB_STD_B67) return &hlg;
  return picture->color_trc == AVCOL_TRC_SMPTE2084 ? &pq : nullptr;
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

// Two rows of brightness and the row of colours between them.
void Bend(const Curve& curve, uint8_t* upper, uint8_t* lower, uint8_t* blue, uint8_t* red, int count) {
  for (int i = 0; i < count; ++i) {
    uint8_t *above = upper + 2 * i, *below = lower + 2 * i;
    const int gain = curve.gain[(above[0] + above[1] + below[0] + below[1] + 2) / 4];
    blue[i] = static_cast<uint8_t>(std::clamp(128 + (blue[i] - 128) * gain / 256, 0, 255));
    red[i] = static_cast<uint8_t>(std::clamp(128 + (red[i] - 128) * gain / 256, 0, 255));
    for (uint8_t* luma : {above, above + 1, below, below + 1}) *luma = curve.luma[*luma];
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

AVPixelFormat PixelsOf(const AVFrame* picture) {
  switch (picture->format) {
    case AV_PIX_FMT_YUVJ411P:
      return AV_PIX_FMT_YUV411P;
    case AV_PIX_FMT_YUVJ420P:
      return AV_PIX_FMT_YUV420P;
    case AV_PIX_FMT_YUVJ422P:
      return AV_PIX_FMT_YUV422P;
    case AV_PIX_FMT_YUVJ440P:
      return AV_PIX_FMT_YUV440P;
    case AV_PIX_FMT_YUVJ444P:
      return AV_PIX_FMT_YUV444P;
    default:
      return static_cast<AVPixelFormat>(picture->format);
  }
}

Mixture MixtureOf(const AVFrame* picture) {
  const AVPixFmtDescriptor* pixels = av_pix_fmt_desc_get(static_cast<AVPixelFormat>(picture->format));
  // What is no mixture yet becomes ours at once.
  if (!pixels || pixels->flags & (AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_ALPHA)) return ourMixture;
  const bool full = PixelsOf(picture) != picture->format || picture->color_range == AVCOL_RANGE_JPEG;
  switch (picture->colorspace) {
    case AVCOL_SPC_BT709:
      return {0.2126, 0.0722, full};
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
      return {0.2627, 0.0593, full, full ? nullptr : CurveOf(picture)};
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
    uint8_t *upper = take(0, 2 * row, width), *lower = take(0, 2 * row + 1, width);
    uint8_t *blue = take(1, row, width / 2), *red = take(2, row, width / 2);
    if (mixture.curve) Bend(*mixture.curve, upper, lower, blue, red, width / 2);
    RemixChroma(factors, blue, red, half.data(), width / 2);
    Double(half.data(), lift.data(), width / 2);
    for (uint8_t* luma : {upper, lower}) {
      if (mixture.fullRange)
        RemixFullLuma(factors.luma, luma, lift.data(), width);
      else
        RemixLuma(luma, lift.data(), width);
    }
  }
}

}  // namespace AVBased
