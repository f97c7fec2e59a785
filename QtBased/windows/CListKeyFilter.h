#pragma once

#include <QApplication>
#include <QEvent>
#include <utility>

// Installed on the application, it keeps the key that closes an open list from the window behind. A list is
// gone as soon as it is asked about the key; Wayland then hands the key itself to the window, where Escape or
// Enter would end a dialog.
class CListKeyFilter final : public QObject {
 public:
  using QObject::QObject;

 private:
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (!watched->isWindowType()) return false;
    if (event->type() == QEvent::KeyPress) return std::exchange(m_closedList, false);
    if (event->type() != QEvent::ShortcutOverride) return false;
    m_closedList = false;
    if (!QApplication::activePopupWidget()) return false;
    watched->event(event);  // The choice may open a dialog, which gets keys of its own before this returns.
    m_closedList = !QApplication::activePopupWidget();
    return true;
  }

  bool m_closedList = false;
};
