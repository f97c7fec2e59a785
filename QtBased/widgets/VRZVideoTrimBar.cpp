/*
 * Draws a scroll bar as a play position with two trim handles, and handles mouse, keys and wheel
 * for both. The trim marks are kept as fractions from 0 to 1; the handles' rectangles are worked
 * out from them again at each paint. Painting also measures the thumb, and the other methods rely
 * on that last measure to turn pixels into values. A press takes hold of a handle or the thumb,
 * moves update it, and the release reports a moved handle and clears the hold.
 */
#include "QtBased/widgets/VRZVideoTrimBar.h"

#include <QMouseEvent>
#include <QPainter>
#include <QPixmap>
#include <QStyle>
#include <QStyleOptionSlider>
#include <algorithm>
#include <cmath>

VRZVideoTrimBar::VRZVideoTrimBar(QWidget* parent) : QScrollBar(parent) {
  // During a drag the thumb's position changes, but the value follows at the release.
  setTracking(false);
  setContextMenuPolicy(Qt::NoContextMenu);
  setFocusPolicy(Qt::StrongFocus);
  setRange(0, 10000);
  setFixedHeight(32);
}

VRZVideoTrimBar::VRZVideoTrimBar(Qt::Orientation orientation, QWidget* parent) : VRZVideoTrimBar(parent) {
  setOrientation(orientation);
  setContextMenuPolicy(Qt::DefaultContextMenu);
  lineColor_ = QColor();
}

void VRZVideoTrimBar::setImageStart(const QString& path) {
  imageStart_ = path;
  // Both handles get this picture's size, which is also the area where a press takes hold of them.
  const QSize size = QPixmap(path).deviceIndependentSize().toSize();
  left_ = QRect(QPoint(0, handleTop_), size);
  right_ = QRect(QPoint(width() - size.width(), handleTop_), size);
}

void VRZVideoTrimBar::SetTrimStartPercent(double fraction) {
  // The start can't pass the end: with the end at 0.6, a request for 0.8 gives 0.6.
  trimStart_ = std::max(std::min(fraction, trimEnd_), 0.0);
  SetLeftValue(trimStart_ * GetLength());
  update();
}

void VRZVideoTrimBar::SetTrimEndPercent(double fraction) {
  trimEnd_ = std::max(std::min(fraction, 1.0), trimStart_);
  SetRightValue(trimEnd_ * GetLength());
  update();
}

double VRZVideoTrimBar::GetTrimStartPercent() const { return std::max(std::min(trimStart_, trimEnd_), 0.0); }

double VRZVideoTrimBar::GetTrimEndPercent() const { return std::max(std::min(trimEnd_, 1.0), trimStart_); }

void VRZVideoTrimBar::TrimReset() {
  SetTrimStartPercent(0);
  SetTrimEndPercent(1);
}

void VRZVideoTrimBar::SetMoveSliderMode(bool left, bool right) {
  leftMovesThumb_ = left;
  rightMovesThumb_ = right;
}

void VRZVideoTrimBar::setSliderPosition(int position) {
  QScrollBar::setSliderPosition(position);
  if (position == 0) update();
}

QRect VRZVideoTrimBar::GetTrimBarRect() const {
  QStyleOptionSlider option;
  initStyleOption(&option);
  return style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarGroove, this);
}

// The way that the thumb's middle can go: a groove of 420 with a thumb of 20 leaves 400. Trim
// marks use the same scale, so a mark and the thumb at the same value lie at the same place.
double VRZVideoTrimBar::GetLength() const { return GetTrimBarRect().width() - thumb_.width(); }

double VRZVideoTrimBar::getSliderHandleLenthRate() const {
  const int groove = GetTrimBarRect().width();
  return groove > 0 ? double(thumb_.width()) / groove : 0;
}

// The handles stand outside what is kept, like brackets: the left one ends where it begins, the right one
// begins where it ends.
void VRZVideoTrimBar::SetLeftValue(const double& offset) {
  const int first = GetTrimBarRect().left() + thumb_.width() / 2;
  // With the groove at 0, a thumb of 20 and a way of 400, a start of 0.25 puts the right edge at
  // 10 + 100 = 110. The handle stops at the other one, but never goes below the first place.
  left_.moveRight(std::max(std::min(int(first + offset), right_.left()), first));
}

void VRZVideoTrimBar::SetRightValue(const double& offset) {
  const QRect groove = GetTrimBarRect();
  const int half = thumb_.width() / 2;
  const int last = groove.left() + groove.width() - half;
  right_.moveLeft(std::max(std::min(int(groove.left() + half + offset), last), left_.right()));
}

