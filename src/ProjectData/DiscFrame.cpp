/*
 * Works out how film pictures and parts of menu pages lie in the frame of the disc. Borders are
 * computed in film pixels, frames in the pixels of the given picture, and page positions in disc
 * lines.
 */
#include "ProjectData/DiscFrame.h"

#include <cmath>

// The upper 16 bits hold the pixel's width, the lower its height: 576 lines at 16:15 are shown as
// 540. If either is 0, pixels count as square.
int ViewHeightOf(const AVBased::StreamInfo& video) {
  const unsigned numerator = video.pixelAspect >> 16, denominator = video.pixelAspect & 0xFFFF;
  return numerator && denominator ? static_cast<int>(video.height * denominator / numerator) : video.height;
}

RZBorders BordersForDisc(const rect_t& crop, double squeeze, RZFrameCropZoomType zoom, bool wide) {
  const double width = crop.right - crop.left, height = crop.bottom - crop.top;
  if (zoom == e_ZoomFull || width <= 0 || height <= 0 || squeeze <= 0) return {};
  const double shape = zoom == e_Zoom4x3 ? 4. / 3 : zoom == e_Zoom16x9 ? 16. / 9 : width / (height * squeeze);
  const double frame = static_cast<double>(discWidth) / DiscHeight(wide);
  // Less than a line of the disc on each side is not worth a border.
  if (std::fabs(shape / frame - 1) < 2. / DiscHeight(wide)) return {};
  // Takes the border of both sides together and gives each its half, rounded to an even number. A
  // 1920x1080 crop with square pixels, kept in shape in the 4:3 frame, lacks 360 lines: 180 above
  // and 180 below.
  const auto half = [](double border) { return static_cast<unsigned>(std::lround(border / 4) * 2); };
  if (shape > frame) return {0, half(height * shape / frame - height)};
  return {half(width * frame / shape - width), 0};
}

// A 1920x1080 picture placed at {0, 0.125, 1, 0.75} gives the frame {0, -180, 1920, 1440}.
QRect FrameAround(QSize picture, const QRectF& place) {
  if (place.isEmpty()) return {QPoint(), picture};
  const double width = picture.width() / place.width(), height = picture.height() / place.height();
  return {qRound(-place.left() * width), qRound(-place.top() * height), qRound(width), qRound(height)};
}

QImage InFrame(const QImage& picture, const QRectF& place) {
  const QRect frame = FrameAround(picture.size(), place);
  // What a copy takes from beyond the edges is black only where nothing can be clear.
  return frame == picture.rect() ? picture : picture.convertToFormat(QImage::Format_RGB32).copy(frame);
}

QRect OnDisc(const QRect& onPage, bool wide, int lines) {
  const auto line = [&](int y) { return y * lines / DiscHeight(wide); };
  // Both edges are converted, not the height, so that neighbours still meet after rounding.
  const int top = line(onPage.top());
  return {onPage.left(), top, onPage.width(), line(onPage.top() + onPage.height()) - top};
}
