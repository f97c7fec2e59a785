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
    const bool open = QApplication::activePopupWidget();
    if (event->type() == QEvent::ShortcutOverride) m_wasOpen = open;
    return event->type() == QEvent::KeyPress && std::exchange(m_wasOpen, false) && !open;
  }

  bool m_wasOpen = false;
};
