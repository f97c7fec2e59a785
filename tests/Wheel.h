#pragma once

#include <QCoreApplication>
#include <QWheelEvent>
#include <QWidget>

// Turns the wheel over the middle of a widget. A notch is 120 up or -120 down.
inline void TurnWheel(QWidget* over, int angle) {
  const QPoint place = over->rect().center();
  QWheelEvent event(place, over->mapToGlobal(place), {}, {0, angle}, {}, {}, Qt::NoScrollPhase, false);
  QCoreApplication::sendEvent(over, &event);
}
