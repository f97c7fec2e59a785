/*
 * Plain value types that start at zero; only rectangles compare, exactly, edge by edge.
 */
#pragma once

#include <cstdint>

struct rect_t {
  float left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const rect_t&) const = default;
};

struct point_t {
  float x = 0, y = 0;
};

struct color_t {
  uint8_t r = 0, g = 0, b = 0, a = 0;
};
