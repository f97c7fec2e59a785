/*
 * Turns a frame's buffers into planes that can be read from the top row down, with the borders cut
 * off on request. Picture checks the format first, then gets each plane and trims it.
 */
#include "media/pixels/Plane.h"

#include <algorithm>
#include <cstring>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {

Plane GetPlane(IRawVideoFrame* frame, unsigned index, int bytesPerSample) {
  unsigned rowBytes = 0, stride = 0, rows = 0;
  uint8_t* data = NotNull(frame->GetBuffer(index, &rowBytes, &stride, &rows));
  Plane plane{data, stride, static_cast<int>(rowBytes) / bytesPerSample, static_cast<int>(rows)};
  if (!frame->IsTopDown() && rows > 0) {
    // A negative stride walks up the buffer: with 4 rows of 100 bytes, row 0 lies at byte 300 and
    // row 3 at 0.
    plane.top += ptrdiff_t{stride} * (rows - 1);
    plane.stride = -plane.stride;
  }
  return plane;
}

}  // namespace

Borders GetBorders(IRawVideoFrame* frame) {
  void* data = nullptr;
  int bytes = 0;
  frame->GetBorderData(&data, &bytes);
  Borders borders;
  if (data && bytes == sizeof borders) std::memcpy(&borders, data, sizeof borders);
  return borders;
}

Picture::Picture(IRawVideoFrame* frame, Pads pads) {
  const unsigned format = NotNull(frame)->GetPixelFormat();
  if (format != pfBGRA && format != pfYUV420P)
    Throw(e_BadParameter, "Effects need a picture of format 0 or 30, not " + std::to_string(format));
  packed = format == pfBGRA;
  planeCount = packed ? 1 : 3;
  const Borders borders = pads == withoutPads ? GetBorders(frame) : Borders{};
  for (int i = 0; i < planeCount; ++i) {
    Plane& plane = planes[i];
    plane = GetPlane(frame, i, packed ? 4 : 1);
    const int part = i == 0 ? 1 : 2;
    // Colour planes lose half as much: borders of 240 on both sides leave 1440 of 1920 luma
    // columns and 720 of 960 colour columns. Negative borders count as 0, and too wide ones leave
    // length 0.
    const auto cut = [part](int from, int to, int size, int& start, int& length) {
      start = std::clamp(from / part, 0, size);
      length = std::max(0, size - start - std::max(0, to / part));
    };
    int x = 0, y = 0;
    cut(borders.left, borders.right, plane.width, x, plane.width);
    cut(borders.top, borders.bottom, plane.height, y, plane.height);
    plane.top = plane.Row(y) + x * (packed ? 4 : 1);
  }
}

}  // namespace AVBased
