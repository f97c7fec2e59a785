#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QTest>
#include <QTimer>
#include <QToolTip>
#include <QWindow>
#include <functional>

// Somebody in front of the program. Pointer and keys go in through its windows, so only what can be seen and
// is enabled does anything.
namespace Person {

inline bool Sees(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 120000); }

// Waits until it is there to be used.
template <class Control = QWidget>
Control* Finds(const QWidget* in, const QString& name) {
  Control* found = nullptr;
  const bool there = Sees([&] {
    for (Control* control : in->findChildren<Control*>(name))
      if (control->isVisible() && control->isEnabled()) found = control;
    return found != nullptr;
  });
  if (!there) qFatal("Nobody can use %s", qPrintable(name));
  return found;
}

inline void Clicks(QWidget* on, QPoint at) {
  QWidget* window = on->window();
  window->activateWindow();  // there is no window manager to do it
  EXPECT_TRUE(Sees([=] { return QApplication::activeWindow() == window; }));
  QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {}, on->mapTo(window, at));
}

inline void Clicks(const QWidget* in, const char* name) {
  QWidget* control = Finds(in, name);
  Clicks(control, {std::min(10, control->width() / 2), control->height() / 2});
}

// The button then shows its tip. Under the pointer that would hide at once.
inline void PressesForTip(const QWidget* in, const char* name) {
  Clicks(in, name);
  const auto* button = in->findChild<QWidget*>(name);
  EXPECT_EQ(QToolTip::text(), button->toolTip());
  for (const QWidget* tip : QApplication::topLevelWidgets())
    if (tip->windowType() == Qt::ToolTip && tip->isVisible()) {
      EXPECT_FALSE(tip->geometry().intersects({button->mapToGlobal(QPoint()), button->size()}));
    }
}

// Over what stands where the cursor is.
inline void Types(const QString& text) {
  QWindow* window = QGuiApplication::focusWindow();
  QTest::keyClick(window, Qt::Key_A, Qt::ControlModifier);
  for (const QChar letter : text)
    letter == '\t'   ? QTest::keyClick(window, Qt::Key_Tab)
    : letter == '\n' ? QTest::keyClick(window, Qt::Key_Return)
                     : QTest::keyClick(window, letter.toLatin1());
}

inline void OpensTab(const QWidget* in, const char* tabs, int index) {
  QTabBar* bar = Finds<QTabWidget>(in, tabs)->tabBar();
  Clicks(bar, bar->tabRect(index).center());
}

inline void Answers(const QDialog* dialog, QDialogButtonBox::StandardButton answer) {
  QPushButton* button = Finds<QDialogButtonBox>(dialog, {})->button(answer);
  EXPECT_TRUE(Sees([=] { return button->isEnabled(); }));
  Clicks(button, button->rect().center());
}

// Does what opens a dialog, and then what ends it. Many dialogs keep whoever opens them waiting.
template <class Dialog>
void Uses(const std::function<void()>& open, const std::function<void(Dialog*)>& use) {
  bool used = false;
  QTimer look;
  look.callOnTimeout([&] {
    auto* dialog = qobject_cast<Dialog*>(QApplication::activeModalWidget());
    if (!dialog) return;
    look.stop();
    use(dialog);
    used = true;
  });
  look.start(20);
  open();
  EXPECT_TRUE(Sees([&] { return used; })) << Dialog::staticMetaObject.className();
}

}  // namespace Person
