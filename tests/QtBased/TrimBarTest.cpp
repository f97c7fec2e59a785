/*
 * Drives the trim bar with synthetic mouse, key and wheel events and checks its value, the two
 * trim fractions and the signals sent. The fixture paints the bar first, at one of several widths,
 * so that the pixel arithmetic of the tests has a laid-out bar to meet. Positions run as fractions
 * from 0 to 1 or as values up to 10000, and pixel() turns a fraction into the x at which to press.
 * Drags need press, move and release in that order, as what a handle does to the value is checked
 * at the release.
 */
#include <gtest/gtest.h>

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

#include "QtBased/widgets/VRZVideoTrimBar.h"
#include "Wheel.h"

namespace {

// A bar as the skin dresses it: the groove from x = 20, the thumb 22 wide, handles of 14 x 26.
class TrimBar : public testing::TestWithParam<int> {
 protected:
  void SetUp() override {
    QPixmap handle(14, 26);
    handle.fill(Qt::red);
    ASSERT_TRUE(handle.save(folder_.filePath("handle.png")));
    bar_.setOrientation(Qt::Horizontal);
    bar_.setStyleSheet(
        "QScrollBar:horizontal{margin:0 20px} QScrollBar::handle:horizontal{min-width:22px}"
        "QScrollBar::add-line,QScrollBar::sub-line{width:0}");
    bar_.setTrimPos(2);
    bar_.setImageStart(folder_.filePath("handle.png"));
    bar_.setImageEnd(folder_.filePath("handle.png"));
    bar_.resize(GetParam(), 32);
    bar_.show();
    bar_.grab();
  }

  int groove() const { return GetParam() - 40; }
  // The middle of the thumb, whose travel is its own width shorter than the groove. At width 240
  // that is 178 pixels: 0 gives 31, 1 gives 209, and 0.25 gives 75.5, cut to 75.
  int pixel(double fraction) const { return int(20 + 11 + fraction * (groove() - 22)); }

  void press(int x) { QTest::mousePress(&bar_, Qt::LeftButton, {}, {x, 10}); }
  void move(int x) {
    // The held button is passed by hand, which is what makes this movement a drag.
    QMouseEvent event(QEvent::MouseMove, QPointF(x, 10), bar_.mapToGlobal(QPointF(x, 10)), Qt::NoButton,
                      Qt::LeftButton, {});
    QCoreApplication::sendEvent(&bar_, &event);
  }
  void release(int x) { QTest::mouseRelease(&bar_, Qt::LeftButton, {}, {x, 10}); }

