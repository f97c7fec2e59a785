#include "frame/Shrinker.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>

#include "frame/AlsoForAvx.h"

// Processors mix whole rows fast, and neighbours within a row slowly. So a band of rows is mixed, turned on
// its side, mixed again and turned back.

namespace AVBased {

namespace {

constexpr int bits = 7;       // of a weight's fraction: with more, a sum would not fit 16 bits
constexpr int mostTimes = 6;  // smaller; beyond it weights of so few bits get coarse
constexpr int tile = 16;      // pixels square that are turned at once
constexpr int lanes = 64;     // pixels that are mixed at once, and the rows of a band

double Bicubic(double x) {
  constexpr double sharpness = 0.6;
  if (x < 1) return ((2 - sharpness) * x + sharpness - 3) * x * x + 1;
  return x < 2 ? -sharpness * (x - 1) * (x - 2) * (x - 2) : 0;
}

// One row of at least `lanes` pixels from `taps` rows.
ALSO_FOR_AVX void Mix(const uint8_t* from, std::ptrdiff_t stride, const int16_t* weights, int taps,
                      uint8_t* __restrict to, int count) {
  for (int next = 0; next < count; next += lanes) {
    const int at = std::min(next, count - lanes);
    // The picture is in no cache, and processors don't foresee a walk along several rows at once.
    for (const int ahead : {2, 3}) __builtin_prefetch(from + (taps + ahead) * stride + at);
    int16_t sums[lanes];  // around grey
    std::fill_n(sums, lanes, (1 << (bits - 1)) - (128 << bits));
    for (int tap = 0; tap < taps; ++tap)
      for (int i = 0; i < lanes; ++i)
        sums[i] = static_cast<int16_t>(sums[i] + weights[tap] * from[tap * stride + at + i]);
    for (int i = 0; i < lanes; ++i)
      to[at + i] =
          static_cast<uint8_t>(std::clamp<int16_t>(static_cast<int16_t>((sums[i] >> bits) + 128), 0, 255));
  }
}

// Rows become columns; there are at least a tile of both.
ALSO_FOR_AVX void Turn(const uint8_t* from, std::ptrdiff_t fromStride, int width, int height, uint8_t* to,
                       std::ptrdiff_t toStride) {
  using Row = uint8_t __attribute__((vector_size(tile)));
  for (int top = 0; top < height; top += tile)
    for (int left = 0; left < width; left += tile) {
      const int x = std::min(left, width - tile), y = std::min(top, height - tile);
      Row rows[tile], dealt[tile];
      for (int i = 0; i < tile; ++i) std::memcpy(&rows[i], from + (y + i) * fromStride + x, tile);
        // Four perfect shuffles of the upper half with the lower.
#pragma GCC unroll 4
      for (int round = 0; round < 4; ++round) {
        for (int i = 0; i < tile / 2; ++i) {
          const Row a = rows[i], b = rows[i + tile / 2];
          dealt[2 * i] =
              __builtin_shufflevector(a, b, 0, 16, 1, 17, 2, 18, 3, 19, 4, 20, 5, 21, 6, 22, 7, 23);
          dealt[2 * i + 1] =
              __builtin_shufflevector(a, b, 8, 24, 9, 25, 10, 26, 11, 27, 12, 28, 13, 29, 14, 30, 15, 31);
        }
        for (int i = 0; i < tile; ++i) rows[i] = dealt[i];
      }
      for (int i = 0; i < tile; ++i) std::memcpy(to + (x + i) * toStride + y, &rows[i], tile);
    }
}

}  // namespace

CShrinker::Filter::Filter(int fromCount, int toCount) : from(fromCount), to(toCount) {
  const double times = static_cast<double>(from) / to;
  taps = static_cast<int>(std::ceil(4 * times));
  for (int i = 0; i < to; ++i) {
    const double centre = (i + 0.5) * times - 0.5;
    const int reach = static_cast<int>(std::floor(centre - 2 * times)) + 1;
    firsts.push_back(std::clamp(reach, 0, from - taps));
    std::vector<double> exact(static_cast<size_t>(taps));
    double whole = 0;
    for (int at = reach; at < reach + taps; ++at) {
      const double weight = Bicubic(std::abs(at - centre) / times);
      exact[static_cast<size_t>(std::clamp(at, 0, from - 1) - firsts.back())] += weight;
      whole += weight;
    }
    // Rounded as they add up, so that an even area stays as it is.
    double sum = 0;
    for (long given = 0; const double weight : exact) {
      const long due = std::lround((sum += weight) / whole * (1 << bits));
      weights.push_back(static_cast<int16_t>(due - given));
      given = due;
    }
  }
}

bool CShrinker::Shrink(const uint8_t* const* from, const int* fromStrides, Size fromSize, uint8_t* const* to,
                       const int* toStrides, Size toSize) {
  const auto suits = [](int before, int after) {
    return (before | after) % 2 == 0 && after / 2 >= lanes && before >= after && before <= mostTimes * after;
  };
  if (fromSize == toSize || !suits(fromSize.width, toSize.width) || !suits(fromSize.height, toSize.height))
    return false;
  if (fromSize != from_ || toSize != to_) {
    for (const int half : {0, 1}) {
      across_[half] = Filter(fromSize.width >> half, toSize.width >> half);
      down_[half] = Filter(fromSize.height >> half, toSize.height >> half);
    }
    band_.resize(static_cast<size_t>(fromSize.width * lanes));
    turned_.resize(band_.size());
    from_ = fromSize;
    to_ = toSize;
  }
  for (int i = 0; i < 3; ++i)
    ShrinkPlane(from[i], fromStrides[i], to[i], toStrides[i], across_[i > 0], down_[i > 0]);
  return true;
}

void CShrinker::ShrinkPlane(const uint8_t* from, int fromStride, uint8_t* to, int toStride,
                            const Filter& across, const Filter& down) {
  const auto mix = [](const Filter& filter, int row, const uint8_t* rows, std::ptrdiff_t stride,
                      uint8_t* mixed, int count) {
    Mix(rows + filter.firsts[static_cast<size_t>(row)] * stride, stride,
        filter.weights.data() + row * filter.taps, filter.taps, mixed, count);
  };
  for (int next = 0; next < down.to; next += lanes) {
    const int top = std::min(next, down.to - lanes);
    for (int y = 0; y < lanes; ++y)
      mix(down, top + y, from, fromStride, band_.data() + y * across.from, across.from);
    Turn(band_.data(), across.from, across.from, lanes, turned_.data(), lanes);
    for (int x = 0; x < across.to; ++x)
      mix(across, x, turned_.data(), lanes, band_.data() + x * lanes, lanes);
    Turn(band_.data(), lanes, lanes, across.to, to + std::ptrdiff_t{top} * toStride, toStride);
  }
}

}  // namespace AVBased
