/*
 * Lays a label over a tool button and lets mouse events through it, so that the button still gets
 * its clicks. Toggling sets the label's property and polishes it again, since style sheets don't
 * follow a changed property by themselves.
 */
#include "QtBased/widgets/VRZLabelButton.h"

#include <QVBoxLayout>

#include "QtBased/windows/Skin.h"

VRZLabelButton::VRZLabelButton(QWidget* parent) : QToolButton(parent), label_(new QLabel(this)) {
  label_->setAttribute(Qt::WA_TransparentForMouseEvents);
  auto* layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(label_);
  connect(this, &QToolButton::toggled, label_, [this](bool on) {
    label_->setProperty("on", on);
    Repolish(label_);
  });
}

void VRZLabelButton::setLabelText(QString text) {
  label_->setText(text);
  setAccessibleName(text);
  // sizeHint depends on the caption, so the layout has to ask for it again.
  updateGeometry();
}

QSize VRZLabelButton::sizeHint() const { return QToolButton::sizeHint().expandedTo(label_->sizeHint()); }
