#pragma once

#include <QCursor>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QWindow>

// Tells when the program has followed the desktop's pointer. On a busy machine that takes its time, and the
// movements that it didn't get to meanwhile reach it as one.
class PointerWatch : public QObject {
 public:
  PointerWatch() { qApp->installEventFilter(this); }

  bool HasFollowed() const { return heard_ == QCursor::pos(); }

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override {
    const auto* window = qobject_cast<QWindow*>(watched);
    if (!window) return false;
    if (event->type() == QEvent::MouseMove || event->type() == QEvent::MouseButtonPress)
      heard_ = static_cast<QMouseEvent*>(event)->globalPosition().toPoint();
    if (event->type() == QEvent::DragMove)
      heard_ = window->mapToGlobal(static_cast<QDropEvent*>(event)->position().toPoint());
    return false;
  }

 private:
  QPoint heard_;
};
