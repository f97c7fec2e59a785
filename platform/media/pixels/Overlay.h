#pragma once

#include <QImage>
#include <QRect>
#include <functional>

#include "media/pixels/Plane.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

// What lies over a frame is a picture of Format_ARGB32_Premultiplied, for frames of both formats.
namespace AVBased {

// Makes such pictures of frames, at any size.
class FrameScaler {
 public:
  // Stretches without keeping proportions. The result may live in this object's memory: it is valid until the
  // next call, a copy() longer.
  QImage Scale(IRawVideoFrame* frame, QSize size);

 private:
  Owned<IImageConverter> shrinker_, converter_;
  QSize size_;
};

// Every channel times factor / 255, rounded.
inline uint32_t Times(uint32_t pixel, uint32_t factor) {
  uint32_t even = (pixel & 0xFF00FF) * factor + 0x800080;
  uint32_t odd = (pixel >> 8 & 0xFF00FF) * factor + 0x800080;
  even = (even + (even >> 8 & 0xFF00FF)) >> 8 & 0xFF00FF;
  odd = (odd + (odd >> 8 & 0xFF00FF)) & 0xFF00FF00;
  return even | odd;
}

// Fills in the `count` pixels that belong over row y of the frame, from column x on. Any thread.
using OverlayRow = std::function<void(int x, int y, int count, uint32_t* pixels)>;

// Blends what `row` gives over the part of the frame that lies in the area. Where it is clear, the frame's
// pixels stay exactly as they are.
void LayOver(IRawVideoFrame* frame, const QRect& area, const OverlayRow& row);

// Only within room, unless that is null.
void LayOver(IRawVideoFrame* frame, QPoint place, const QImage& picture, int opacity = 255,
             const QRect& room = {});

QRect GetRoomInsideBorders(IRawVideoFrame* frame);

}  // namespace AVBased
