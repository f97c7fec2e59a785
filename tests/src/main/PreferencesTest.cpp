/*
 * Works the preferences dialog and the About box as a user does and compares the stored settings
 * with what was chosen. The settings are one object for the whole process, so the tests write the
 * values they start from before a dialog opens. An open preferences dialog holds up the call that
 * opened it; the user's part is therefore handed over beforehand, to a timer or to Person::Uses.
 */
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSpinBox>
#include <QTimer>

#include "Components/StoredChoices.h"
#include "FakeCredentialStore.h"
#include "PreferenceWidget/VRZPreferenceDlg.h"
#include "PreferenceWidget/VRZPreferenceGeneral.h"
#include "ProjectData/CRZSourceData.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/AboutDialog.h"
#include "main/RZMainWindow.h"
#include "src/OutputWidget/User.h"
#include "src/walk/Person.h"

namespace {

TEST(Preferences, CountOnlyWhenConfirmed) {
  CAppVariableInfo& settings = *CAppVariableInfo::GetInstance();
  // The start has to differ from what is chosen later: policy 0 keeps the number field disabled,
  // and 3 is not the 5 that is entered below.
  settings.SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_POLICY, 0);
  settings.SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT, 3);
  CRZSourceData data;
  CRZTitleItem* title = data.CreateNewTitleItem(-1);
  VRZPreferenceDlg dialog;
  dialog.AddPage(new VRZPreferenceGeneral(&data));
  // Both rounds do the same up to the last button. The second finds the number field disabled
  // again, so nothing of the cancelled choice may stay in the page.
  const auto choose = [&](QDialogButtonBox::StandardButton answer) {
    // Started before exec(), whose event loop lets the timer fire while the dialog is the active
    // modal widget.
    QTimer::singleShot(50, [answer] {
      const QWidget* box = QApplication::activeModalWidget();
      EXPECT_FALSE(box->findChild<QSpinBox*>()->isEnabled());
      box->findChild<QAbstractButton*>("rbtnInsertEvenly")->click();
      box->findChild<QSpinBox*>()->setValue(5);
      box->findChild<QDialogButtonBox*>()->button(answer)->click();
    });
    dialog.exec();
  };
  choose(QDialogButtonBox::Cancel);
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT).toInt(), 3);
  EXPECT_EQ(title->GetGenerateChapterPolicy(), e_ChapterPerChild);
  choose(QDialogButtonBox::Ok);
  // Inserting evenly is stored as 2. The title was there before the dialog, and it has to take the
  // new choice as well.
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_POLICY).toInt(), 2);
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT).toInt(), 5);
  EXPECT_EQ(title->GetGenerateChapterPolicy(), e_ChaptersEvenly);
  EXPECT_EQ(title->GetGenerateChapterCount(), 5);
}

TEST(Preferences, AreOpenedChangedAndStoredFromTheWindow) {
  std::promise<void> keyring;
  // The store gives no answer until the promise is kept, so the dialog first opens without knowing
  // whether there is a key.
  fakeCredentials.silence = keyring.get_future();
  fakeCredentials.locked = true;
  CAppVariableInfo& settings = *CAppVariableInfo::GetInstance();
  // Switched off so that the reset button has something to switch on again.
  settings.SetInfoValue(STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CHANGE_MENU_TEMPLATE_MSGBOX, false);
  RZMainWindow window{CreateProductPlatform()};
  window.run();
  const auto use = [&](const std::function<void(VRZPreferenceDlg*)>& hands) {
    Person::Uses<VRZPreferenceDlg>([&] { window.findChild<QAction*>("actPreference")->trigger(); }, hands);
  };
  const auto open = [](VRZPreferenceDlg* dialog, const char* page) {
    auto* names = Person::Finds<QListWidget>(dialog, "lstPageNames");
    // The click goes to the viewport, because visualItemRect() answers in its coordinates and it
    // is the viewport that gets a view's mouse events.
    Person::Clicks(names->viewport(),
                   names->visualItemRect(names->findItems(page, Qt::MatchExactly).value(0)).center());
  };
  // One Ok is for the message after the reset, the other for the warning that the key won't be
  // kept.
  User user({QDialogButtonBox::Ok, QDialogButtonBox::Ok});
  use([&](VRZPreferenceDlg* dialog) {
    EXPECT_FALSE(dialog->findChild<QWidget*>("edtTivo")->isEnabled()) << "there may be a key already";
    // Now the store may answer; the field has to be enabled by the time it is clicked below.
    keyring.set_value();
    Person::Clicks(dialog, "btnResetHint");
    open(dialog, "Convert");
    Person::Clicks(dialog, "rbtnLeastCores");
    Person::Finds<QComboBox>(dialog, "cbxMaxProcesses")->setCurrentText("3");
    open(dialog, "Tivo");
    Person::Clicks(dialog, "edtTivo");
    Person::Types("0123456789");
    Person::Answers(dialog, QDialogButtonBox::Ok);
  });
  EXPECT_EQ(ReadConvertChoice().tasks, 3);
  // The choice of the least cores is stored as -1, which is a mark and not a number of cores.
  EXPECT_EQ(ReadConvertChoice().cores, -1);
  // The locked store doesn't keep the key from being used until the program ends.
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY).toString(), "0123456789");
  EXPECT_TRUE(
      settings.GetInfoValue(STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CHANGE_MENU_TEMPLATE_MSGBOX).toBool());
  EXPECT_EQ(user.said.value(0), "Reset succeeded!");
  EXPECT_TRUE(user.said.value(1).endsWith("It will be forgotten when the program ends."));
  // The dialog is opened again to see that it shows the stored choice; Cancel leaves it as it is.
  use([&](VRZPreferenceDlg* dialog) {
    EXPECT_TRUE(dialog->findChild<QAbstractButton*>("rbtnLeastCores")->isChecked());
    EXPECT_EQ(dialog->findChild<QComboBox*>("cbxMaxProcesses")->currentText(), "3");
    Person::Answers(dialog, QDialogButtonBox::Cancel);
  });
}

TEST(About, SaysWhatThisIsUntilItIsClicked) {
  RZMainWindow window{CreateProductPlatform()};
  window.run();
  // A second round shows that the click which closes the box doesn't keep it from opening again.
  for (int time = 0; time < 2; ++time) {
    window.findChild<QAction*>("actAbout")->trigger();
    auto* about = window.findChild<AboutDialog*>();
    ASSERT_TRUE(about && about->isVisible());
    EXPECT_EQ(about->findChild<QLabel*>("lblProduct")->text(), QApplication::applicationName());
    Person::Clicks(about, about->rect().center());
    EXPECT_FALSE(about->isVisible());
  }
}

}  // namespace
