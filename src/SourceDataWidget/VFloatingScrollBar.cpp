/*
 * Mirrors one of the area's own scroll bars: range and value are copied through signals, and the
 * owner reports each new size so that the bar can follow the edge.
 */
#include "SourceDataWidget/VFloatingScrollBar.h"

VFloatingScrollBar::VFloatingScrollBar(Qt::Orientation orientation, QAbstractScrollArea* area)
    : QScrollBar(orientation, area) {
  const QScrollBar* hidden =
      orientation == Qt::Horizontal ? area->horizontalScrollBar() : area->verticalScrollBar();
  setRange(hidden->minimum(), hidden->maximum());
  connect(hidden, &QScrollBar::valueChanged, this, &QScrollBar::setValue);
  connect(hidden, &QScrollBar::rangeChanged, this, &VFloatingScrollBar::slot_rangeChanged);
  // Two-way, yet no endless loop: setValue emits nothing when the value stays the same.
  connect(this, &QScrollBar::valueChanged, hidden, &QScrollBar::setValue);
}

void VFloatingScrollBar::slot_parent_size_changed(int width, int height) {
  setPageStep(orientation() == Qt::Vertical ? height : width);  // the area scrolls by pixels
  const QSize own = sizeHint();
  // With width 300, spacing 2 and a bar 12 wide, x is 286.
  if (orientation() == Qt::Vertical)
    setGeometry(width - m_spacing - own.width(), 0, own.width(), height);
  else
    setGeometry(0, height - m_spacing - own.height(), width, own.height());
}

void VFloatingScrollBar::leaveEvent(QEvent* event) {
  QScrollBar::leaveEvent(event);
  hide();
}
