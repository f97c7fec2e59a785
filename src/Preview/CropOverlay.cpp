/*
 * Draws the crop overlay in layers: four translucent bands over what is left out, then eight
 * handles, then the dashed sides between them.
 */
#include "Preview/CropOverlay.h"

#include <cmath>
#include <initializer_list>

namespace {

constexpr unsigned short solid = 0xFFFF, dashed = 0x3333;
constexpr float reach = 3;  // of a handle, from its middle

void DrawHandle(AVBased::IVideoDriver& driver, point_t middle, const color_t& color) {
  const float left = std::trunc(middle.x - reach), right = std::trunc(middle.x + reach);
  const float top = std::trunc(middle.y - reach), bottom = std::trunc(middle.y + reach);
  const point_t corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  for (int i = 0; i < 4; ++i) driver.DrawLine(&corners[i], &corners[(i + 1) % 4], &color, solid, 1);
}

// Between two neighbouring handles, without touching them.
void DrawSide(AVBased::IVideoDriver& driver, point_t from, point_t to, const color_t& color) {
  // Moves an end by one reach along the side: from x = 20 to 50 the line runs from 23 to 47, and y
  // stays.
  const auto step = [](float a, float b) { return a < b ? reach : a > b ? -reach : 0; };
  const float x = step(from.x, to.x), y = step(from.y, to.y);
  const point_t first{from.x + x, from.y + y}, last{to.x - x, to.y - y};
  driver.DrawLine(&first, &last, &color, dashed, 1);
}

}  // namespace

void DrawCropOverlay(AVBased::IVideoDriver& driver, const rect_t& picture, const rect_t& crop,
                     const color_t& color) {
  const rect_t &p = picture, &c = crop;
  constexpr color_t shade{0, 0, 0, 100};
  // The bands go round the crop without overlapping, since a spot shaded twice would be darker.
  // For a picture 0, 0, 100, 100 and a crop 20, 10, 80, 60 the left band is 0, 0, 20, 60 and the
  // top one 20, 0, 101, 10.
  for (const rect_t& band : {rect_t{p.left, p.top, c.left, c.bottom},
                             {c.left, p.top, p.right + 1, c.top},
                             {c.right - 1, c.top, p.right + 1, p.bottom + 1},
                             {p.left, c.bottom, c.right - 1, p.bottom + 1}})
    driver.FillRect(&band, &shade);

  const float x = (c.left + c.right) / 2, y = (c.top + c.bottom) / 2;
  // Clockwise, because each point is joined to the next and the last to the first.
  const point_t points[] = {{c.left, c.top},     {x, c.top},    {c.right, c.top},   {c.right, y},
                            {c.right, c.bottom}, {x, c.bottom}, {c.left, c.bottom}, {c.left, y}};
  for (const point_t& point : points) DrawHandle(driver, point, color);
  for (int i = 0; i < 8; ++i) DrawSide(driver, points[i], points[(i + 1) % 8], color);
}
