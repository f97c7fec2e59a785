#include "QtBased/widgets/VPlayerSlider.h"

#include <QMouseEvent>
#include <QSignalBlocker>
#include <QStyle>
#include <QStyleOptionSlider>

VPlayerSlider::VPlayerSlider(QWidget* parent) : QSlider(parent) {
  setRange(0, 10000);
  setTracking(false);
}

void VPlayerSlider::paintEvent(QPaintEvent* event) {
  QSlider::paintEvent(event);
  QStyleOptionSlider option;
  initStyleOption(&option);
  const QRect handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
  const QRect groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
  const bool flat = orientation() == Qt::Horizontal;
  const int length = flat ? groove.width() : groove.height();
  handleShare_ = length > 0 ? double(flat ? handle.width() : handle.height()) / length : 0;
}

void VPlayerSlider::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) {
    QStyleOptionSlider option;
    initStyleOption(&option);
    const QRect handle = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderHandle, this);
    const QRect groove = style()->subControlRect(QStyle::CC_Slider, &option, QStyle::SC_SliderGroove, this);
    const bool flat = orientation() == Qt::Horizontal;
    const int size = flat ? handle.width() : handle.height();
    const int offset =
        flat ? event->pos().x() - groove.x() - size / 2 : event->pos().y() - groove.y() - size / 2;
    const int travel = (flat ? groove.width() : groove.height()) - size;
    const int pressed =
        QStyle::sliderValueFromPosition(minimum(), maximum(), offset, travel, option.upsideDown);
    // 64 bits: a range may fill all 32.
    const qint64 range = qint64(maximum()) - minimum();
    if (qAbs(qint64(pressed) - sliderPosition()) > range * handleShare_ / 2) setValue(pressed);
  }
  QSlider::mousePressEvent(event);  // The handle now lies under the pointer: a drag can begin.
}

// Keys and wheel count from the value, which playing leaves behind: bring it to the handle first, silently.
void VPlayerSlider::catchUp() {
  const QSignalBlocker silence(this);
  setValue(sliderPosition());
}

void VPlayerSlider::keyPressEvent(QKeyEvent* event) {
  catchUp();
  QSlider::keyPressEvent(event);
}

void VPlayerSlider::wheelEvent(QWheelEvent* event) {
  if (!wheel_) return event->ignore();
  catchUp();
  QSlider::wheelEvent(event);
}
