/*
 * Blends a picture with transparency onto video frames and cuts off what falls outside them.
 * AttachFrame converts the picture to BGRA or planar YUVA, and the two getters make the other form
 * from it when that is lacking. DrawFrame takes one of these forms and chooses the routine by the
 * frame's pixel format. The routines clip with Overlap and address rows from the top, whichever
 * way a frame is stored.
 */
#include "avsrcutils/CFrameDrawer.h"

#include <algorithm>

namespace AVBased {

namespace {

struct Plane {
  uint8_t* data = nullptr;
  unsigned rowBytes = 0, stride = 0, rows = 0;
  bool topDown = true;

  Plane(IRawVideoFrame* frame, unsigned index) : topDown(frame->IsTopDown()) {
    data = frame->GetBuffer(index, &rowBytes, &stride, &rows);
  }
  uint8_t* Row(int row) const {  // counted from the top
    // In a bottom-up plane of 100 rows, row 0 is the one stored as number 99.
    return data + ptrdiff_t(stride) * (topDown ? row : int(rows) - 1 - row);
  }
};

// What of an overlay falls into a picture: it begins at column, row of the overlay and at x, y of the
// picture.
struct Overlap {
  int column = 0, row = 0, x, y, columns, rows;

  // x, y, width and height count samples of the picture, the overlay's sizes its own samples; a
  // step says how many of these go to one of the picture.
  Overlap(int x, int y, int overlayWidth, int overlayHeight, int width, int height, int hStep = 1,
          int vStep = 1)
      : x(x), y(y), columns(overlayWidth / hStep), rows(overlayHeight / vStep) {
    if (x < 0) {
      // An overlay 100 wide at x -10 with a step of 2 starts at its column 20 and has 50 - 10 = 40
      // columns left.
      column = -x * hStep;
      columns += x;
      this->x = 0;
    }
    if (y < 0) {
      row = -y * vStep;
      rows += y;
      this->y = 0;
    }
    // An overlay wholly outside ends with a count of zero or less, and the loops over it don't
    // run.
    columns = std::min(columns, width - this->x);
    rows = std::min(rows, height - this->y);
  }
};

// Alpha 128 puts 200 over 100 as (127 * 100 + 128 * 200) >> 8 = 149.
uint8_t Blend(int below, int above, int alpha) {
  return static_cast<uint8_t>(((255 - alpha) * below + alpha * above) >> 8);
}

// Joins two opacities: 128 and 128 give 256 - 64 = 192. With 0 the other stays, with 255 the
// result is 255.
uint8_t Unite(int below, int above) { return static_cast<uint8_t>(above + below - above * below / 255); }

void UniteAlpha(const Plane& below, const Plane& above, int x, int y) {
  const Overlap area(x, y, int(above.rowBytes), int(above.rows), int(below.rowBytes), int(below.rows));
  for (int row = 0; row < area.rows; ++row) {
    uint8_t* to = below.Row(area.y + row) + area.x;
    const uint8_t* from = above.Row(area.row + row) + area.column;
    for (int i = 0; i < area.columns; ++i) to[i] = Unite(to[i], from[i]);
  }
}

// Onto pixels of 3 or 4 bytes; swapped: they begin with red.
void DrawRGB(const Plane& below, const Plane& above, int x, int y, int pixelBytes, bool swapped) {
  const Overlap area(x, y, int(above.rowBytes) / 4, int(above.rows), int(below.rowBytes) / pixelBytes,
                     int(below.rows));
  for (int row = 0; row < area.rows; ++row) {
    uint8_t* to = below.Row(area.y + row) + ptrdiff_t{area.x} * pixelBytes;
    const uint8_t* from = above.Row(area.row + row) + ptrdiff_t{area.column} * 4;
    for (int i = 0; i < area.columns; ++i, to += pixelBytes, from += 4) {
      for (int colour = 0; colour < 3; ++colour) {
        // When swapped, the overlay's first byte goes to byte 2 and its third to byte 0.
        uint8_t& sample = to[swapped ? 2 - colour : colour];
        sample = Blend(sample, from[colour], from[3]);
      }
      if (pixelBytes == 4) to[3] = Unite(to[3], from[3]);
    }
  }
}

void DrawYUV(IRawVideoFrame* overlay, IRawVideoFrame* destination, int x, int y, int hShift, int vShift) {
  const Plane alpha(overlay, 3);
  for (unsigned i = 0; i < 3; ++i) {
    const Plane above(overlay, i), below(destination, i);
    // Plane 0 has full resolution; only the two colour planes are reduced. With a shift of 1, x
    // 100 becomes 50 and every second overlay sample is used.
    const int h = i == 0 ? 0 : hShift, v = i == 0 ? 0 : vShift;
    draw_component(below.data, int(below.stride), int(below.rowBytes), int(below.rows), below.topDown,
                   above.data, int(above.stride), int(above.rowBytes), int(above.rows), above.topDown, 1 << h,
                   1 << v, alpha.data, x >> h, y >> v);
  }
}

// Decides only in which form the first attached picture is kept.
bool IsRGB(unsigned format) {
  return format == pfRGB24 || format == pfBGR24 || (format >= 27 && format <= 30) ||
         (format >= 43 && format <= 50);
}

}  // namespace

void draw_component(uint8_t* dst, int dstStride, int dstWidth, int dstHeight, bool dstTopDown, uint8_t* src,
                    int srcStride, int srcWidth, int srcHeight, bool srcTopDown, int hStep, int vStep,
                    uint8_t* alpha, int x, int y) {
  const Overlap area(x, y, srcWidth, srcHeight, dstWidth, dstHeight, hStep, vStep);
  for (int i = 0; i < area.rows; ++i) {
    const int above = area.row + i * vStep, below = area.y + i;
    // The same offset serves src and alpha, so both planes must share stride, height and
    // direction.
    const ptrdiff_t from = ptrdiff_t{srcTopDown ? above : srcHeight - 1 - above} * srcStride + area.column;
    uint8_t* to = dst + ptrdiff_t{dstTopDown ? below : dstHeight - 1 - below} * dstStride + area.x;
    // Samples are picked, not averaged: with a step of 2, j = 3 reads the sixth one after the
    // start.
    for (int j = 0; j < area.columns; ++j)
      to[j] = Blend(to[j], src[from + ptrdiff_t{j} * hStep], alpha[from + ptrdiff_t{j} * hStep]);
  }
}

CFrameDrawer::CFrameDrawer(uint16_t width, uint16_t height) {
  // 0xFFFF on either side drops both sizes: the converters get 0 for each, and own_ stays empty.
  const bool keepSize = width == 0xFFFF || height == 0xFFFF;
  toYUV_.reset(CreateImageConverterEx(pfYUVA444P, keepSize ? 0 : width, keepSize ? 0 : height, 0));
  toRGB_.reset(CreateImageConverterEx(pfBGRA, keepSize ? 0 : width, keepSize ? 0 : height, 0));
  if (!keepSize) own_ = std::make_unique<CMKImgCvt>(width, height);
}

void CFrameDrawer::AttachFrame(IRawVideoFrame* overlay) {
  const unsigned format = overlay->GetPixelFormat();
  // Later pictures follow the getter used last, so they are converted straight to the form that
  // the frames asked for.
  if (mode_ == Mode::none) mode_ = IsRGB(format) ? Mode::rgb : Mode::yuv;
  ClearFrame();
  if (mode_ == Mode::rgb)
    rgb_ = toRGB_->Convert(overlay);
  else
    yuv_ = own_ && format == pfBGRA ? own_->Convert(overlay) : toYUV_->Convert(overlay);
}

IRawVideoFrame* CFrameDrawer::GetRGBA32Frame() {
  if (mode_ == Mode::yuv) {
    mode_ = Mode::rgb;
    // The result is kept, so further frames of this kind need no conversion. Without a picture
    // null is returned, which DrawFrame ignores.
    if (!rgb_ && yuv_) rgb_ = toRGB_->Convert(yuv_);
  }
  return rgb_;
}

IRawVideoFrame* CFrameDrawer::GetYUVA444Frame() {
  if (mode_ == Mode::rgb) {
    mode_ = Mode::yuv;
    if (!yuv_ && rgb_) yuv_ = toYUV_->Convert(rgb_);
  }
  return yuv_;
}

void CFrameDrawer::DrawFrame(int16_t x, int16_t y, IRawVideoFrame* overlay, IRawVideoFrame* destination) {
  if (!overlay) return;
  const unsigned below = destination->GetPixelFormat();
  // A BGRA overlay goes onto packed RGB only, a YUVA one onto planar YUV only; other pairs are
  // left undrawn.
  if (overlay->GetPixelFormat() == pfBGRA) {
    if (below == pfBGRA || below == pfRGB24 || below == pfBGR24)
      DrawRGB(Plane(destination, 0), Plane(overlay, 0), x, y, below == pfBGRA ? 4 : 3, below == pfRGB24);
    return;
  }
  if (overlay->GetPixelFormat() != pfYUVA444P) return;
  // The last two arguments shift the colour planes' width and height: 1, 1 halves both, 1, 0 the
  // width alone, and 2, 0 quarters the width.
  switch (below) {
    case pfYUV420P:
    case 12:
    case pfYUVA420P:
      DrawYUV(overlay, destination, x, y, 1, 1);
      break;
    case pfYUV422P:
    case 13:
      DrawYUV(overlay, destination, x, y, 1, 0);
      break;
    case pfYUV444P:
    case 14:
    case pfYUVA444P:
      DrawYUV(overlay, destination, x, y, 0, 0);
      break;
    case pfYUV410P:
      DrawYUV(overlay, destination, x, y, 2, 2);
      break;
    case pfYUV411P:
      DrawYUV(overlay, destination, x, y, 2, 0);
      break;
    default:
      return;
  }
  // Without this the overlay would stay invisible where the frame itself is transparent. The alpha
  // plane has full resolution, so x and y aren't shifted.
  if (below == pfYUVA420P || below == pfYUVA444P) UniteAlpha(Plane(destination, 3), Plane(overlay, 3), x, y);
}

}  // namespace AVBased
