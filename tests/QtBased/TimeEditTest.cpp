/*
 * Types into time fields with simulated keys and checks which time they take and when they tell
 * it. Start puts the cursor or selection where a user's click, Tab or selection would, then the
 * keys follow. A VTimeEdit keeps quiet while a time is half typed and settles it when the text is
 * interpreted. The last test uses CTimeTyping on a plain QLineEdit.
 */
#include <gtest/gtest.h>

#include <QFocusEvent>
#include <QLineEdit>
#include <QTest>

#include "QtBased/widgets/CTimeTyping.h"
#include "QtBased/widgets/VTimeEdit.h"

namespace {

// Hours, minutes and seconds must stay next to each other in this order, as Start calculates with
// them.
enum From { e_All, e_Hours, e_Minutes, e_Seconds, e_Tab, e_Backtab };

// Types over 00:00:30, up to 01:30:00, and leaves the field.
struct Typed {
  From from;
  const char* keys;
  QTime taken;
};

void Start(VTimeEdit& field, From from) {
  auto* text = field.findChild<QLineEdit*>();
  if (from == e_Tab || from == e_Backtab) {
    // The event is sent by hand because its reason matters: it tells the field from which side Tab
    // came in.
    QFocusEvent in(QEvent::FocusIn, from == e_Tab ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    QCoreApplication::sendEvent(&field, &in);
  } else if (from == e_All) {
    text->selectAll();
  } else {
    // For the minutes this is 3 * 1 + 1 = 4 characters, "00:0", so the click lands just behind the
    // first digit of that part.
    const QString before = text->text().left(3 * (from - e_Hours) + 1);
    QTest::mouseClick(text, Qt::LeftButton, {}, {text->fontMetrics().horizontalAdvance(before) + 2, 8});
  }
}

TEST(VTimeEdit, TakesWholeTimesAndTheDigitsThatWereClicked) {
  // Digits typed into one part leave the parts before it alone, and with "15:10" the typing goes
  // on into the seconds. What is no time, such as 01:75:00, or lies outside the range, such as
  // 01:30:01, leaves the old 00:00:30.
  const Typed cases[] = {
      {e_All, "01:30:00", {1, 30}},    {e_Tab, "00:00:20", {0, 0, 20}},     {e_Tab, "012959", {1, 29, 59}},
      {e_All, "1:5:7", {1, 5, 7}},     {e_Seconds, "42", {0, 0, 42}},       {e_Seconds, "7", {0, 0, 7}},
      {e_Minutes, "59", {0, 59, 30}},  {e_Hours, "01", {1, 0, 30}},         {e_Minutes, "15:10", {0, 15, 10}},
      {e_All, "\b00:01:00", {0, 1}},   {e_All, "01:75:00", {0, 0, 30}},     {e_All, "soon", {0, 0, 30}},
      {e_All, "01:30:01", {0, 0, 30}}, {e_Backtab, "00:01:20", {0, 1, 20}},
  };
  for (const Typed& one : cases) {
    VTimeEdit field;
    field.setTimeRange({0, 0}, {1, 30});
    field.setTime({0, 0, 30});
    field.show();
    QList<QTime> told;
    QObject::connect(&field, &QTimeEdit::timeChanged, [&](QTime time) { told.append(time); });
    Start(field, one.from);
    for (const char key : std::string_view(one.keys))
      key == '\b' ? QTest::keyClick(&field, Qt::Key_Backspace) : QTest::keyClick(&field, key);
    EXPECT_TRUE(told.isEmpty()) << "half a time";
    // Stands for leaving the field: now the text is settled.
    field.interpretText();
    EXPECT_EQ(field.text(), one.taken.toString("HH:mm:ss")) << one.from << " " << one.keys;
    EXPECT_EQ(field.time(), one.taken);
    // The comparison gives 1 or 0: one signal for a new time, none if it stayed 00:00:30.
    EXPECT_EQ(told.size(), one.taken != QTime(0, 0, 30)) << one.keys;
  }
}

TEST(VTimeEdit, HoldsWhatIsCompleteToItsRange) {
  VTimeEdit field;
  // With this mode a time beyond the range becomes the nearest limit, here 00:01:30, instead of
  // giving way to the old one.
  field.setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue);
  field.setTimeRange({0, 0}, {0, 1, 30});
  field.show();
  field.selectAll();
  QTest::keyClicks(&field, "02:00:00");
  QTest::keyClick(&field, Qt::Key_Return);
  EXPECT_EQ(field.time(), QTime(0, 1, 30));
}

TEST(VTimeEdit, ArrowsStepThePartOfTheCursorAndTabGoesThroughAll) {
  VTimeEdit field;
  field.setTime({0, 0, 59});
  field.setCurrentSection(QTimeEdit::SecondSection);
  field.show();
  QTest::keyClick(&field, Qt::Key_Up);
  // A step up from 59 seconds carries over into the minutes.
  EXPECT_EQ(field.time(), QTime(0, 1));
  QTest::keyClick(&field, Qt::Key_Left);
  QTest::keyClick(&field, Qt::Key_Up);
  EXPECT_EQ(field.time(), QTime(0, 2));
  QTest::keyClick(&field, Qt::Key_Tab);
  QTest::keyClicks(&field, "5");
  // The typed 5 has to be taken before the step, which makes it 6.
  QTest::keyClick(&field, Qt::Key_Up);
  EXPECT_EQ(field.time(), QTime(0, 2, 6));
}

TEST(CTimeTyping, MillisecondsAreAFraction) {
  QLineEdit text("00:00:02.345");
  new CTimeTyping(&text);
  text.show();
  text.selectAll();
  QTest::keyClicks(&text, "00:01:30.5");
  // The digits after the point count from the left: .5 is half a second, not 5 milliseconds.
  EXPECT_EQ(text.text(), "00:01:30.500");
  // QLineEdit::setText clears this mark, so completing the text must not make it look untouched by
  // the user.
  EXPECT_TRUE(text.isModified());
}

}  // namespace
