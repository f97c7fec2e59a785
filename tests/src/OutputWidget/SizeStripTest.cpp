/*
 * Checks how much of a disc the strip says will be filled, and how its quality list takes a
 * number. The bit rate lives in the output manager given to the strip, so the tests set or read it
 * there and read the wording from the strip's child widgets.
 */
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>

#include "OutputWidget/VRZCalcOutputWidget.h"
#include "OutputWidget/VRZCustomDVDQualityDlg.h"
#include "ProjectMgr/CRZOutputMgr.h"

namespace {

TEST(SizeStrip, TellsHowFullTheDiscWillBe) {
  CRZOutputMgr output;
  VRZCalcOutputWidget strip;
  strip.SetOutputMgr(&output);
  struct Case {
    int kbits;
    double titles, menus;
    const char* button;
    const char* text;
  };
  // Sizes are decimal: 2000 kbit/s for 3660 s is 915M. 1000.999M is cut to 1000M, while 1001M
  // turns into 1G. 7500 counts as 7000: times 3601 s that is 3.15G, shown as 3.2G.
  for (const Case& c : std::initializer_list<Case>{
           {4000, 0, 0, "btnD5", "0M/4.7G"},
           {4000, 3600, 0, "btnD5", "1.8G/4.7G"},
           {2000, 3600, 60, "btnD5", "915M/4.7G"},
           {2000, 4003.996, 0, "btnD9", "1000M/8.5G"},
           {2000, 4004, 0, "btnD9", "1G/8.5G"},
           {12000, 3600, 0, "btnD5", "1.8G/4.7G"},  // no such quality
           {7500, 3601, 0, "btnD5", "3.2G/4.7G"},
       }) {
    output.SetOutputBitRate(c.kbits);
    strip.show();
    strip.slot_SourceDurationChanged(c.titles);
    strip.slot_MenuDurationChanged(c.menus);
    strip.findChild<QAbstractButton*>(c.button)->click();
    EXPECT_EQ(strip.findChild<QLabel*>("lblSize")->text().toStdString(), c.text);
    // show() does nothing to a visible widget, so the next case needs it hidden.
    strip.hide();
  }
  EXPECT_EQ(output.GetOutputBitRate(), 7000);
}

TEST(SizeStrip, TakesAQualityOfTheUsersOwn) {
  CRZOutputMgr output;
  output.SetOutputBitRate(6000);
  VRZCalcOutputWidget strip;
  strip.SetOutputMgr(&output);
  strip.show();
  auto* list = strip.findChild<QComboBox*>("cbxQuality");
  const auto customize = [&](const char* number) {
    // The dialog is modal and blocks the emit below; the timer fires inside its event loop.
    QTimer::singleShot(50, [number] {
      auto* dialog = qobject_cast<VRZCustomDVDQualityDlg*>(QApplication::activeModalWidget());
      dialog->findChild<QLineEdit*>()->setText(number);
      dialog->accept();
      // A refused number leaves the dialog open, and the emit would never return.
      if (dialog->isVisible()) dialog->reject();
    });
    // Setting the index from code does not emit activated, so that follows by hand.
    list->setCurrentIndex(3);
    emit list->activated(3);
    return list->currentText().toStdString() + ", " + std::to_string(output.GetOutputBitRate());
  };
  EXPECT_EQ(customize("5"), "5 Mbps, 5000");
  EXPECT_EQ(customize("1"), "5 Mbps, 5000");  // too little
  EXPECT_EQ(customize("7"), "7 Mbps, 7000");
  EXPECT_EQ(list->count(), 5);
  EXPECT_EQ(customize("4"), "Normal Quality, 4000");
}

}  // namespace
