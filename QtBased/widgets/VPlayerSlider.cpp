/*
 * Turns pointer places into slider values with the geometry that the current style reports. A
 * press away from the handle first sets the value, which brings the handle under the pointer, and
 * then goes to QSlider, which starts the drag. Painting stores the handle's share of the groove,
 * which the next press uses as its tolerance. Value and handle position can differ, as tracking is
 * off.
 */
#include "QtBased/widgets/VPlayerSlider.h"

#include <QMouseEvent>
#include <QSignalBlocker>
#include <QStyle>
#include <QStyleOptionSlider>

namespace {

struct Parts {
  int first, length, handle, handleSize;  // along the slider
};

Parts Measure(const QSlider& slider, const QStyleOptionSlider& option) {
  const auto part = [&](QStyle::SubControl control) {
    return slider.style()->subControlRect(QStyle::CC_Slider, &option, control, &slider);
  };
  const QRect groove = part(QStyle::SC_SliderGroove), handle = part(QStyle::SC_SliderHandle);
  return slider.orientation() == Qt::Horizontal
             ? Parts{groove.x(), groove.width(), handle.x(), handle.width()}
             : Parts{groove.y(), groove.height(), handle.y(), handle.height()};
}

double Along(const QSlider& slider, const QPointF& point) {
  return slider.orientation() == Qt::Horizontal ? point.x() : point.y();
}

}  // namespace

VPlayerSlider::VPlayerSlider(QWidget* parent) : QSlider(parent) {
  setRange(0, 10000);
  setTracking(false);
}

void VPlayerSlider::paintEvent(QPaintEvent* event) {
  QSlider::paintEvent(event);
  QStyleOptionSlider option;
  initStyleOption(&option);
  const Parts parts = Measure(*this, option);
  handleShare_ = parts.length > 0 ? double(parts.handleSize) / parts.length : 0;
}

int VPlayerSlider::GetValueAt(const QPointF& pointer) const {
  QStyleOptionSlider option;
  initStyleOption(&option);
  const Parts parts = Measure(*this, option);
  // The handle's middle belongs under the pointer, less the distance at which it was grabbed. With
  // a groove of 200 from 0 and a handle of 20, a pointer at 100 gives 90 of 180, the middle of the
  // range.
  const int offset = qRound(Along(*this, pointer) - grabbed_) - parts.first - parts.handleSize / 2;
  return QStyle::sliderValueFromPosition(minimum(), maximum(), offset, parts.length - parts.handleSize,
                                         option.upsideDown);
}

void VPlayerSlider::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) {
    const int pressed = GetValueAt(event->position());
    // 64 bits: a range may fill all 32.
    const qint64 range = qint64(maximum()) - minimum();
    // Within half a handle's length the press counts as one on the handle and nothing jumps. With
    // a range of 10000 and a share of 0.1, that is up to 500 to either side.
    if (qAbs(qint64(pressed) - sliderPosition()) > range * handleShare_ / 2) setValue(pressed);
  }
  QSlider::mousePressEvent(event);  // The handle now lies under the pointer: a drag can begin.
  // QSlider took no hold of the handle, so there is no distance to keep.
  if (!isSliderDown()) return;
  QStyleOptionSlider option;
  initStyleOption(&option);
  const Parts parts = Measure(*this, option);
  // Measured anew, since setValue may have moved the handle. With its middle at 100 and the
  // pointer at 104 this is 4, which GetValueAt takes off again during the drag.
  grabbed_ = Along(*this, event->position()) - parts.handle - parts.handleSize / 2;
}

void VPlayerSlider::mouseReleaseEvent(QMouseEvent* event) {
  QSlider::mouseReleaseEvent(event);
  // After QSlider's part, so that listeners to the release still get the dragged value from
  // GetValueAt.
  grabbed_ = 0;
}

// Keys and wheel count from the value, which playing leaves behind: bring it to the handle first, silently.
void VPlayerSlider::catchUp() {
  const QSignalBlocker silence(this);
  // With the value at 2000 and the handle at 5000, the next step then starts from 5000.
  setValue(sliderPosition());
}

void VPlayerSlider::keyPressEvent(QKeyEvent* event) {
  catchUp();
  QSlider::keyPressEvent(event);
}

void VPlayerSlider::wheelEvent(QWheelEvent* event) {
  // An ignored event goes on to the parent, which may scroll with it.
  if (!wheel_) return event->ignore();
  catchUp();
  QSlider::wheelEvent(event);
}
