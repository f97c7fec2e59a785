/*
 * Plays the DVD preview in the main window while other things happen to the project: imports,
 * changes of page or template, removed titles and a minimised window. A test imports a clip of
 * three seconds, visits the preview page and then checks the player's state after each
 * disturbance. Whatever takes pages or films away has to stop the player first, and the preview
 * and the main player must not both hold a title's source.
 */
#include <QAbstractButton>
#include <QProgressDialog>
#include <QTest>
#include <random>

#include "MenuEditWidget/styles/VRZMenuStyleWidget.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/VRZMainPlayer.h"
#include "Preview/dvd/VRZDVDPreviewPlayer.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"
#include "main/RZMainWindow.h"
#include "platform/media/import/Clips.h"

namespace {

class PreviewPage : public testing::Test {
 protected:
  PreviewPage() { window.run(); }

  // Runs the event loop while it waits and returns as soon as the condition holds, or false after
  // a minute.
  static bool Soon(auto condition) { return QTest::qWaitFor(condition, 60000); }
  void Click(const char* name) { window.findChild<QAbstractButton*>(name)->click(); }
  // Looked up at each call, for it can be null as long as the window has no preview; Import()
  // allows for that.
  VRZDVDPreviewPlayer* Player() { return window.findChild<VRZDVDPreviewPlayer*>(); }

  void Import() {
    const qsizetype before = tree->AllRows().size();
    list->slot_addFiles({MakeClip("three.mp4", "-f lavfi -i testsrc2=s=160x120:r=25:d=3").c_str()});
    // Asked before the event loop runs again, so slot_addFiles() itself has to stop the preview.
    if (Player()) {
      EXPECT_EQ(Player()->GetState(), e_PreviewStopped);
    }
    // The count alone could be reached too early: in an empty list a title comes along with the
    // film. So the last row must have a parent, which makes it a film, and the progress must be
    // gone.
    ASSERT_TRUE(Soon([&] {
      return tree->AllRows().size() > before && tree->AllRows().back()->parent() &&
             window.findChild<QProgressDialog*>()->isHidden();
    }));
  }
  void Visit() {
    Click("btnPreviewPage");
    ASSERT_TRUE(Soon([&] { return Player()->GetState() != e_PreviewStopped; }));
  }
  // All pages are built anew.
  void ChooseTemplate() {
    Click("btnMenuPage");
    auto* templates = window.findChild<VRZMenuStyleWidget*>();
    SinglePatternID* current = nullptr;
    // The receiver fills in the pointer while the signal is being sent. The same style is then
    // chosen again, which is enough to have the pages replaced.
    emit templates->signal_queryCurStyle(&current);
    emit templates->signal_switchStyle(*current);
  }

  RZMainWindow window{CreateProductPlatform()};
  // Both are found before run() is called, since members are initialised ahead of the
  // constructor's body, and both need the window declared above them.
  VRZSourceDataWidget* const list = window.findChild<VRZSourceDataWidget*>();
  VRZSourceTreeWidget* const tree = window.findChild<VRZSourceTreeWidget*>();
};

TEST_F(PreviewPage, PlaysWhileItIsTheOneOnShow) {
  Import();
  Visit();
  // This import stops the running preview, which then has to come back to the main menu without
  // another visit.
  Import();
  EXPECT_TRUE(Soon([&] { return Player()->GetState() == e_PreviewMainMenu; }));
  EXPECT_FALSE(window.findChild<VRZMainPlayer*>()->GetEnablePlayer()) << "it would take the title's source";

  // On the title page a player that went on can be told from one that started over, as that would
  // show the main menu.
  Player()->menuEvent_SearchTitle();
  window.showMinimized();
  QTest::qWait(150);
  window.showNormal();
  QTest::qWait(150);
  EXPECT_EQ(Player()->GetState(), e_PreviewTitlePage);

  Click("btnSourcePage");
  tree->setCurrentItem(tree->AllRows().back());
  EXPECT_TRUE(Soon([&] { return window.findChild<VRZMainPlayer*>()->GetEnablePlayer(); }));
  EXPECT_EQ(Player()->GetState(), e_PreviewStopped);

  Import();
  Visit();
  EXPECT_FALSE(window.findChild<VRZMainPlayer*>()->GetEnablePlayer());
}

// A quick hand is there before the player stops by itself.
TEST_F(PreviewPage, LetsGoOfPagesBeforeTheyAreFreed) {
  Import();
  Visit();
  ChooseTemplate();
  // Delivers queued calls and nothing else, so neither a timer nor a deferred deletion gets the
  // chance to come first.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
  EXPECT_EQ(Player()->GetState(), e_PreviewStopped);
}

// For the sanitizers; --gtest_repeat walks other ways.
TEST_F(PreviewPage, SurvivesWhateverHappensWhileItPlays) {
  // The fixed seed makes the first run the same each time; being static, the generator goes on
  // from there when the test is repeated in one process.
  static std::mt19937 random(16);
  for (int round = 0; round < 25; ++round) {
    // Removing picks row 0 or 1, so there have to be two rows; earlier rounds may have left fewer.
    if (tree->AllRows().size() < 2) Import();
    Visit();
    for (unsigned presses = random() % 4; presses > 0; --presses) {
      // Two times out of three the cursor moves on first, so different buttons get pressed.
      if (random() % 3) Player()->toDoMove(CButtonCursor::e_Right);
      Player()->PressEnter();
      QTest::qWait(int(random() % 60));
    }
    switch (random() % 6) {
      case 0:
        window.showMinimized();
        QTest::qWait(int(random() % 100));
        window.showNormal();
        break;
      case 1:
        Import();
        break;
      case 2:
        Click("btnSourcePage");
        emit list->signal_removeSouItems({tree->AllRows()[random() % 2]->GetSourcItem()});
        EXPECT_EQ(Player()->GetState(), e_PreviewStopped);
        break;
      case 3:
        Click("btnSourcePage");
        emit list->signal_clearAllTitles();
        EXPECT_EQ(Player()->GetState(), e_PreviewStopped);
        break;
      case 4:
        ChooseTemplate();
        break;
      default:
        Click("btnSourcePage");
    }
    QTest::qWait(int(random() % 100));
  }
}

}  // namespace
