/*
 * Lays premultiplied pictures over frames and makes such pictures of frames. Both forms of LayOver
 * end in the one that takes a row function: it clips the area to the frame, then asks for the
 * overlay row by row and blends it, in slices that may run on several threads. Packed frames are
 * blended pixel by pixel. Planar ones go by pairs of rows, because two rows of luma share one row
 * of colour.
 */
#include "media/pixels/Overlay.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "frame/Slices.h"
#include "media/pixels/Colour.h"

namespace AVBased {

namespace {

// For a top-down frame the image only refers to the frame's buffer, so it must not outlive that.
// For the other kind mirrored() makes a copy with the top row first.
QImage Wrap(IRawVideoFrame* frame, QImage::Format format) {
  unsigned width = 0, height = 0, stride = 0;
  frame->GetDimension(&width, &height);
  const uint8_t* data = frame->GetBuffer(0, nullptr, &stride, nullptr);
  QImage image(data, static_cast<int>(width), static_cast<int>(height), stride, format);
  return frame->IsTopDown() ? image : image.mirrored();
}

void BlendPixels(const uint32_t* over, int count, uint32_t* pixels) {
  uint32_t opaque = 0xFF000000;
  for (int i = 0; i < count; ++i) opaque &= pixels[i];
  if (opaque == 0xFF000000) {
    // No channel can carry into the next, because a premultiplied channel is at most its alpha and
    // the rest is scaled by 255 - alpha.
    for (int i = 0; i < count; ++i) pixels[i] = over[i] + Times(pixels[i], 255 - (over[i] >> 24));
    return;
  }
  // Clear pixels are skipped, as premultiplying and back loses bits: red 200 at alpha 10 becomes 8
  // and returns as 204.
  for (int i = 0; i < count; ++i)
    if (const uint32_t alpha = over[i] >> 24)
      pixels[i] = qUnpremultiply(over[i] + Times(qPremultiply(pixels[i]), 255 - alpha));
}

void BlendLuma(const uint32_t* over, int count, uint8_t* luma) {
  for (int i = 0; i < count; ++i) {
    const int b = over[i] & 255, g = over[i] >> 8 & 255, r = over[i] >> 16 & 255;
    // The overlay is premultiplied, so its own black level is missing; this term adds it and takes
    // away the covered luma. Adding rest >> 8 makes the later shift by 8 nearly a division by 255.
    // Opaque white over luma 100: rest is -21420, the sum 34724 >> 8 = 135, and the result 235.
    const int rest = (black - luma[i]) * static_cast<int>(over[i] >> 24);
    luma[i] = static_cast<uint8_t>(luma[i] + ((66 * r + 129 * g + 25 * b + rest + (rest >> 8) + 128) >> 8));
  }
}

// A sample of colour lies under four pixels, two of each row.
void BlendColours(const uint32_t* upper, const uint32_t* lower, int count, uint8_t* blue, uint8_t* red) {
  for (int i = 0; i < count; ++i) {
    int b = 0, g = 0, r = 0, a = 0;
    for (const uint32_t pixel : {upper[2 * i], upper[2 * i + 1], lower[2 * i], lower[2 * i + 1]})
      b += pixel & 255, g += pixel >> 8 & 255, r += pixel >> 16 & 255, a += pixel >> 24;
    // The sums hold four pixels, hence the shift by 10 and 512 for rounding. If two of the four
    // are opaque white, a is 510 and a blue of 200 becomes 164, half way to 128.
    const int restBlue = (noColour - blue[i]) * a, restRed = (noColour - red[i]) * a;
    blue[i] = static_cast<uint8_t>(blue[i] +
                                   ((112 * b - 74 * g - 38 * r + restBlue + (restBlue >> 8) + 512) >> 10));
    red[i] =
        static_cast<uint8_t>(red[i] + ((112 * r - 94 * g - 18 * b + restRed + (restRed >> 8) + 512) >> 10));
  }
}

void LayOverPacked(const Plane& plane, const QRect& area, const OverlayRow& row) {
  InSlices(area.height(), 32, [&](int first, int last) {
    std::vector<uint32_t> over(area.width());
    for (int y = area.top() + first; y < area.top() + last; ++y) {
      row(area.left(), y, area.width(), over.data());
      BlendPixels(over.data(), area.width(), plane.Pixels(y) + area.left());
    }
  });
}

void LayOverPlanar(const Picture& picture, const QRect& area, const OverlayRow& row) {
  // Columns 3 to 6 touch the colour samples 1 to 3, so start is 1 and pairs 3. This needs an area
  // already clipped to the frame, as division rounds negative numbers the other way.
  const int start = area.left() / 2,
            pairs = area.right() / 2 - start + 1;  // columns of colour, and rows alike
  const int firstPair = area.top() / 2, rowPairs = area.bottom() / 2 - firstPair + 1;
  const Plane &luma = picture.planes[0], &blue = picture.planes[1], &red = picture.planes[2];
  // Slices count pairs of rows, so that no two threads write the same row of colour.
  InSlices(rowPairs, 16, [&](int first, int last) {
    std::vector<uint32_t> over[2];
    for (int pair = firstPair + first; pair < firstPair + last; ++pair) {
      for (int i = 0; i < 2; ++i) {
        // Pixels beside the area must be clear, for they count in the average of their colour
        // sample. The offset of left % 2 below keeps the columns in step with those samples.
        over[i].assign(size_t{2} * pairs, 0);
        const int y = 2 * pair + i;
        if (y < area.top() || y > area.bottom()) continue;
        uint32_t* pixels = &over[i][area.left() % 2];
        row(area.left(), y, area.width(), pixels);
        BlendLuma(pixels, area.width(), luma.Row(y) + area.left());
      }
      // With an odd width or height the colour planes may have one sample less than the pairs
      // counted here.
      if (pair < std::min(blue.height, red.height))
        BlendColours(over[0].data(), over[1].data(), std::min(pairs, blue.width - start),
                     blue.Row(pair) + start, red.Row(pair) + start);
    }
  });
}

}  // namespace

QImage FrameScaler::Scale(IRawVideoFrame* frame, QSize size) {
  if (frame->GetPixelFormat() == pfBGRA) {
    const QImage image = Wrap(frame, QImage::Format_ARGB32);
    if (image.size() == size) return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    return image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .convertToFormat(QImage::Format_ARGB32_Premultiplied);
  }
  if (!converter_ || size != size_) {
    converter_.reset(CreateImageConverterEx(pfBGRA, size.width(), size.height(), 1));
    shrinker_.reset(CreateImageConverterEx(pfYUV444P, size.width(), size.height(), 1));
    size_ = size;
  }
  // Exact colours take long for every pixel that is read, so a large picture becomes small first.
  unsigned width = 0, height = 0;
  frame->GetDimension(&width, &height);
  // Shrinking first pays only above four times the wanted area: for 480x270 a frame of 1920x1080
  // takes this way, one of 960x540 does not. If the shrinker fails, the null frame leads to the
  // exception below.
  if (shrinker_ && int64_t{width} * height > int64_t{4} * size.width() * size.height())
    frame = shrinker_->Convert(frame);
  IRawVideoFrame* converted = converter_ && frame ? converter_->Convert(frame) : nullptr;
  if (!converted) ThrowPending("Can't convert the picture");
  return Wrap(converted, QImage::Format_ARGB32_Premultiplied);
}

void LayOver(IRawVideoFrame* frame, const QRect& area, const OverlayRow& row) {
  const Picture picture(frame, Picture::withPads);
  const QRect visible = area & QRect(0, 0, picture.Width(), picture.Height());
  if (visible.isEmpty()) return;
  if (picture.packed)
    LayOverPacked(picture.planes[0], visible, row);
  else
    LayOverPlanar(picture, visible, row);
}

void LayOver(IRawVideoFrame* frame, QPoint place, const QImage& picture, int opacity, const QRect& room) {
  if (opacity <= 0) return;
  const QRect area(place, picture.size());
  LayOver(frame, room.isNull() ? area : area & room, [&](int x, int y, int count, uint32_t* pixels) {
    // The frame's x and y become the picture's: with place.x() at -10, column 0 of the frame shows
    // column 10. The pixels must have 32 bits and be premultiplied.
    const auto* from =
        reinterpret_cast<const uint32_t*>(picture.constScanLine(y - place.y())) + x - place.x();
    if (opacity >= 255)
      std::memcpy(pixels, from, sizeof *pixels * count);
    else
      std::transform(from, from + count, pixels, [&](uint32_t pixel) { return Times(pixel, opacity); });
  });
}

QRect GetRoomInsideBorders(IRawVideoFrame* frame) {
  const Picture whole(frame, Picture::withPads);
  const Borders pads = GetBorders(frame);
  return QRect(0, 0, whole.Width(), whole.Height()).adjusted(pads.left, pads.top, -pads.right, -pads.bottom);
}

}  // namespace AVBased
