/*
 * Checks small widgets for what they tell their owner and when: changes made by the user are to be
 * reported, those made by the program are not. Signals are collected in spies or lists, then
 * compared with what typing, clicking, dragging or choosing should have caused. Where a choice
 * opens a modal colour dialog, the answer is queued beforehand, because the call that opens it
 * returns only after the dialog has closed. The estimate bar is judged by its painted pixels and
 * the width and property of its inner label.
 */
#include <gtest/gtest.h>

#include <QColorDialog>
#include <QFontComboBox>
#include <QSignalSpy>
#include <QSpinBox>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include "QtBased/widgets/CSliderWithNumber.h"
#include "QtBased/widgets/CTextStyleControls.h"
#include "QtBased/widgets/ColorListEditor.h"
#include "QtBased/widgets/VPlayerSlider.h"
#include "QtBased/widgets/VRZEstimateBar.h"
#include "Wheel.h"

namespace {

TEST(CSliderWithNumber, TellsWholeNumbersAndShowsWhatItsOwnerMadeOfThem) {
  VPlayerSlider slider;
  QSpinBox number;
  CSliderWithNumber control(&slider, &number);
  QList<int> told;
  QObject::connect(&control, &CSliderWithNumber::signal_Edited, [&](int value) {
    told.append(value);
    // Plays an owner that allows nothing below 40. Showing the corrected number from inside the
    // signal must not tell it once more, or the list compared below would be longer.
    control.Show(std::max(value, 40));
  });
  control.SetRange(32, 720);
  // Typing may go beyond the slider's range, so 1000 can stand in the field until Return cuts it
  // to 720.
  control.AcceptTyped(0, 1920);
  control.Show(100);
  EXPECT_TRUE(told.isEmpty());

  number.show();
  number.setFocus();
  ASSERT_TRUE(QTest::qWaitFor([&] { return number.hasFocus(); }, 30000));
  number.selectAll();
  QTest::keyClicks(&number, "1000");
  control.Show(100);  // as its owner's poll does
  EXPECT_EQ(number.text(), "1000");
  EXPECT_TRUE(told.isEmpty());
  QTest::keyClick(&number, Qt::Key_Return);
  EXPECT_EQ(number.text(), "720");
  number.selectAll();
  QTest::keyClicks(&number, "35\r");
  EXPECT_EQ(number.text(), "40");
  // From the 40 shown, one down tells 39, and the owner puts 40 back.
  QTest::keyClick(&number, Qt::Key_Down);
  EXPECT_EQ(number.text(), "40");
  EXPECT_EQ(told, (QList{720, 35, 39}));

  QTest::keyClicks(&number, "5");
  // Qt reports a new position as moved by the user only while the slider is down. The drag also
  // replaces the 5 that was typed but not finished.
  slider.setSliderDown(true);
  slider.setSliderPosition(300);
  EXPECT_EQ(told.last(), 300);
  EXPECT_EQ(number.text(), "300");
}

TEST(CTextStyleControls, TellsOnlyWhatTheUserChooses) {
  QFontComboBox face;
  QComboBox size;
  ColorListEditor color;
  QToolButton bold, italic, underline, strikeout;
  CTextStyleControls controls({&face, &size, &color, &bold, &italic, &underline, &strikeout}, {8, 12});
  QSignalSpy faces(&controls, &CTextStyleControls::signal_FaceChosen);
  QSignalSpy sizes(&controls, &CTextStyleControls::signal_SizeChosen);
  QSignalSpy colors(&controls, &CTextStyleControls::signal_ColorChosen);
  // 15 isn't among the sizes offered, yet it has to be shown, and index 1 must still mean 12
  // afterwards.
  controls.Show({"Times New Roman", 15, QColor(1, 2, 3, 4)});
  EXPECT_EQ(size.currentText(), "15");
  // Runs in the event loop of the dialog that the next line opens, so it has to be queued first.
  QTimer::singleShot(0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->reject(); });
  color.setCurrentIndex(color.count() - 1);  // "More ...", cancelled
  EXPECT_EQ(faces.size() + sizes.size() + colors.size(), 0);

  size.setCurrentIndex(1);
  color.setColor(Qt::red);
  EXPECT_EQ(sizes.value(0), QVariantList{12});
  EXPECT_EQ(colors.value(0), QVariantList{QColor(Qt::red)});
}

