/*
 * Turns a film's brightness and colour differences into BT.601 of limited range. MixtureOf reads
 * from a decoded picture how its values were mixed, and Remix converts rows of 4:2:0 accordingly.
 * Ordinary mixtures go through integer factors: the colours are converted first and yield a lift,
 * which is then added to the brightness around them. High ranges aren't linear, so Bender converts
 * each colour with its mean brightness in floating point and handles the four pixels relative to
 * that mean.
 */
#include "media/import/Colours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>
#include <vector>

#include "frame/AlsoForAvx.h"
#include "frame/HighRange.h"

namespace AVBased {

namespace {

constexpr int bits = 14;  // of a factor's fraction

// Brightness changes by what the two colour differences of its place say; those depend on each other only.
struct Factors {
  int16_t luma, lumaBlue, lumaRed, blueBlue, blueRed, redBlue, redRed;
  // Added to the brightness along with the lift: 16 for full range, whose black is 0, else
  // nothing.
  int16_t black;
};

// Red, green and blue, or what they exceed brightness by.
using Colour = std::array<double, 3>;

// Follows one unit of each colour difference to red, green and blue by their weights, and from
// there back to brightness and differences by ours. From BT.709, blue raises our brightness by
// about 0.099 of its value, as our weight for blue is larger.
Factors MakeFactors(const Mixture& from) {
  const double green = 1 - from.red - from.blue, ourGreen = 1 - ourMixture.red - ourMixture.blue;
  const double blueUnit = 2 * (1 - from.blue), redUnit = 2 * (1 - from.red);
  // Green falls just enough to keep the brightness by their weights unchanged; by ours it does
  // change, which is where lumaBlue and lumaRed come from.
  const Colour ofBlue{0, -blueUnit * from.blue / green, blueUnit},
      ofRed{redUnit, -redUnit * from.red / green, 0};
  const double chromaStep = from.fullRange ? 1 / 255.0 : 1 / 224.0,
               lumaStep = from.fullRange ? 1 / 255.0 : 1 / 219.0;
  // 1.0 becomes 16384, so a factor has to stay below 2 to fit 16 bits.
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

// Null stands for an ordinary range, and later decides between factors and Bender.
const CHighRange* RangeOf(const AVFrame* picture) {
  if (picture->color_trc == AVCOL_TRC_ARIB_STD_B67) return &CHighRange::HLG();
  return picture->color_trc == AVCOL_TRC_SMPTE2084 ? &CHighRange::PQ() : nullptr;
}

// All in 16 bits, of which processors work on many at once.
inline uint8_t Clip(int16_t value) { return static_cast<uint8_t>(std::clamp<int16_t>(value, 0, 255)); }

// factor * value, with 5 bits of fraction left; value is at most 8 bits and a sign.
inline int16_t Part(int16_t factor, int16_t value) {
  // A factor of 1.0 and a value of 100 give 16384 * 12800 >> 16 = 3200, which is 100 * 32. Values
  // up to 255 survive the multiplication by 128 in 16 bits.
  return static_cast<int16_t>(int32_t{factor} * static_cast<int16_t>(value * 128) >> 16);
}

// Rounds by adding half of 32, then drops the fraction: 3200 and 0 give 100 again.
inline int16_t Sum(int16_t a, int16_t b) {
  return static_cast<int16_t>(static_cast<int16_t>(a + b + 16) >> 5);
}

// The rows are changed in place; lift is what the brightness around each colour changes by.
void RemixChroma(const Factors f, uint8_t* blue, uint8_t* red, int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) {
    // Both are read before either is written, since each new colour depends on both old ones.
    const auto b = static_cast<int16_t>(blue[i] - 128), r = static_cast<int16_t>(red[i] - 128);
    lift[i] = static_cast<int16_t>(Sum(Part(f.lumaBlue, b), Part(f.lumaRed, r)) + f.black);
    blue[i] = Clip(static_cast<int16_t>(Sum(Part(f.blueBlue, b), Part(f.blueRed, r)) + 128));
    red[i] = Clip(static_cast<int16_t>(Sum(Part(f.redBlue, b), Part(f.redRed, r)) + 128));
  }
}

// Makes ours of a high range: each colour with the mean brightness around it, from which the four then differ
// as greys would.
class Bender {
 public:
  explicit Bender(const Mixture& from)
      : from_(from),
        black_(from.fullRange ? 0 : 16),
        lumaStep_(1 / (from.fullRange ? 255.f : 219.f)),
        chromaStep_(1 / (from.fullRange ? 255.f : 224.f)) {
    for (size_t code = 0; code < grey_.size(); ++code) {
      const float value = (float(code) - black_) * lumaStep_;
      // What a grey of this code becomes in our brightness, still without the 16 for black.
      grey_[code] = 219 * from.range->ToOurs({value, value, value})[1];
    }
  }

