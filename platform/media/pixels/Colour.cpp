/*
 * Changes a picture's colours through three tables, one each for luma, blue and red, after an
 * optional change to the luma of each row. Packed pixels are split into three rows of bytes,
 * changed there and joined again, while planar frames are changed in place. Both ways run in
 * slices that may lie on several threads, so lumaRow must bear calls at the same time and rows out
 * of order.
 */
#include "media/pixels/Colour.h"

#include <algorithm>
#include <numeric>

#include "frame/Slices.h"

namespace AVBased {

namespace {

const ColourTables unchanged;

void Split(const uint32_t* __restrict pixels, int count, uint8_t* __restrict luma, uint8_t* __restrict blue,
           uint8_t* __restrict red) {
  for (int i = 0; i < count; ++i) {
    const int b = pixels[i] & 255, g = pixels[i] >> 8 & 255, r = pixels[i] >> 16 & 255;
    // The factors are 256ths and 128 rounds. The offset goes in before the shift, which keeps the
    // sum above zero. White gives (56100 + 128 + 4096) >> 8 = 235, black 16.
    luma[i] = static_cast<uint8_t>((66 * r + 129 * g + 25 * b + 128 + 16 * 256) >> 8);
    blue[i] = static_cast<uint8_t>((112 * b - 74 * g - 38 * r + 128 + 128 * 256) >> 8);
    red[i] = static_cast<uint8_t>((112 * r - 94 * g - 18 * b + 128 + 128 * 256) >> 8);
  }
}

void Join(uint32_t* __restrict pixels, int count, const uint8_t* __restrict luma,
          const uint8_t* __restrict blue, const uint8_t* __restrict red) {
  for (int i = 0; i < count; ++i) {
    const int y = 298 * (luma[i] - black) + 128, cb = blue[i] - noColour, cr = red[i] - noColour;
    // Tables can give values that no colour has: luma 255 without colour makes (298 * 239 + 128)
    // >> 8 = 278, which would spill into the next channel.
    const int r = std::clamp((y + 409 * cr) >> 8, 0, 255);
    const int g = std::clamp((y - 100 * cb - 208 * cr) >> 8, 0, 255);
    const int b = std::clamp((y + 516 * cb) >> 8, 0, 255);
    pixels[i] = (pixels[i] & 0xFF000000) | static_cast<uint32_t>(r << 16 | g << 8 | b);
  }
}

// Looking values up is slow, and many tables need none of it.
class Lookup {
 public:
  explicit Lookup(const ColourTables::Table& table)
      : table_(table),
        same_(table == unchanged.luma),
        flat_(std::ranges::count(table, table[0]) == std::ssize(table)) {}

  void Apply(uint8_t* __restrict values, int count) const {
    if (flat_)
      std::fill_n(values, count, table_[0]);
    else if (!same_)
      std::transform(values, values + count, values,
                     [table = table_.data()](uint8_t value) { return table[value]; });
  }

 private:
  const ColourTables::Table& table_;
  const bool same_, flat_;
};

}  // namespace

ColourTables::ColourTables() {
  std::iota(luma.begin(), luma.end(), uint8_t{0});
  blue = red = luma;
}

void Recolour(const Picture& picture, const ColourTables& tables, const LumaRow& lumaRow) {
  const Lookup lumas(tables.luma), blues(tables.blue), reds(tables.red);
  const auto changeLuma = [&](uint8_t* luma, int width, int y) {
    if (lumaRow) lumaRow(luma, width, y);
    lumas.Apply(luma, width);
  };
  const auto packed = [&](int first, int last) {
    const int width = picture.Width();
    std::vector<uint8_t> rows(3 * static_cast<size_t>(width));
    uint8_t *luma = rows.data(), *blue = luma + width, *red = blue + width;
    for (int y = first; y < last; ++y) {
      Split(picture.planes[0].Pixels(y), width, luma, blue, red);
      changeLuma(luma, width, y);
      blues.Apply(blue, width);
      reds.Apply(red, width);
      Join(picture.planes[0].Pixels(y), width, luma, blue, red);
    }
  };
  const auto planar = [&](int first, int last) {
    for (int y = first; y < last; ++y) changeLuma(picture.planes[0].Row(y), picture.Width(), y);
    // Halving both ends lets slices meet without gap or overlap: of 135 rows, 0 to 66 take colour
    // rows 0 to 32, and the slice from 67 on starts at 33. The last one runs to the plane's own
    // height, since an odd picture may have a row of colour more than half its rows.
    const int last2 = last == picture.Height() ? picture.planes[1].height : last / 2;
    for (int y = first / 2; y < last2; ++y) {
      blues.Apply(picture.planes[1].Row(y), picture.planes[1].width);
      reds.Apply(picture.planes[2].Row(y), picture.planes[2].width);
    }
  };
  if (picture.packed)
    InSlices(picture.Height(), 16, packed);
  else
    InSlices(picture.Height(), 64, planar);
}

}  // namespace AVBased
