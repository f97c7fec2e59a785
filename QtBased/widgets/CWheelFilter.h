#pragma once

#include <QEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <initializer_list>

// In a low window the wheel scrolls the settings, and must not change one on its way.
class CWheelFilter final : public QObject {
 public:
  CWheelFilter(QScrollArea* settings, std::initializer_list<QWidget*> controls)
      : QObject(settings), m_bar(settings->verticalScrollBar()) {
    for (QWidget* control : controls) {
      if (control->focusPolicy() == Qt::WheelFocus) control->setFocusPolicy(Qt::StrongFocus);
      control->installEventFilter(this);
    }
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::Wheel || m_bar->maximum() == 0) return false;
    event->ignore();
    return true;
  }

  const QScrollBar* const m_bar;
};
