#pragma once

#include <QScreen>
#include <QWidget>

// Where a window stands on the screen as a whole: its upper left corner and its size without the frame, whose
// own size is only known when it is shown.
inline QRect RoomOnScreen(const QScreen& screen) {
  return screen.availableGeometry().adjusted(0, 0, -10, -40);
}

// For a window that is about to be shown.
inline void FitScreen(QWidget* window) {
  window->resize(window->size().boundedTo(RoomOnScreen(*window->screen()).size()));
}
