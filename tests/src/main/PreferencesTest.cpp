#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QSpinBox>
#include <QTimer>

#include "PreferenceWidget/VRZPreferenceDlg.h"
#include "PreferenceWidget/VRZPreferenceGeneral.h"
#include "ProjectData/CRZSourceData.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

namespace {

TEST(Preferences, CountOnlyWhenConfirmed) {
  CAppVariableInfo& settings = *CAppVariableInfo::GetInstance();
  settings.SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_POLICY, 0);
  settings.SetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT, 3);
  CRZSourceData data;
  CRZTitleItem* title = data.CreateNewTitleItem(-1);
  VRZPreferenceDlg dialog;
  dialog.AddPage(new VRZPreferenceGeneral(&data));
  const auto choose = [&](QDialogButtonBox::StandardButton answer) {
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
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_POLICY).toInt(), 2);
  EXPECT_EQ(settings.GetInfoValue(STR_APPVARINFO_CHAPTER_GENERATION_COUNT).toInt(), 5);
  EXPECT_EQ(title->GetGenerateChapterPolicy(), e_ChaptersEvenly);
  EXPECT_EQ(title->GetGenerateChapterCount(), 5);
}

}  // namespace