void VRZVideoTrimBar::paintEvent(QPaintEvent*) {
  QStyleOptionSlider option;
  initStyleOption(&option);
  thumb_ = style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, this);
  // An even width halves without a remainder, so the half taken off at either end of the groove
  // adds up to the whole thumb.
  thumb_.setWidth(thumb_.width() + thumb_.width() % 2);
  const QRect groove = GetTrimBarRect();
  const int half = thumb_.width() / 2;
  // The groove or the thumb may have changed since the last paint, so the handles are placed anew
  // from the fractions.
  SetLeftValue(trimStart_ * GetLength());
  SetRightValue(trimEnd_ * GetLength());

  QPainter painter(this);
  if (!isEnabled()) painter.setOpacity(0.35);
  if (handlesShown_) {
    painter.drawPixmap(left_.topLeft(), QPixmap(imageStart_));
    painter.drawPixmap(right_.topLeft(), QPixmap(imageEnd_));
  }

  const QPixmap played(imageGone_), band(imageBg_), position(imageSlider_);
  const int height = played.deviceIndependentSize().toSize().height();
  const QPoint start(groove.left() + half, bandTop_);
  painter.drawPixmap(QRect(start, QSize(groove.width() - 2 * half, height)), band);
  // The band starts half a thumb into the groove, so a length measured to the thumb's left edge
  // ends under its middle.
  const int done = thumb_.left() - groove.left();
  if (done > 0) painter.drawPixmap(QRect(start, QSize(done, height)), played);

  const QSize size = position.deviceIndependentSize().toSize();
  const QPoint centre((thumb_.left() + thumb_.right()) / 2, (thumb_.top() + thumb_.bottom()) / 2);
  const QRect place(centre - QPoint(size.width() / 2, size.height() / 2), size);
  painter.drawPixmap(place.topLeft(), position);
  if (hasFocus()) {
    // The position's picture ends in a round sign as wide as itself.
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(lineColor_, 2));
    painter.drawEllipse(QRectF(place.left(), place.bottom() + 1 - size.width(), size.width(), size.width()));
  }

  // The line marks what is kept, and is left out while nothing is trimmed.
  if (handlesShown_ && (GetTrimStartPercent() > 0 || GetTrimEndPercent() != 1)) {
    // right() is the last pixel inside a rectangle: with edges at 110 and 310, the 199 pixels from
    // 111 to 309 lie between the handles.
    const int length = right_.left() - left_.right() - 1;
    if (length > 0) painter.fillRect(left_.right() + 1, lineTop_, length, lineHeight_, lineColor_);
  }
}

void VRZVideoTrimBar::moveTo(int value) {
  setValue(value);
  if (value == 0) update();
}

int VRZVideoTrimBar::GetValueAt(const QPointF& pointer) const {
  // In doubles, because the difference of two ints may not fit into one.
  const double travel = GetLength(), range = double(maximum()) - minimum();
  if (travel <= 0 || range <= 0) return minimum();
  // The way back from pixels to a value: with the groove at 0, a thumb of 20, a way of 400 and
  // nothing held, a pointer at 110 gives 100, a quarter of the range. The result is clamped before
  // it becomes an int, so a pointer far outside can't overflow it.
  const double place = pointer.x() - grab_.distance - GetTrimBarRect().left() - thumb_.width() / 2;
  return int(
      std::clamp(minimum() + std::floor(place / travel * range + 0.5), double(minimum()), double(maximum())));
}

void VRZVideoTrimBar::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || !isEnabled()) return QScrollBar::mousePressEvent(event);

  if (handlesShown_) {
    leftDragged_ = left_.contains(event->pos());
    // Where the handles overlap, the left one is taken.
    rightDragged_ = !leftDragged_ && right_.contains(event->pos());
    if (leftDragged_ || rightDragged_) {
      const double fraction = leftDragged_ ? GetTrimStartPercent() : GetTrimEndPercent();
      const double mark = GetTrimBarRect().left() + thumb_.width() / 2 + fraction * GetLength();
      // The distance from the mark is kept so that the handle doesn't jump to the pointer: pressed
      // at 104 with the mark at 110 it is -6, and GetValueAt still gives the mark's value.
      // QScrollBar isn't told of this press, so the thumb stays.
      grab_ = {event->pos().x() - mark, fraction, event->pos().x(), false};
      return;
    }
  }

  // A press less than about a hundred values away leaves the thumb where it is, to be dragged from
  // there.
  if (const int pressed = GetValueAt(event->pos()); std::abs(double(pressed) - sliderPosition()) > 100)
    moveTo(pressed);

  // A scroll bar that is pressed beside its thumb creeps towards the pointer: only the thumb's own drag is
  // wanted here.
  QStyleOptionSlider option;
  initStyleOption(&option);
  if (style()->hitTestComplexControl(QStyle::CC_ScrollBar, &option, event->pos(), this) ==
      QStyle::SC_ScrollBarSlider) {
    // Asked of the style again, because moveTo may have moved the thumb since thumb_ was measured.
    const QRect thumb =
        style()->subControlRect(QStyle::CC_ScrollBar, &option, QStyle::SC_ScrollBarSlider, this);
    grab_.distance = event->pos().x() - thumb.left() - thumb_.width() / 2;
    QScrollBar::mousePressEvent(event);
  }
}

