/*
 * Finds out whether black would show through a picture, and if so blends black into it in place.
 * Opaque pictures and formats without a known alpha are left as they are. In planar pictures the
 * alpha plane is set to 255 last, since the three colour planes read it first.
 */
#include <algorithm>

#include "platform/FrameHelpers.h"

namespace AVBased {

namespace {

struct Samples {
  unsigned rowBytes = 0, stride = 0, rows = 0;
  uint8_t* data;

  Samples(IRawVideoFrame* frame, unsigned plane) : data(frame->GetBuffer(plane, &rowBytes, &stride, &rows)) {}
  uint8_t* Row(unsigned y) const { return data + size_t{stride} * y; }
};

// Adding 127 before the division rounds to the nearest: 235 at alpha 128 on 16 gives (30080 + 2032
// + 127) / 255 = 126.
uint8_t Over(int black, int value, int alpha) {
  return static_cast<uint8_t>((value * alpha + black * (255 - alpha) + 127) / 255);
}

void PutPixelsOnBlack(const Samples& pixels) {
  for (unsigned y = 0; y < pixels.rows; ++y) {
    uint8_t* row = pixels.Row(y);
    for (unsigned x = 0; x < pixels.rowBytes; x += 4) {
      for (unsigned colour = 0; colour < 3; ++colour) row[x + colour] = Over(0, row[x + colour], row[x + 3]);
      row[x + 3] = 255;
    }
  }
}

}  // namespace

bool IsTransparent(IRawVideoFrame* frame) {
  const unsigned format = frame->GetPixelFormat();
  const bool packed = format == pfBGRA;
  if (!packed && format != pfYUVA420P && format != pfYUVA444P) return false;
  const Samples alpha(frame, packed ? 0 : 3);
  for (unsigned y = 0; y < alpha.rows; ++y) {
    const uint8_t* row = alpha.Row(y);
    // The top byte stays 255 only while each alpha in the row is 255, so one comparison per row is
    // enough.
    uint32_t all = 0xFFFFFFFF;
    if (packed)
      for (unsigned x = 0; x < alpha.rowBytes / 4; ++x) all &= reinterpret_cast<const uint32_t*>(row)[x];
    else
      for (unsigned x = 0; x < alpha.rowBytes; ++x) all &= uint32_t{row[x]} << 24 | 0xFFFFFF;
    if (all >> 24 != 255) return true;
  }
  return false;
}

void PutOnBlack(IRawVideoFrame* frame) {
  if (!IsTransparent(frame)) return;
  if (frame->GetPixelFormat() == pfBGRA) return PutPixelsOnBlack(Samples(frame, 0));
  const Samples alpha(frame, 3);
  for (unsigned plane = 0; plane < 3; ++plane) {
    const Samples samples(frame, plane);
    // 4:2:0 colours have half the columns and rows: their sample at (3, 5) takes the alpha at (6,
    // 10).
    const unsigned step = plane > 0 && frame->GetPixelFormat() == pfYUVA420P ? 2 : 1;
    for (unsigned y = 0; y < samples.rows; ++y)
      for (unsigned x = 0; x < samples.rowBytes; ++x)
        samples.Row(y)[x] = Over(plane == 0 ? 16 : 128, samples.Row(y)[x], alpha.Row(y * step)[x * step]);
  }
  for (unsigned y = 0; y < alpha.rows; ++y) std::fill_n(alpha.Row(y), alpha.rowBytes, uint8_t{255});
}

}  // namespace AVBased
