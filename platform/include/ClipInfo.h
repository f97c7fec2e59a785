#pragma once

#include <cstddef>
#include <cstdint>

namespace AVBased {

// Where, when and how a clip lies over the picture. Times in ms, sizes in pixels of the frame.
// Travels by pointer between program, plug-in and compositor, so its bytes are fixed.
struct tagClipInfo {
  int32_t watermark_item_offset = 0;  // clip time = frame time - start + this
  int32_t duration = -1;              // negative: to the end
  int32_t start = 0;
  int32_t zIndex = 0;  // ascending; ties in the order of adding
  int32_t loop = 0;
  int16_t x = 0, y = 0;
  int32_t xAlign = 0;                            // 0: x counts from the left
  int32_t yAlign = 3;                            // 3: y counts from the top
  uint16_t width = 65535, height = 65535;        // 65535: natural size; else stretched to the box
  char any_shape_watermark_mask_path[512] = {};  // a picture whose alpha, or else brightness, shapes the clip
  char any_shape_watermark_mask_ring_path[512] = {};  // drawn on top
  int32_t x_end = 0, y_end = 0;                       // a move, only when run_end_time > run_start_time
  int32_t run_start_time = 0, run_end_time = 0;
  int32_t watermark_transparent_begin = 255;  // opacity; both equal and <= 0 also means opaque
  int32_t watermark_transparent_end = 255;
};
static_assert(sizeof(tagClipInfo) == 1084);
static_assert(offsetof(tagClipInfo, width) == 32);
static_assert(offsetof(tagClipInfo, any_shape_watermark_mask_ring_path) == 548);
static_assert(offsetof(tagClipInfo, watermark_transparent_end) == 1080);

}  // namespace AVBased
