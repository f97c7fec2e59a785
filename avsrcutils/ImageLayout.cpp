/*
 * Turns a pixel format and a size into the rows and bytes of each plane. One table describes the
 * formats, grouped by memory layout; FindLayout picks the entry, and GetImageParameters scales its
 * fractions to the size.
 */
#include <algorithm>
#include <array>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CRawVideoFrame.h"

namespace AVBased {

namespace {

// A row of a plane has width × numerator / denominator bytes; verticalFactor frame rows share one of its
// rows.
struct Plane {
  // All zero stands for a plane without memory.
  unsigned numerator = 0, denominator = 0, verticalFactor = 0;
};

struct Layout {
  bool packed;
  unsigned components;
  std::array<Plane, 4> planes;
  unsigned planeCount;
  std::array<unsigned, 8> formats;  // 0 ends the list, except as its first entry
};

constexpr Plane full{1, 1, 1};

// For 1921 × 1081 pixels the first entry gives a plane of 1081 rows of 1921 bytes and two of 540
// rows of 960. A packed entry counts all components in its one plane: {4, 2, 1} makes 2 bytes a
// pixel.
constexpr Layout layouts[] = {
    {false, 3, {full, {1, 2, 2}, {1, 2, 2}}, 3, {pfYUV420P, 12, 72}},
    {false, 3, {full, {1, 2, 1}, {1, 2, 1}}, 3, {pfYUV422P, 13, 74}},
    {false, 3, {full, full, full}, 3, {pfYUV444P, 14}},
    {false, 3, {full, {1, 4, 4}, {1, 4, 4}}, 3, {pfYUV410P}},
    {false, 3, {full, {1, 4, 1}, {1, 4, 1}}, 3, {pfYUV411P}},
    {false, 3, {full, {1, 1, 2}, {1, 1, 2}}, 3, {33}},  // 4:4:0
    {false, 4, {full, {1, 2, 2}, {1, 2, 2}, full}, 4, {pfYUVA420P}},
    {false, 4, {full, full, full, full}, 4, {pfYUVA444P}},
    {false, 2, {full, {}}, 2, {11}},       // palette: the second buffer stays empty
    {true, 3, {{{4, 2, 1}}}, 1, {1, 17}},  // 4:2:2
    {true, 3, {{{6, 4, 1}}}, 1, {18}},     // 4:1:1
    {true, 3, {{{3, 1, 1}}}, 1, {pfRGB24, pfBGR24}},
    {true, 4, {{{4, 1, 1}}}, 1, {27, 28, 29, pfBGRA}},
    {true, 3, {{{6, 1, 1}}}, 1, {41, 42}},                          // 16 bits a component
    {true, 3, {{{2, 1, 1}}}, 1, {43, 44, 45, 46, 47, 48, 49, 50}},  // 16 bits a pixel
    {true, 1, {full}, 1, {8}},                                      // grey
    {true, 1, {{{1, 8, 1}}}, 1, {9, 10}},                           // black and white
};

const Layout& FindLayout(unsigned format) {
  for (const Layout& layout : layouts) {
    // Unused places in a list are 0. Without this stop, a format of 0 would match the filling of
    // the first entry. A full list has no 0 and ends with its size.
    for (size_t i = 0; i < layout.formats.size() && (i == 0 || layout.formats[i] != 0); ++i)
      if (layout.formats[i] == format) return layout;
  }
  Throw(e_BadParameter, "Bad pixel format");
}

}  // namespace

void GetImageParameters(unsigned format, unsigned width, unsigned height, bool& packed, unsigned& count,
                        std::vector<unsigned>& rows, std::vector<unsigned>& rowBytes,
                        std::vector<unsigned>& fractions, std::vector<unsigned>& verticalFactors) {
  // Comes first, so that an unknown format throws before anything is written to the caller's
  // variables.
  const Layout& layout = FindLayout(format);
  packed = layout.packed;
  count = layout.components;
  // One plane gives two entries and three give four; four planes leave no room for the closing
  // one.
  const unsigned entries = std::min(layout.planeCount + 1, 4u);
  for (unsigned i = 0; i < entries; ++i) {
    const Plane plane = i < layout.planeCount ? layout.planes[i] : Plane{};
    // Such an entry gets zeros at once, as both divisions below would be by zero.
    const bool empty = plane.denominator == 0;
    rows.push_back(empty ? 0 : height / plane.verticalFactor);
    // The product is made in 64 bits, since a wide row times 6 could exceed 32. The division drops
    // the rest: 12 pixels at 1 bit each give 1 byte.
    rowBytes.push_back(empty ? 0
                             : static_cast<unsigned>(uint64_t{width} * plane.numerator / plane.denominator));
    // Half a byte a pixel, {1, 2}, becomes 0x20001.
    fractions.push_back(plane.denominator << 16 | plane.numerator);
    verticalFactors.push_back(plane.verticalFactor);
  }
}

}  // namespace AVBased
