#pragma once

#include <QScreen>
#include <QWidget>

// What the screen has for a window itself. The frame around it is only known when it is shown, so there is
// room for a large one.
inline QRect RoomOnScreen(const QScreen& screen) {
  return screen.availableGeometry().adjusted(0, 0, -10, -40);
}

// For a window that is about to be shown.
inline void FitScreen(QWidget* window) {
  window->resize(window->size().boundedTo(RoomOnScreen(*window->screen()).size()));
}
