#include "QtBased/windows/VFloatingDialog.h"

#include <QPainterPath>
#include <QScreen>
#include <QShowEvent>
#include <QVBoxLayout>
#include <QWindow>
#include <utility>

#include "QtBased/windows/Skin.h"

namespace {

// What a widget asks for would reach the window only some events later.
void SettleLayouts(QWidget* widget) {
  for (QWidget* child : widget->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) SettleLayouts(child);
  if (widget->layout()) widget->layout()->activate();
}

}  // namespace

VFloatingDialog::VFloatingDialog(QWidget* parent, Qt::WindowFlags flags)
    : QDialog(parent, flags | Qt::FramelessWindowHint), frame_(new QFrame(this)) {
  setAttribute(Qt::WA_TranslucentBackground);
  frame_->setObjectName("wWindow");
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(frame_);
}

void VFloatingDialog::showEvent(QShowEvent* event) {
  // Without a skin nothing paints the frame, and the desktop would show through.
  frame_->ensurePolished();
  frame_->setAutoFillBackground(!frame_->testAttribute(Qt::WA_StyledBackground));
  cutCorners();
  QDialog::showEvent(event);
  if (!event->spontaneous()) {
    restoreOwners();
    takePlace();
  }
  place_ = pos();
}

void VFloatingDialog::FitContent() {
  SettleLayouts(this);
  adjustSize();
}

// Whoever answers a question goes on in the window behind it, which may have been minimised.
void VFloatingDialog::restoreOwners() {
  for (QWidget* owner = parentWidget(); owner; owner = owner->parentWidget())
    if (owner->isMinimized()) owner->setWindowState(owner->windowState() & ~Qt::WindowMinimized);
}

// Each time anew: its size may have changed, and QDialog would leave room for a frame that it doesn't have.
void VFloatingDialog::takePlace() {
  if (!parentWidget() || isMaximized()) return;
  SettleLayouts(this);
  const QWidget* below = parentWidget()->window();
  QRect place = rect();
  place.moveCenter(topCentre_.value_or(below->geometry().center()));
  if (topCentre_) place.moveTop(topCentre_->y());
  const QRect room = below->screen()->availableGeometry();
  move(std::max(room.left(), std::min(place.left(), room.right() + 1 - width())),
       std::max(room.top(), std::min(place.top(), room.bottom() + 1 - height())));
}

// X11 may tell a window without a frame that it stands in the corner of the screen, as it did before it was
// placed. Whatever opens over it would go there.
bool VFloatingDialog::event(QEvent* event) {
  if (event->type() == QEvent::WindowActivate && windowHandle()->position().isNull())
    windowHandle()->setPosition(std::exchange(place_, {}));
  return QDialog::event(event);
}

void VFloatingDialog::resizeEvent(QResizeEvent* event) {
  QDialog::resizeEvent(event);
  cutCorners();
}

// It opens again as it did the first time: not with what was clicked last as its main button.
void VFloatingDialog::hideEvent(QHideEvent* event) {
  QWidget* last = event->spontaneous() ? nullptr : focusWidget();
  if (last) last->clearFocus();
  QDialog::hideEvent(event);
}

void VFloatingDialog::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) {
    frame_->setProperty("fillsScreen", isMaximized());
    Repolish(frame_);
    cutCorners();
  }
  QDialog::changeEvent(event);
}

void VFloatingDialog::cutCorners() { CutCorners(this, isMaximized() ? 0 : cornerRadius_); }

// The cut lies just outside the painted curve, whose soft edge is kept.
void CutCorners(QWidget* window, int radius) {
  if (radius < 2) return window->clearMask();
  QPainterPath outline;
  outline.addRoundedRect(window->rect(), radius - 1, radius - 1);
  window->setMask(QRegion(outline.toFillPolygon().toPolygon()));
}