void VRZVideoTrimBar::updateClipRect(const QMouseEvent* event) {
  const double range = double(maximum()) - minimum();
  if ((!leftDragged_ && !rightDragged_) || GetLength() <= 0 || range <= 0) return;

  // Back at the place of the press, the first fraction is restored as it was. Worked out from the
  // pointer, 0.12344 would come back as 0.1234 in a range of 10000.
  const bool back = event->pos().x() == grab_.pointer;
  grab_.moved |= !back;
  // Until the pointer has left that place, a press is a mere click and changes no mark.
  if (!grab_.moved) return;
  const double fraction = back ? grab_.fraction : (GetValueAt(event->pos()) - minimum()) / range;
  if (leftDragged_)
    SetTrimStartPercent(fraction);
  else
    SetTrimEndPercent(fraction);
}

void VRZVideoTrimBar::mouseMoveEvent(QMouseEvent* event) {
  updateClipRect(event);
  QScrollBar::mouseMoveEvent(event);
  update();
}

void VRZVideoTrimBar::mouseReleaseEvent(QMouseEvent* event) {
  QScrollBar::mouseReleaseEvent(event);
  // Takes in the last place of the pointer, which may have had no move event of its own.
  if (event->button() == Qt::LeftButton && isEnabled()) updateClipRect(event);
  if ((leftDragged_ || rightDragged_) && grab_.moved) {
    // Told before the thumb moves, so listeners hear of the new mark ahead of the change of value.
    // The flag is true for the left handle.
    emit signal_HandleReleased(leftDragged_);
    const double fraction = leftDragged_ ? GetTrimStartPercent() : GetTrimEndPercent();
    if (leftDragged_ ? leftMovesThumb_ : rightMovesThumb_)
      moveTo(minimum() + qRound(fraction * (double(maximum()) - minimum())));
  }
  leftDragged_ = rightDragged_ = false;
  // Otherwise GetValueAt would go on taking off the old distance.
  grab_ = {};
  update();
}

// From the thumb, which playing moves ahead of the value. A scroll bar's own page is as long as its thumb,
// far too short, and its arrows go the way of a page that is scrolled.
void VRZVideoTrimBar::stepBy(int fiftieths) {
  const double range = double(maximum()) - minimum();
  // In a range of 10000 a step is 200. In a range below 50 it is 1, or a key might move nothing.
  const double step = std::max(range / 50, 1.0);
  moveTo(int(std::clamp(sliderPosition() + fiftieths * step, double(minimum()), double(maximum()))));
}

void VRZVideoTrimBar::keyPressEvent(QKeyEvent* event) {
  switch (event->key()) {
    case Qt::Key_Right:
    case Qt::Key_Up:
      return stepBy(1);
    case Qt::Key_Left:
    case Qt::Key_Down:
      return stepBy(-1);
    // Page Down goes forward, by a tenth of a range that isn't too short.
    case Qt::Key_PageDown:
      return stepBy(5);
    case Qt::Key_PageUp:
      return stepBy(-5);
    default:
      QScrollBar::keyPressEvent(event);
  }
}

void VRZVideoTrimBar::wheelEvent(QWheelEvent* event) {
  constexpr int notch = QWheelEvent::DefaultDeltasPerStep;
  const QPoint turn = event->angleDelta();
  // Fine wheels and touchpads send parts of a notch, which are added up: with a notch of 120,
  // three turns of 50 make one step and leave 30 for the next.
  turned_ += turn.y() ? turn.y() : -turn.x();  // to the right is less than 0
  if (const int notches = turned_ / notch) stepBy(notches);
  turned_ %= notch;
}
