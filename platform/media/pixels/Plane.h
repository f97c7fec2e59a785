#pragma once

#include <cstddef>

#include "platform/Frames.h"

namespace AVBased {

// One plane of a frame's picture, its top row first whichever way the frame stores them. All sizes count
// samples: a pixel of pfBGRA is one sample of four bytes, read as 0xAARRGGBB.
struct Plane {
  uint8_t* top = nullptr;
  ptrdiff_t stride = 0;
  int width = 0, height = 0;

  uint8_t* Row(int y) const { return top + y * stride; }
  uint32_t* Pixels(int y) const { return reinterpret_cast<uint32_t*>(Row(y)); }
};

// A frame's pixels as the effects see them: either one plane of colours, or Y', Cb and Cr with half as many
// columns and rows of colour. Throws e_BadParameter for other formats.
struct Picture {
  enum Pads : bool { withPads, withoutPads };  // the black borders that crop and pan added

  Picture(IRawVideoFrame* frame, Pads pads);

  int Width() const { return planes[0].width; }
  int Height() const { return planes[0].height; }

  bool packed;  // pfBGRA
  int planeCount;
  Plane planes[3];
};

// The pads of a frame; all 0 when it has none.
struct Borders {
  int left = 0, top = 0, right = 0, bottom = 0;
};
Borders GetBorders(IRawVideoFrame* frame);

}  // namespace AVBased
