#pragma once

#include <cstdint>
#include <vector>

#include "KavroBased/service/Exception.h"

namespace AVBased {

// Makes 8-bit 4:2:0 pictures smaller, as FFmpeg's bicubic scaler does, in a fraction of its time. One thread
// at a time.
class KAVRO_API CShrinker {
 public:
  struct Size {
    int width = 0, height = 0;
    bool operator==(const Size&) const = default;
  };

  // False for sizes that are odd, that don't shrink, or that shrink very much: nothing was done then.
  // Each picture has three planes.
  bool Shrink(const uint8_t* const* from, const int* fromStrides, Size fromSize, uint8_t* const* to,
              const int* toStrides, Size toSize);

 private:
  // Which old rows make each new one; or columns.
  struct Filter {
    Filter() = default;
    Filter(int from, int to);

    int from = 0, to = 0, taps = 0;
    std::vector<int> firsts;
    std::vector<int16_t> weights;  // `taps` for each
  };

  void ShrinkPlane(const uint8_t* from, int fromStride, uint8_t* to, int toStride, const Filter& across,
                   const Filter& down);

  Size from_, to_;
  Filter across_[2], down_[2];  // of brightness and of colours
  std::vector<uint8_t> band_, turned_;
};

}  // namespace AVBased
