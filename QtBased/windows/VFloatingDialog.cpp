#include "QtBased/windows/VFloatingDialog.h"

#include <QEvent>
#include <QPainterPath>
#include <QVBoxLayout>
#include <QWindow>
#include <utility>

#include "QtBased/windows/Skin.h"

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
  place_ = pos();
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

void VFloatingDialog::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) {
    frame_->setProperty("fillsScreen", isMaximized());
    Repolish(frame_);
    cutCorners();
  }
  QDialog::changeEvent(event);
}

// For screens where no compositor makes the corners clear. The cut lies just outside the painted curve, whose
// soft edge is kept.
void VFloatingDialog::cutCorners() {
  if (isMaximized() || cornerRadius_ < 2) return clearMask();
  QPainterPath outline;
  outline.addRoundedRect(rect(), cornerRadius_ - 1, cornerRadius_ - 1);
  setMask(QRegion(outline.toFillPolygon().toPolygon()));
}
