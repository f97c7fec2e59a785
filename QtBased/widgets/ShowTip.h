#pragma once

#include <QToolTip>
#include <QWidget>

// Shows a control's tool tip at once, and below it: a tip under the pointer would hide again.
inline void ShowTipBelow(QWidget* control) {
  QToolTip::showText(control->mapToGlobal(control->rect().bottomLeft()), control->toolTip(), control);
}
