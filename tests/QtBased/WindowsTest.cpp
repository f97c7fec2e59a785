/*
 * Runs message boxes and dialogs for real and checks which keys and clicks close them, and with
 * what answer. A modal box blocks the test inside exec(), so what is to be done to it is queued
 * with whenOpen() before it opens. Other tests show their dialogs without blocking and send keys
 * either to a field or to the window, the latter to let Qt find the receiver itself. Much of it is
 * about Enter and Escape: the field or open list that is in use comes first, the window after it.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTest>
#include <QTextEdit>
#include <QTimer>

#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/widgets/VTimeEdit.h"
#include "QtBased/windows/CListKeyFilter.h"
#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/VPollingDialog.h"
#include "QtBased/windows/VRichMessageBox.h"

namespace {

using Buttons = QDialogButtonBox;

// Does something to the box that is about to open.
void whenOpen(std::function<void(VRichMessageBox*)> act) {
  // The timer fires inside the box's own event loop, after a delay that gives it time to appear
  // and take the focus.
  QTimer::singleShot(50, [act] { act(qobject_cast<VRichMessageBox*>(QApplication::activeModalWidget())); });
}

void press(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }

TEST(VRichMessageBox, AnswersByButtonKeyAndCross) {
  struct Case {
    const char* what;
    Buttons::StandardButtons buttons;
    Buttons::StandardButton main;
    std::function<void(VRichMessageBox*)> act;
    int result;
    bool answered;
  };
  // The result alone can't tell No from a box that was dismissed, as both give 0; only
  // wasAnswered() can.
  const Case cases[] = {
      {"Enter gives the default answer", Buttons::Yes | Buttons::No, Buttons::No,
       [](auto*) { press(Qt::Key_Return); }, 0, true},
      {"Enter on OK", Buttons::Ok | Buttons::Cancel, Buttons::Ok, [](auto*) { press(Qt::Key_Enter); }, 1,
       true},
      {"Yes", Buttons::Yes | Buttons::No, Buttons::No, [](auto* box) { box->button(Buttons::Yes)->click(); },
       1, true},
      {"Escape", Buttons::Yes | Buttons::No, Buttons::Yes, [](auto*) { press(Qt::Key_Escape); }, 0, false},
      {"closed", Buttons::Ok, Buttons::Ok, [](auto* box) { box->close(); }, 0, false},
  };
  VRichMessageBox box;  // one box for all: it can be shown again
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    box.SetStandardButtons(c.buttons);
    box.SetDefaultButton(c.main);
    box.SetCaption(c.what);
    whenOpen(c.act);
    EXPECT_EQ(box.exec(), c.result);
    // Has to be set afresh by each run: the box is reused, and the last two cases follow three
    // that were answered.
    EXPECT_EQ(box.wasAnswered(), c.answered);
  }
}

TEST(VRichMessageBox, YesAndNoKeepTheirPlaces) {
  // Making a button the default must not reorder the row: Yes stays to the left in both cases.
  for (const auto main : {Buttons::Yes, Buttons::No}) {
    VRichMessageBox box(nullptr, Buttons::Yes | Buttons::No);
    box.SetDefaultButton(main);
    box.show();
    EXPECT_LT(box.button(Buttons::Yes)->x(), box.button(Buttons::No)->x());
  }
}

TEST(VRichMessageBox, GrowsWithItsText) {
  VRichMessageBox box;
  box.SetCaption("Short.");
  box.show();
  const QSize small = box.size();
  for (const char* part :
       {"A long text wraps and makes the box higher. ", "So_does_the_long_name_of_a_film_"}) {
    box.SetCaption(QString(part).repeated(20));
    EXPECT_GT(box.height(), small.height() + 50);
    EXPECT_GE(box.width(), small.width());
    EXPECT_LE(box.width(), 560);
  }
  // Each letter here is an e and a separate accent. A break (U+200B) put between the two would
  // tear them apart.
  box.SetCaption(QString(u8"e\u0301").repeated(40));
  EXPECT_FALSE(box.findChild<QLabel*>("lblCaption")->text().contains(u"\u200B\u0301")) << "a loose accent";
}

TEST(ConfirmMessageBox, RemembersOnlyWhatAButtonSaid) {
  const auto ask = [](std::function<void(VRichMessageBox*)> act) {
    // Without an act no timer is set, so that call has to return without opening a box.
    if (act) whenOpen(act);
    return ExecVarAttrConfirmMessageBox("Answer", "Show", "Sure?", Buttons::Yes, Buttons::No,
                                        QMessageBox::Warning, Buttons::No);
  };
  const auto shown = [] { return CAppVariableInfo::GetInstance()->GetInfoValue("Show", true).toBool(); };

  EXPECT_FALSE(ask([](auto* box) {
    box->checkBox()->setChecked(true);
    // With the tick set only Yes can be chosen, so a No is never what gets remembered.
    EXPECT_FALSE(box->button(Buttons::No)->isEnabled());
    box->close();
  }));
  EXPECT_TRUE(shown()) << "closing the window silenced the question";

  EXPECT_TRUE(ask([](auto* box) {
    box->checkBox()->setChecked(true);
    box->button(Buttons::Yes)->click();
  }));
  EXPECT_FALSE(shown());
  // Relies on the Yes stored just before: the answer now comes from the settings.
  EXPECT_TRUE(ask(nullptr));  // a box would wait for ever
}

TEST(VBaseDialog, KeepsEnterForItsFieldsAndLetsRejectRefuse) {
  struct Dialog : VBaseDialog {
    // Refuses to close and only counts, so the dialog must stay open whichever way it is asked to
    // go.
    void reject() override { ++rejected; }
    int rejected = 0;
  } dialog;
  auto* field = new QLineEdit(dialog.getContentWidget());
  auto* button = new QPushButton(dialog.getContentWidget());
  button->setDefault(true);
  int clicks = 0;
  QObject::connect(button, &QPushButton::clicked, [&] { ++clicks; });
  // setWindowTitle isn't virtual, so called through QWidget it is Qt's own, and the label has to
  // follow the window's title by itself.
  static_cast<QWidget&>(dialog).setWindowTitle("Choose Stream");
  dialog.show();
  EXPECT_EQ(dialog.findChild<QLabel*>("lblWindowTitle")->text(), "Choose Stream");

  QTest::keyClick(field, Qt::Key_Return);
  EXPECT_EQ(clicks, 0);
  EXPECT_TRUE(dialog.isVisible());
  dialog.findChild<QToolButton*>("btnClose")->click();
  QTest::keyClick(field, Qt::Key_Escape);
  // One from the cross and one from Escape: both have to go through reject().
  EXPECT_EQ(dialog.rejected, 2);
  EXPECT_TRUE(dialog.isVisible());
}

TEST(VBaseDialog, OpensWithTheSameMainButtonAfterACancel) {
  VBaseDialog dialog;
  auto* box = new Buttons(Buttons::Ok | Buttons::Cancel, dialog.getContentWidget());
  QObject::connect(box, &Buttons::rejected, &dialog, &QDialog::reject);
  for (const char* time : {"first", "second"}) {
    dialog.show();
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    EXPECT_TRUE(box->button(Buttons::Ok)->isDefault()) << time;
    // In a dialog the focus makes a push button the default one. Cancel is therefore the main
    // button when the dialog closes, and OK must be so again when it is next shown.
    box->button(Buttons::Cancel)->setFocus();
    box->button(Buttons::Cancel)->click();
  }
}

TEST(VPollingDialog, EscapeFirstEndsWhatIsTypedAndKeepsIt) {
  struct Dialog : VPollingDialog {
    // An hour between polls keeps the timer out of the test.
    Dialog() : VPollingDialog(nullptr, std::chrono::hours(1)) {}
    void ReTranslate() override {}
    void slot_timer_trigger() override {}
  } dialog;
  // Declared after the dialog, so it is destroyed first and leaves its parent. The other way round
  // the dialog would delete an object on the stack.
  QPushButton play(&dialog);
  QLineEdit elsewhere;
  QComboBox list(&dialog);
  list.setEditable(true);
  const auto go = [](QWidget* to) {
    // Shows the window again, too, if an Escape has closed it before.
    to->window()->show();
    to->activateWindow();
    to->setFocus();
    EXPECT_TRUE(QTest::qWaitFor([=] { return to->hasFocus(); }, 30000));
  };
  const auto escapes = [&] {
    // Sent to the window, not to the field, so that it takes the way of a real key.
    QTest::keyClick(dialog.windowHandle(), Qt::Key_Escape);
    return !dialog.isVisible();
  };
  const struct {
    QWidget* field;
    const char *value, *typed;
  } cases[] = {
      {new QLineEdit(&dialog), "text", "5"},
      {new QTextEdit(&dialog), "plainText", "5"},
      {new QSpinBox(&dialog), "value", "50"},
      {&list, "currentText", "5"},
      {new VTimeEdit(&dialog), "time", "05:00:00.000"},
  };
  for (const auto& [field, value, typed] : cases) {
    go(field);
    QTest::keyClick(field, Qt::Key_5);
    // A visit to another window must not make the dialog forget that something was typed.
    go(&elsewhere);
    go(field);
    EXPECT_FALSE(escapes()) << value;
    EXPECT_FALSE(field->hasFocus()) << value;
    EXPECT_EQ(field->property(value).toString().toStdString(), typed);
    EXPECT_TRUE(escapes()) << value << ": the field was left";

    go(field);
    EXPECT_TRUE(escapes()) << value << ": nothing was typed";
    go(field);
    QTest::keyClick(field, Qt::Key_End);
    QTest::keyClick(field, Qt::Key_Backspace);
    // Nor must a visit to another widget of the same dialog, and deleting counts as typing.
    go(&play);
    go(field);
    EXPECT_FALSE(escapes()) << value << ": that would be lost, too";
  }
}

// As on Wayland, the window behind gets the keys, and Qt asks the open list first.
TEST(CListKeyFilter, TheKeyThatClosesAListLeavesTheWindowOpen) {
  CListKeyFilter filter;
  qApp->installEventFilter(&filter);
  QDialog dialog;
  QComboBox list(&dialog);
  list.addItems({"none", "grey"});
  QPushButton ok("OK", &dialog);
  QObject::connect(&ok, &QPushButton::clicked, &dialog, &QDialog::accept);
  dialog.show();
  for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return}) {
    list.showPopup();
    ASSERT_TRUE(QApplication::activePopupWidget());
    // Goes to the dialog although the list is open. The first key may close only the list; the
    // same key again reaches the dialog, where Escape rejects and Return presses OK.
    QTest::keyClick(dialog.windowHandle(), key);
    EXPECT_FALSE(QApplication::activePopupWidget());
    EXPECT_TRUE(dialog.isVisible());
    QTest::keyClick(dialog.windowHandle(), key);
    EXPECT_FALSE(dialog.isVisible()) << "the next one is the window's";
    dialog.show();
  }

  QObject::connect(&list, &QComboBox::activated, [] {
    QDialog asks;
    // This Escape passes through the filter while the Return that chose the entry is still being
    // handled, and that Return must not reach the window's OK afterwards.
    QTimer::singleShot(0, [&] { QTest::keyClick(asks.windowHandle(), Qt::Key_Escape); });
    asks.exec();
  });
  list.showPopup();
  QTest::keyClick(dialog.windowHandle(), Qt::Key_Return);
  EXPECT_TRUE(dialog.isVisible()) << "nor is one whose choice was asked about in between";
}

}  // namespace