  QTemporaryDir folder_;
  VRZVideoTrimBar bar_;
};

TEST_P(TrimBar, HandlesFollowTheMouse) {
  press(pixel(0) - 7);  // the left handle ends where the clip begins
  ASSERT_TRUE(bar_.IsLeftSliderMoved());
  EXPECT_EQ(bar_.value(), 0);
  move(pixel(0.25) - 7);
  const double travel = groove() - 22;
  // One pixel of tolerance, since pixel() cuts off the fraction: at width 240 the handle gets to
  // 44 / 178 = 0.247.
  EXPECT_NEAR(bar_.GetTrimStartPercent(), 0.25, 1 / travel);
  EXPECT_EQ(bar_.value(), 0);

  QSignalSpy changed(&bar_, &QScrollBar::valueChanged);
  release(pixel(0.25) - 7);
  EXPECT_FALSE(bar_.IsLeftSliderMoved());
  ASSERT_EQ(changed.size(), 1);
  EXPECT_EQ(bar_.value(), qRound(bar_.GetTrimStartPercent() * 10000));

  // In this mode letting go of the right handle must leave the value alone, so the count below
  // stays at 1.
  bar_.SetMoveSliderMode(true, false);
  press(pixel(1) + 7);
  ASSERT_TRUE(bar_.IsRightSliderMoved());
  move(pixel(0.1));  // beyond the other handle: stops there
  release(pixel(0.1));
  EXPECT_EQ(bar_.GetTrimEndPercent(), bar_.GetTrimStartPercent());
  EXPECT_EQ(changed.size(), 1);

  bar_.TrimReset();
  bar_.SetTrimEndPercent(0.5);
  press(pixel(0) - 7);
  move(pixel(0.8));
  release(pixel(0.8));
  EXPECT_EQ(bar_.value(), 5000) << "not where the pointer is";
}

TEST_P(TrimBar, ClicksSeekUnlessTheyAreNearThePosition) {
  QSignalSpy changed(&bar_, &QScrollBar::valueChanged);
  const auto clickAt = [&](double fraction) {
    const int x = pixel(fraction);
    press(x);
    release(x);
    // Computed from the whole pixel that was hit, not from the fraction asked for.
    return qRound(10000.0 * (x - 31) / (groove() - 22));
  };
  const int half = clickAt(0.5);
  EXPECT_EQ(bar_.value(), half);
  EXPECT_EQ(changed.size(), 1);
  // At width 1200 this is 4 pixels further on, about 35 units, and the value must not follow. At
  // 240 it is the same pixel.
  clickAt(0.5 + 0.004);
  EXPECT_EQ(bar_.value(), half);
  press(GetParam() - 2);  // right of the groove
  EXPECT_EQ(bar_.value(), 10000);
  release(GetParam() - 2);

  bar_.setDrawClip(false);
  press(pixel(0) - 7);  // where the hidden handle would be
  EXPECT_FALSE(bar_.IsLeftSliderMoved());
  EXPECT_LT(bar_.value(), 250);
  release(pixel(0) - 7);
}

TEST_P(TrimBar, AHandleKeepsTheDistanceAtWhichItWasGrabbed) {
  // Falls on no whole pixel and no whole unit (1667.2 of 10000), so a handle set anew from the
  // pointer would fail the exact comparisons below.
  constexpr double twentyMinutes = 1200.4 / 7200;
  QSignalSpy changed(&bar_, &QScrollBar::valueChanged),
      released(&bar_, &VRZVideoTrimBar::signal_HandleReleased);
  bar_.SetTrimStartPercent(twentyMinutes);
  const int handle = pixel(twentyMinutes) - 10;
  press(handle);
  move(handle);
  release(handle);
  EXPECT_EQ(bar_.GetTrimStartPercent(), twentyMinutes);
  EXPECT_EQ(changed.size() + released.size(), 0) << "a mere click";

  press(handle);
  move(handle + 30);
  EXPECT_NEAR(bar_.GetTrimStartPercent(), twentyMinutes + 30.0 / (groove() - 22), 0.0001);
  // While a handle is held, the value at the pointer is the handle's, without the 10 pixels
  // between them.
  EXPECT_NEAR(bar_.GetValueAt(QPointF(handle + 30, 10)), bar_.GetTrimStartPercent() * 10000, 1);
  move(handle);
  release(handle);
  EXPECT_EQ(bar_.GetTrimStartPercent(), twentyMinutes) << "and back";
  EXPECT_EQ(released.size(), 1);
}

TEST_P(TrimBar, KeysAndWheelGoTheWayTheyPoint) {
  const auto stepped = [&](const auto& step) {
    // Value and position are set apart on purpose: a step counted from the old value would give
    // 1200 - 5000 = -3800 for the right key instead of 200.
    bar_.setValue(1000);
    bar_.setSliderPosition(5000);  // as playing does
    step();
    return bar_.value() - 5000;
  };
  for (const auto& [key, by] : {std::pair(Qt::Key_Right, 200),
                                {Qt::Key_Left, -200},
                                {Qt::Key_PageDown, 1000},
                                {Qt::Key_PageUp, -1000},
                                {Qt::Key_Home, -5000},
                                {Qt::Key_End, 5000}})
    EXPECT_EQ(stepped([&] { QTest::keyClick(&bar_, key); }), by) << key;
  for (const int notches : {1, -2}) {
    // Half a notch of 120. Two of them have to add up to one step of 200.
    const auto half = [&] { TurnWheel(&bar_, notches * 60); };
    EXPECT_EQ(stepped([&] { half(), half(); }), notches * 200);
  }
}

TEST_P(TrimBar, PressNearTheThumbNeverCreeps) {
  bar_.setMaximum(2000);
  bar_.setValue(1000);
  const int beside = pixel(0.5) + 14;  // past the thumb; within 100 units on the wider bars
  QSignalSpy changed(&bar_, &QScrollBar::valueChanged);
  press(beside);
  // Held long enough for a scroll bar's auto-repeat to set in, which would show as further
  // changes.
  QTest::qWait(700);
  release(beside);
  EXPECT_LE(changed.size(), 1);
}

INSTANTIATE_TEST_SUITE_P(Widths, TrimBar, testing::Values(240, 500, 1200));

TEST(VRZVideoTrimBar, KeepsTheFractionsInOrder) {
  VRZVideoTrimBar bar;
  EXPECT_EQ(bar.GetTrimStartPercent(), 0);
  EXPECT_EQ(bar.GetTrimEndPercent(), 1);
  // A fraction that would pass the other one stops at it, and one outside 0 to 1 stops at the
  // limit.
  bar.SetTrimEndPercent(0.5);
  bar.SetTrimStartPercent(0.7);
  EXPECT_EQ(bar.GetTrimStartPercent(), 0.5);
  bar.SetTrimEndPercent(0.2);
  EXPECT_EQ(bar.GetTrimEndPercent(), 0.5);
  bar.SetTrimStartPercent(-1);
  bar.SetTrimEndPercent(1.5);
  EXPECT_EQ(bar.GetTrimStartPercent(), 0);
  EXPECT_EQ(bar.GetTrimEndPercent(), 1);
}

TEST(VRZVideoTrimBar, StaysStillWithoutRoomOrRange) {
  VRZVideoTrimBar bar(Qt::Horizontal);
  // Narrower than a thumb with its margins, and later a range of nothing but 0: clicks have to
  // cope with both.
  bar.resize(12, 32);
  bar.show();
  bar.grab();
  QTest::mouseClick(&bar, Qt::LeftButton, {}, {6, 10});
  bar.resize(300, 32);
  bar.setRange(0, 0);
  bar.grab();
  QTest::mouseClick(&bar, Qt::LeftButton, {}, {150, 10});
  EXPECT_EQ(bar.value(), 0);
}

}  // namespace
