#include <gtest/gtest.h>

#include <QApplication>
#include <QProcess>
#include <QTest>
#include <QToolButton>

#include "PointerWatch.h"
#include "QtBased/windows/VBaseDialog.h"

namespace {

// A dialog over its owner, before a real window manager: that is what moves, sizes and hides a window that
// has no frame. The pointer is the desktop's own.
class FramelessDialog : public testing::Test {
 protected:
  FramelessDialog() {
    owner.setGeometry(200, 150, 800, 600);
    owner.show();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&owner, 30000));
    dialog.resize(400, 300);
    Open();
  }

  // Until the window manager has placed it and the program knows where. Qt calls it active as soon as its
  // owner is, and X11 may tell another place first.
  void Open() {
    dialog.show();
    EXPECT_TRUE(Sees([&] {
      return QGuiApplication::focusWindow() == dialog.windowHandle() && dialog.geometry() == OnScreen();
    }));
  }

  static bool Sees(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 30000); }

  static void Hand(const QString& does) { EXPECT_EQ(QProcess::execute("xdotool", does.split(' ')), 0); }
  static QString To(QPoint place) { return QString("mousemove %1 %2 ").arg(place.x()).arg(place.y()); }

  void MoveTo(QPoint place) {
    Hand(To(dialog.mapToGlobal(place)).trimmed());
    EXPECT_TRUE(Sees([&] { return pointer.HasFollowed(); }));
  }
  void Grab(QPoint place) {
    MoveTo(place);
    Hand("mousedown 1");
    EXPECT_TRUE(Sees([] { return QGuiApplication::mouseButtons() == Qt::LeftButton; }));
  }
  // The window manager learns of movements only after it has taken the pointer over, and the program again
  // only after it has been given back.
  void MoveUntil(QPoint place, const std::function<bool()>& condition) {
    int tries = 30;
    do Hand(To(place - QPoint(1, 1)) + To(place).trimmed());
    while (!QTest::qWaitFor(condition, 1000) && --tries);
    EXPECT_GT(tries, 0);
  }
  // Afterwards the window stays, wherever the pointer goes.
  void Drag(QPoint by, const QRect& wanted) {
    const QPoint start = QCursor::pos();
    MoveUntil(start + by, [&] { return OnScreen() == wanted; });
    Hand("mouseup 1");
    MoveUntil(start, [&] { return pointer.HasFollowed() && dialog.geometry() == wanted; });
  }
  // The program hears where its window is only when the button is released.
  QRect OnScreen() const {
    QProcess tool;
    tool.start("xdotool", {"getwindowgeometry", "--shell", QString::number(dialog.winId())});
    tool.waitForFinished();
    int x = 0, y = 0, width = 0, height = 0;
    std::sscanf(tool.readAll(), "WINDOW=%*d X=%d Y=%d WIDTH=%d HEIGHT=%d", &x, &y, &width, &height);
    return {x, y, width, height};
  }
  void Press(const char* button) {
    const auto* found = dialog.findChild<QToolButton*>(button);
    Hand(To(found->mapToGlobal(found->rect().center())) + "click 1");
  }

  PointerWatch pointer;
  QWidget owner;
  VBaseDialog dialog{&owner};
};

TEST_F(FramelessDialog, IsMovedByItsTitleAndSizedByItsEdges) {
  const QRect before = dialog.geometry();
  Grab({99, 14});
  MoveTo({100, 15});
  Drag({60, 40}, before.translated(60, 40));
  Grab({dialog.width() - 2, dialog.height() - 2});
  Drag({80, 20}, before.translated(60, 40).adjusted(0, 0, 80, 20));
}

TEST_F(FramelessDialog, FillsTheScreenAndComesBack) {
  const QRect before = dialog.geometry();
  Press("btnMaximize");
  EXPECT_TRUE(
      Sees([&] { return dialog.windowHandle()->geometry() == dialog.screen()->availableGeometry(); }));
  QApplication::setDoubleClickInterval(10000);  // between the two clicks the machine may be busy
  Hand(To(dialog.mapToGlobal(QPoint(100, 15))) + "click --repeat 2 1");
  EXPECT_TRUE(Sees([&] { return dialog.geometry() == before; }));
}

TEST_F(FramelessDialog, IsMinimisedWithTheWindowThatWaitsForIt) {
  dialog.hide();
  dialog.setModal(true);
  Open();
  const auto areSeen = [](std::initializer_list<QWidget*> windows, bool seen) {
    return Sees([=] {
      return std::all_of(windows.begin(), windows.end(),
                         [=](QWidget* each) { return each->windowHandle()->isExposed() == seen; });
    });
  };
  Press("btnMinimize");
  EXPECT_TRUE(areSeen({&owner, &dialog}, false));
  owner.showNormal();  // as a task bar does
  EXPECT_TRUE(areSeen({&owner, &dialog}, true));

  // What the dialog was for ends meanwhile, and there is something to say about it.
  Press("btnMinimize");
  EXPECT_TRUE(areSeen({&owner, &dialog}, false));
  VBaseDialog message(&dialog);
  message.setModal(true);
  message.show();
  EXPECT_TRUE(areSeen({&owner, &dialog, &message}, true));
}

}  // namespace
