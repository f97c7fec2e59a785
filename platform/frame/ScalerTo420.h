#pragma once

extern "C" {
#include <libavutil/pixfmt.h>
}

#include <memory>

#include "frame/Shrinker.h"

struct SwsContext;

namespace AVBased {

// Makes 4:2:0 of a picture in any format, at any size, with care. Colours keep the mixture and the range that
// they have; those of red, green and blue get ours. One thread at a time.
class KAVRO_API CScalerTo420 {
 public:
  using Size = CShrinker::Size;

  // Throws for a format that nothing here reads.
  void Scale(const uint8_t* const* from, const int* fromStrides, Size fromSize, AVPixelFormat format,
             uint8_t* const* to, const int* toStrides, Size toSize);

 private:
  struct EndContext {
    void operator()(SwsContext* context) const;
  };

  CShrinker shrinker_;
  std::unique_ptr<SwsContext, EndContext> context_;  // for what that can't do
};

}  // namespace AVBased
