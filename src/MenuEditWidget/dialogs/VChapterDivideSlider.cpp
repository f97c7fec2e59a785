/*
 * Draws chapter marks over a play slider. The marks are kept as fractions of its length, and each
 * paint lets the base class draw the slider before the marks go on top.
 */
#include "MenuEditWidget/dialogs/VChapterDivideSlider.h"

#include <QPainter>
#include <QStyle>
#include <QStyleOptionSlider>
#include <algorithm>

void VChapterDivideSlider::setInsertMarkerImg(QString path) {
  if (path == m_imagePath) return;
  m_imagePath = path;
  m_image = QPixmap(path);
}

void VChapterDivideSlider::AddChapterMarker(double position) {
  m_markers.append(position);
  std::sort(m_markers.begin(), m_markers.end());
}

void VChapterDivideSlider::paintEvent(QPaintEvent* event) {
  VPlayerSlider::paintEvent(event);
  QStyleOptionSlider option;
  initStyleOption(&option);
  const QRect groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
  // With a groove 210 wide from 0, a handle of 10 and an image of 8, the mark for 0.5 starts at 5
  // + 100 - 4 = 101, so its middle is at 105.
  const int handle =
      style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this).width();
  const int width = m_image.deviceIndependentSize().toSize().width();
  QPainter painter(this);
  // Where the middle of the handle stands at that time: the mark at 0 would be cut in half at the edge.
  for (const double position : std::as_const(m_markers))
    painter.drawPixmap(
        groove.left() + handle / 2 + static_cast<int>(position * (groove.width() - handle)) - width / 2,
        groove.top() - 10, m_image);
}