TEST(VPlayerSlider, JumpsOnAClickAndIsQuietWhilePlaying) {
  VPlayerSlider slider;
  slider.setOrientation(Qt::Horizontal);
  slider.resize(400, 20);
  EXPECT_EQ(slider.getSliderHandleLenthRate(), 0);
  slider.show();
  slider.grab();
  EXPECT_GT(slider.getSliderHandleLenthRate(), 0);
  EXPECT_LT(slider.getSliderHandleLenthRate(), 0.2);

  QSignalSpy changed(&slider, &QSlider::valueChanged), moved(&slider, &QSlider::sliderMoved);
  // Moves the handle but leaves the value behind, which is why no change is heard.
  slider.setSliderPosition(2000);
  EXPECT_EQ(changed.size(), 0);
  QTest::mouseClick(&slider, Qt::LeftButton, {}, {300, 10});
  ASSERT_EQ(changed.size(), 1);
  // 300 of 400 pixels is three quarters of 10000. The tolerance of 300 units, 12 pixels, leaves
  // room for the width of the handle.
  EXPECT_NEAR(slider.value(), 7500, 300);

  QTest::mousePress(&slider, Qt::LeftButton, {}, {300, 10});
  for (const int x : {250, 200}) {
    QMouseEvent move(QEvent::MouseMove, QPointF(x, 10), slider.mapToGlobal(QPointF(x, 10)), Qt::NoButton,
                     Qt::LeftButton, {});
    QCoreApplication::sendEvent(&slider, &move);
  }
  EXPECT_EQ(moved.size(), 2);
  // Still only the click from before: a drag changes the value when the button is released, not on
  // the way.
  EXPECT_EQ(changed.size(), 1);
  QTest::mouseRelease(&slider, Qt::LeftButton, {}, {200, 10});
  EXPECT_EQ(changed.size(), 2);
  EXPECT_NEAR(slider.value(), 5000, 300);

  slider.setSliderPosition(8000);  // as playing does
  // The value is still near 5000 here, so a result above 8000 shows that the key starts from the
  // position.
  QTest::keyClick(&slider, Qt::Key_PageUp);
  EXPECT_GT(slider.value(), 8000);
  slider.setSliderPosition(2000);
  TurnWheel(&slider, -120);
  EXPECT_LT(slider.value(), 2000);
  slider.setEnableMouseWheel(false);
  slider.setSliderPosition(2000);
  TurnWheel(&slider, -120);
  EXPECT_EQ(slider.sliderPosition(), 2000);
}

TEST(VRZEstimateBar, MarksWhereTheDiscEnds) {
  struct Case {
    int width, interval;
    double ratio;
    int limit;
  };
  // The limit is where the disc's capacity falls on the scale. One interval stands for 0.1 GB at
  // ratio 0.5 and for 0.2 GB at ratio 1: 47 * 10 = 470 and 42.5 * 10 = 425.
  for (const Case& c : {Case{528, 10, 0.5, 470}, {528, 10, 1, 425}, {721, 14, 0.5, 658}, {721, 14, 1, 595}}) {
    VRZEstimateBar bar;
    bar.setFixedSize(c.width, 26);
    bar.SetPixInterval(c.interval);
    bar.updateEstimateSize(1'000'000'000);  // before there is a scale
    bar.setRatio(c.ratio);
    const QImage picture = bar.grab().toImage();
    const auto red = [&](int x) { return picture.pixelColor(x, 20) == QColor(Qt::red); };
    // The mark is exactly three pixels wide and starts at the limit.
    EXPECT_TRUE(!red(c.limit - 1) && red(c.limit) && red(c.limit + 2) && !red(c.limit + 3)) << c.limit;
    const auto* fill = bar.findChild<QLabel*>("lblEstimate");
    const qint64 capacity = c.ratio < 1 ? 4'700'000'000 : 8'500'000'000;
    bar.updateEstimateSize(capacity);
    EXPECT_FALSE(fill->property("overfull").toBool());
    // A disc filled to the last byte still fits; one byte more doesn't.
    bar.updateEstimateSize(capacity + 1);
    EXPECT_TRUE(fill->property("overfull").toBool());
    // The largest size there is must neither overflow nor push the fill out of the bar.
    bar.updateEstimateSize(std::numeric_limits<qint64>::max());
    EXPECT_EQ(fill->width(), c.width);
  }
  VRZEstimateBar bar;
  bar.setRatio(0);
  bar.updateEstimateSize(1);
  EXPECT_EQ(bar.findChild<QLabel*>("lblEstimate")->width(), 0);
}

// Answers the colour dialog that is about to open; an invalid colour cancels it.
void whenAsked(const QColor& answer) {
  QTimer::singleShot(0, [answer] {
    auto* dialog = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    // The dialog starts at green although the list stands at white.
    EXPECT_EQ(dialog->currentColor(), QColor(Qt::green));
    dialog->setCurrentColor(answer);
    if (answer.isValid())
      dialog->accept();
    else
      dialog->reject();
  });
}

TEST(ColorListEditor, GrowsByTheColoursThatAreChosen) {
  ColorListEditor editor;
  // 17 colours and "More ..." as the last entry, at index 17.
  ASSERT_EQ(editor.count(), 18);
  EXPECT_EQ(editor.color(), QColor(Qt::white));
  EXPECT_EQ(editor.itemText(16), "Light gray");
  const int more = 17;

  whenAsked(QColor());
  editor.setCurrentIndex(more);
  EXPECT_EQ(editor.currentText(), "White");
  EXPECT_EQ(editor.count(), 18);

  QList<QColor> heard;
  // Listens to each index change, as inserting the new entry and selecting it may cause several.
  QObject::connect(&editor, &QComboBox::currentIndexChanged, [&] { heard << editor.color(); });
  const QColor olive(100, 110, 20);
  whenAsked(olive);
  editor.setCurrentIndex(more);
  EXPECT_EQ(editor.currentText(), "Custom color1");
  EXPECT_EQ(editor.currentIndex(), 17);
  for (const QColor& color : heard) EXPECT_EQ(color, olive);  // never an invalid one in between
  EXPECT_FALSE(heard.isEmpty());

  editor.setColor(QColor(255, 0, 0));
  EXPECT_EQ(editor.currentText(), "Red");
  editor.setColor(QColor(255, 0, 0, 128));  // not the same red
  EXPECT_EQ(editor.currentText(), "Custom color2");
  editor.setColor(olive);
  EXPECT_EQ(editor.currentText(), "Custom color1");
  // The 18 from the start and two custom ones: olive was found again, not added a third time. New
  // colours go in before "More ...", which moves from 17 to 19.
  EXPECT_EQ(editor.count(), 20);
  EXPECT_EQ(editor.itemText(19), "More ...");
}

}  // namespace
