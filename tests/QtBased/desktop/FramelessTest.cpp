#include <gtest/gtest.h>

#include <QApplication>
#include <QProcess>
#include <QTest>
#include <QToolButton>

#include "QtBased/windows/VBaseDialog.h"

namespace {

// A dialog over its owner, before a real window manager: that is what moves, sizes and hides a window that
// has no frame. The pointer is the desktop's own.
class FramelessDialog : public testing::Test {
 protected:
  FramelessDialog() {
    owner.setGeometry(200, 150, 800, 600);
    owner.show();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&owner));
    dialog.resize(400, 300);
    dialog.show();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&dialog));
  }

  static bool Sees(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 30000); }

  void Hand(QPoint from, const QString& does) {
    const QPoint at = dialog.mapToGlobal(from);
    QProcess hand;
    hand.start("xdotool",
               QString("mousemove %1 %2 sleep 0.1 %3").arg(at.x()).arg(at.y()).arg(does).split(' '));
    EXPECT_TRUE(Sees([&] { return hand.state() == QProcess::NotRunning; }));
    EXPECT_EQ(hand.exitCode(), 0);
  }
  // The window follows from the first movement on. Afterwards it stays, wherever the pointer goes.
  void Drag(QPoint from, QPoint by) {
    Hand(from,
         QString("mousedown 1 mousemove_relative 1 1 sleep 0.2 mousemove_relative %1 %2 sleep 0.2 mouseup 1 "
                 "sleep 0.2 mousemove_relative 50 50 sleep 0.1 mousemove_relative 50 50")
             .arg(by.x())
             .arg(by.y()));
  }
  void Press(const char* button) {
    const auto* found = dialog.findChild<QToolButton*>(button);
    Hand(found->mapTo(&dialog, found->rect().center()), "click 1");
  }

  QWidget owner;
  VBaseDialog dialog{&owner};
};

TEST_F(FramelessDialog, IsMovedByItsTitleAndSizedByItsEdges) {
  const QRect before = dialog.geometry();
  Drag({100, 15}, {60, 40});
  EXPECT_TRUE(Sees([&] { return dialog.geometry() == before.translated(60, 40); }));
  Drag({dialog.width() - 2, dialog.height() - 2}, {80, 20});
  EXPECT_TRUE(Sees([&] { return dialog.size() == before.size() + QSize(80, 20); }));
  EXPECT_EQ(dialog.pos(), before.translated(60, 40).topLeft());
}

TEST_F(FramelessDialog, FillsTheScreenAndComesBack) {
  const QRect before = dialog.geometry();
  Press("btnMaximize");
  EXPECT_TRUE(Sees([&] { return dialog.size() == dialog.screen()->availableSize(); }));
  Hand({100, 15}, "click --repeat 2 --delay 50 1");
  EXPECT_TRUE(Sees([&] { return dialog.geometry() == before; }));
}

TEST_F(FramelessDialog, IsMinimisedWithTheWindowThatWaitsForIt) {
  dialog.hide();
  dialog.setModal(true);
  dialog.show();
  ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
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
