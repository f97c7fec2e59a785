#include "QtBased/windows/VBaseTitleBar.h"

#include <QHBoxLayout>
#include <QMouseEvent>
#include <QWindow>
#include <utility>

VBaseTitleBar::VBaseTitleBar(QWidget* window) : QFrame(window), title_(new QLabel(this)) {
  setObjectName("wTitleBar");
  title_->setObjectName("lblWindowTitle");
  auto* layout = new QHBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->setSpacing(0);
  layout->addWidget(title_, 1);
  minimize_ = addButton("btnMinimize");
  maximize_ = addButton("btnMaximize");
  close_ = addButton("btnClose");
  connect(minimize_, &QToolButton::clicked, this, &VBaseTitleBar::minimize);
  connect(maximize_, &QToolButton::clicked, this, &VBaseTitleBar::toggleMaximized);
  connect(close_, &QToolButton::clicked, window, &QWidget::close);
  ReTranslate();
}

QToolButton* VBaseTitleBar::addButton(const char* name) {
  auto* button = new QToolButton(this);
  button->setObjectName(name);
  button->setFocusPolicy(Qt::NoFocus);  // Escape and the window manager's keys do the same.
  layout()->addWidget(button);
  return button;
}

void VBaseTitleBar::ReTranslate() {
  minimize_->setToolTip(tr("Minimize", "最小化"));
  maximize_->setToolTip(tr("Maximize", "最大化"));
  close_->setToolTip(tr("Close", "关闭"));
}

void VBaseTitleBar::setFixedSizeWidget(bool fixed) { maximize_->setHidden(fixed); }

void VBaseTitleBar::setOnlyCloseButton(bool only) {
  minimize_->setHidden(only);
  maximize_->setHidden(only);
}

// Behind a modal dialog nothing can be used. The window system hides it with its owner, and brings it back.
void VBaseTitleBar::minimize() {
  QWidget* owner = window();
  while (owner->isModal() && owner->parentWidget()) owner = owner->parentWidget()->window();
  owner->showMinimized();
}

void VBaseTitleBar::toggleMaximized() {
  if (maximize_->isHidden()) return;
  if (window()->isMaximized())
    window()->showNormal();
  else
    window()->showMaximized();
}

void VBaseTitleBar::mousePressEvent(QMouseEvent* event) {
  QFrame::mousePressEvent(event);
  grabbed_ = event->button() == Qt::LeftButton;
}

// Not on the press: the window system takes the pointer over, and a double click would never arrive. Once a
// press: its release never arrives either, and the window would stick to the pointer.
void VBaseTitleBar::mouseMoveEvent(QMouseEvent* event) {
  if (event->buttons() & Qt::LeftButton && std::exchange(grabbed_, false))
    window()->windowHandle()->startSystemMove();
}

void VBaseTitleBar::mouseDoubleClickEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) toggleMaximized();
}
