#pragma once

#include <array>
#include <functional>

#include "media/pixels/Plane.h"

namespace AVBased {

// A colour effect in one definition for both formats: what becomes of each value of Y', Cb and Cr (BT.601,
// black 16, white 235, no colour 128). New tables change nothing.
struct ColourTables {
  using Table = std::array<uint8_t, 256>;

  ColourTables();

  Table luma, blue, red;
};

inline constexpr int black = 16, white = 235, noColour = 128;

// Also changes the luma of single rows, before the tables apply. y counts from the picture's top.
using LumaRow = std::function<void(uint8_t* luma, int width, int y)>;

void Recolour(const Picture& picture, const ColourTables& tables, const LumaRow& lumaRow = {});

}  // namespace AVBased