  // Two rows of brightness and the row of colours between them.
  void Bend(uint8_t* upper, uint8_t* lower, uint8_t* blue, uint8_t* red, int count) const {
    // One step covers 64 colours and 128 brightness values a row; the last step takes what is
    // left.
    for (int at = 0; at < count; at += lanes)
      BendSome(upper + 2 * at, lower + 2 * at, blue + at, red + at, std::min(lanes, count - at));
  }

 private:
  static constexpr int lanes = 64;

  // Step by step for all of them, so that processors work on several at once.
  ALSO_FOR_AVX void BendSome(uint8_t* upper, uint8_t* lower, uint8_t* blue, uint8_t* red, int count) const {
    const auto store = [](float value) {
      return static_cast<uint8_t>(static_cast<int>(std::clamp(value + 0.5f, 0.f, 255.f)));
    };
    const float theirRed = float(from_.red), theirBlue = float(from_.blue),
                theirGreen = 1 - theirRed - theirBlue;
    constexpr float ourRed = float(ourMixture.red), ourBlue = float(ourMixture.blue);
    // The middle loop runs over all lanes even when fewer are filled, so the unused ones need
    // defined values.
    int means[lanes] = {};
    float reds[lanes] = {}, blues[lanes] = {}, lifts[lanes];
    for (int i = 0; i < count; ++i) {
      // The mean of the four pixels that share this colour; adding 2 rounds it.
      means[i] = (upper[2 * i] + upper[2 * i + 1] + lower[2 * i] + lower[2 * i + 1] + 2) / 4;
      reds[i] = float(red[i] - 128) * chromaStep_ * 2 * (1 - theirRed);
      blues[i] = float(blue[i] - 128) * chromaStep_ * 2 * (1 - theirBlue);
    }
    for (int i = 0; i < lanes; ++i) {
      const float y = (float(means[i]) - black_) * lumaStep_, r = reds[i], b = blues[i];
      // Green is what remains when red and blue are taken out of the brightness by their weights.
      const CHighRange::Colour c =
          from_.range->ToOurs({y + r, y - (theirRed * r + theirBlue * b) / theirGreen, y + b});
      const float ours = ourRed * c[0] + (1 - ourRed - ourBlue) * c[1] + ourBlue * c[2];
      // The difference divided by 2 * (1 - ourBlue) lies within ±0.5; times 224 that makes ±112
      // around 128.
      blues[i] = 128 + (c[2] - ours) * (112 / (1 - ourBlue));
      reds[i] = 128 + (c[0] - ours) * (112 / (1 - ourRed));
      // How far the converted colour's brightness is from that of a grey with the same mean. A
      // pixel equal to the mean thus gets exactly 16 + 219 * ours, and the others keep their
      // distance as greys.
      lifts[i] = 16 + 219 * ours - grey_.data()[means[i]];
    }
    for (int i = 0; i < count; ++i) {
      blue[i] = store(blues[i]);
      red[i] = store(reds[i]);
    }
    for (uint8_t* row : {upper, lower})
      for (int i = 0; i < 2 * count; ++i) row[i] = store(grey_[row[i]] + lifts[i / 2]);
  }

