#pragma once

#include "media/import/PictureMaker.h"

namespace AVBased {

class CHighRange;

// How colour differences were mixed from red, green and blue, and how far the values go.
struct Mixture {
  double red, blue;  // their part in brightness
  bool fullRange;
  // Of a high dynamic range, whose red, green and blue are purer than ours as well; else null.
  const CHighRange* range = nullptr;
  bool operator==(const Mixture&) const = default;
};

inline constexpr Mixture ourMixture{0.299, 0.114, false};  // BT.601, limited range

Mixture MixtureOf(const AVFrame* picture);       // a guess by size where the film doesn't tell
AVPixelFormat PixelsOf(const AVFrame* picture);  // without the range, which its mixture tells

// From any mixture to ours, in 4:2:0, for some rows of colour differences and the two of brightness that each
// belongs to. from and to may be the same planes.
void Remix(const Mixture& mixture, const Planes& from, const Planes& to, int width, int first, int last);

}  // namespace AVBased