  const Mixture from_;
  const float black_, lumaStep_, chromaStep_;
  std::array<float, 256> grey_;
};

void Double(const int16_t* from, int16_t* to, int count) {
  // Two neighbouring pixels of a row share one colour and so one lift.
  for (int i = 0; i < count; ++i) to[2 * i] = to[2 * i + 1] = from[i];
}

void RemixLuma(uint8_t* row, const int16_t* lift, int count) {
  for (int i = 0; i < count; ++i) row[i] = Clip(static_cast<int16_t>(row[i] + lift[i]));
}

void RemixFullLuma(const int16_t factor, uint8_t* row, const int16_t* lift, int count) {
  // With the full-range factor of 14071, 255 becomes 219, and the 16 within the lift makes it 235;
  // 0 becomes 16.
  for (int i = 0; i < count; ++i) row[i] = Clip(static_cast<int16_t>(Sum(Part(factor, row[i]), 0) + lift[i]));
}

}  // namespace

AVPixelFormat PixelsOf(const AVFrame* picture) {
  // The J formats lie in memory just like their plain partners and differ only in meaning full
  // range.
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
  // Full range can be told by a J format, which PixelsOf would rename, or by the picture's own
  // field.
  const bool full = PixelsOf(picture) != picture->format || picture->color_range == AVCOL_RANGE_JPEG;
  const CHighRange* range = RangeOf(picture);
  // Some encoders write the number of GBR, which these pixels aren't, when they are told nothing.
  const AVColorSpace told =
      picture->colorspace == AVCOL_SPC_RGB ? AVCOL_SPC_UNSPECIFIED : picture->colorspace;
  const bool untold = told == AVCOL_SPC_UNSPECIFIED || told == AVCOL_SPC_RESERVED;
  // A high range belongs to BT.2020, so that some films leave that out.
  switch (range && untold ? AVCOL_SPC_BT2020_NCL : told) {
    case AVCOL_SPC_BT709:
      return {0.2126, 0.0722, full};
    case AVCOL_SPC_BT2020_NCL:
    case AVCOL_SPC_BT2020_CL:
      // The only mixture that carries the range on; with another one told, the picture is
      // converted by factors alone.
      return {0.2627, 0.0593, full, range};
    case AVCOL_SPC_SMPTE240M:
      return {0.212, 0.087, full};
    case AVCOL_SPC_UNSPECIFIED:
      // 1280x536 counts as high definition by its width, while 720x576 falls through to our own
      // weights.
      if (picture->width >= 1280 || picture->height > 576) return {0.2126, 0.0722, full};
      [[fallthrough]];
    default:
      return {ourMixture.red, ourMixture.blue, full};
  }
}

void Remix(const Mixture& mixture, const Planes& from, const Planes& to, int width, int first, int last) {
  const Factors factors = MakeFactors(mixture);
  const std::optional<Bender> bender = mixture.range ? std::optional(Bender(mixture)) : std::nullopt;
  const auto size = static_cast<size_t>(width);
  std::vector<int16_t> half(size / 2), lift(size);
  const auto take = [&](int plane, int row, int count) {
    uint8_t* target = to.data[plane] + ptrdiff_t{row} * to.stride[plane];
    const uint8_t* source = from.data[plane] + ptrdiff_t{row} * from.stride[plane];
    // In place there is nothing to copy, and memcpy must not get overlapping memory.
    if (target != source) std::memcpy(target, source, static_cast<size_t>(count));
    return target;
  };
  // Rows are those of the colour planes: row 3 belongs to brightness rows 6 and 7.
  for (int row = first; row < last; ++row) {
    uint8_t *upper = take(0, 2 * row, width), *lower = take(0, 2 * row + 1, width);
    uint8_t *blue = take(1, row, width / 2), *red = take(2, row, width / 2);
    if (bender) {
      bender->Bend(upper, lower, blue, red, width / 2);
      continue;
    }
    // Has to run before the brightness is changed, as it produces the lift for both rows.
    RemixChroma(factors, blue, red, half.data(), width / 2);
    Double(half.data(), lift.data(), width / 2);
    for (uint8_t* luma : {upper, lower}) {
      // In limited range the brightness factor is 1, so adding the lift is enough.
      if (mixture.fullRange)
        RemixFullLuma(factors.luma, luma, lift.data(), width);
      else
        RemixLuma(luma, lift.data(), width);
    }
  }
}

}  // namespace AVBased
