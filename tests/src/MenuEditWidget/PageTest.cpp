/*
 * Tests what the menu page does when its tree, tools, template strip and editing view are used.
 * Each test builds a project from a script, acts on it through MenuUser, and checks the rows of
 * the tree, the project's data, the state of the widgets or the drawn picture. Comparing pictures
 * means drawing a menu twice, once from the editor and once straight from the menu data, so a
 * stale page shows up as a difference. The last test crosses a table of project changes with two
 * kinds of page.
 */
#include <QLabel>
#include <QScrollBar>
#include <QSpinBox>
#include <QTabBar>

#include "MenuUser.h"
#include "Wheel.h"

namespace {

using Elem = CRZMenuVisibleElem;

// Goes through the switches in one long session, so each step starts from what the one before left
// behind.
TEST(MenuStructure, FollowsItsSwitchesAndTellsTheDisc) {
  MenuUser user("film; chapters even 2");
  EXPECT_EQ(user.Rows(), "Main Menu*, Title Page1, Title1, Chapter Page1, Chapter1, Chapter2");
  QTest::mouseClick(user.tree->viewport(), Qt::LeftButton, {}, {50, 400});
  EXPECT_THAT(user.Rows(), testing::StartsWith("Main Menu*")) << "after a click below the rows";
  user.Pick("Chapter2");
  // The selected chapter row vanishes with its level, and the selection has to fall back to the
  // title it belonged to.
  user.Use("btnDisableChapter");
  EXPECT_EQ(user.Rows(), "Main Menu, Title Page1, Title1*");
  EXPECT_EQ(user.output.GetMenuMode(), e_TitleMenus);
  EXPECT_TRUE(
      user.ItemOf<VRZMenuPicItem>(user.menus.GetTitleContentNode("Title1")->GetNodeViewElem())->isSelected());

  user.Use("cbxEnableInstrution");
  user.Pick("Remark Menu");
  // Switched off while its own row is selected, so the selection must move to the main menu.
  user.Use("cbxEnableInstrution");
  EXPECT_EQ(user.Rows(), "Main Menu*, Title Page1, Title1");
  // This third press leaves the menu switched on, so the comparison below covers a main menu that
  // has just gained a button.
  user.Use("cbxEnableInstrution");
  EXPECT_EQ(EditorView(*user.editor), EditorView(*user.menus.GetMainMenu())) << "with its new button";

  user.ChooseTemplate("No Menu");
  EXPECT_EQ(user.Rows(), "");
  EXPECT_EQ(user.output.GetMenuMode(), e_WithoutMenus);
  // Pressed while there are no menus at all. The choice must be kept until Matinee brings them
  // back, this time with the chapter level.
  user.Use("btnEnableChapter");
  user.ChooseTemplate("Matinee");
  EXPECT_THAT(user.Rows(), testing::StartsWith("Main Menu*, Title Page1, Title1, Chapter Page1"));
  EXPECT_EQ(user.output.GetMenuMode(), e_TitleAndChapterMenus);
  EXPECT_STREQ(user.project.Project().templates.getCurMenuStyleID()->id, "matinee");
}

// The title is derived from the selected row: a title or chapter row means its own title, a title
// page its first one, and the main menu the first of the project. Second's Chapter1 is the second
// match in the tree, hence the 1.
TEST(MenuStructure, MakesChaptersForTheTitleThatIsMeant) {
  MenuUser user("film; title Second; film");
  const struct {
    const char* row;
    int which;
    const char* title;
  } cases[] = {{"Main Menu", 0, "Title1"},
               {"Title Page1", 0, "Title1"},
               {"Second", 0, "Second"},
               {"Chapter1", 1, "Second"}};
  const auto isFor = [](const char* title) {
    return [=](QDialog& dialog) { EXPECT_EQ(dialog.findChild<QLabel*>("lblTitleName")->text(), title); };
  };
  for (const auto& c : cases) {
    user.Pick(c.row, c.which);
    // Leaving by Cancel keeps the project unchanged, so the cases do not influence one another.
    user.Use("btnCreateChapter", isFor(c.title), QDialogButtonBox::Cancel);
  }

  // With the main menu selected the tool would mean Title1, as the first case shows. Only the row
  // under the mouse can therefore lead to Second below.
  user.Pick("Main Menu");
  const auto* second = user.tree->findItems("Second", Qt::MatchRecursive).at(0);
  const auto chooseInItsMenu = [&] {
    const QPoint row = user.tree->visualItemRect(second).center();
    // Sent to the window and not to the tree, because Qt makes the context menu event while it
    // handles a window's mouse events; a click sent straight to a widget gives none.
    QTest::mouseClick(user.page->windowHandle(), Qt::RightButton, {},
                      user.tree->viewport()->mapTo(user.page, row));
    QWidget* menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    // Down marks the first entry of the menu and Return triggers it.
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return}) QTest::keyClick(menu, key);
  };
  user.Use(chooseInItsMenu, isFor("Second"), QDialogButtonBox::Cancel);
}

// The clip is 3 s of red and then 5 s of blue. Two even chapters of these 8 s start at 0 and 4 s,
// so the second picture has to be blue.
TEST(MenuStructure, ShowsNewChaptersAsTheirPicturesCome) {
  MenuUser user("import " + MakeClip("turns-blue.mp4",
                                     "-f lavfi -i color=red:s=160x120:d=3 -f lavfi -i "
                                     "color=blue:s=160x120:d=5 -filter_complex concat=n=2"));
  user.Pick("Chapter1");
  user.Use("btnCreateChapter", [](QDialog& dialog) {
    const User asked({QDialogButtonBox::Yes});
    dialog.findChild<QSpinBox*>("spbChapterCount")->setValue(2);
    for (const char* name : {"rbtnInsertEvenly", "btnInsertEvenly"})
      dialog.findChild<QAbstractButton*>(name)->click();
  });
  // The selected Chapter1 row belonged to a page that was replaced, and the selection is now on
  // the title page.
  EXPECT_THAT(user.Rows(),
              testing::StartsWith("Main Menu, Title Page1*, Title1, Chapter Page1, Chapter1, Chapter2"));
  user.Pick("Chapter Page1");
  const Elem* last =
      user.menus.GetTitleContentNode("Title1")->GetChildMenu(0)->GetContentNode(-1)->GetNodeViewElem();
  // The picture arrives some time after the dialog has closed, so the editor is drawn again and
  // again until the middle of the button turns blue, for 20 s at most.
  EXPECT_TRUE(QTest::qWaitFor(
      [&] {
        const QColor seen = EditorView(*user.editor).pixelColor(user.Middle(last).toPoint());
        return seen.blue() > 200 && seen.red() < 50;
      },
      20000));
}

TEST(MenuStructure, SetsHowTheDiscPlays) {
  MenuUser user("film");
  // Run twice, first with Cancel and then with OK. The check at its start shows in the second run
  // that the cancelled choices were not kept.
  const auto choose = [](QDialog& dialog) {
    EXPECT_TRUE(dialog.findChild<QAbstractButton*>("rbtnPlaybackSingle")->isChecked());
    for (const char* name : {"rbtnStartFirstTitle", "rbtnLoopAllTitles", "cbxOptimize"})
      dialog.findChild<QAbstractButton*>(name)->click();
  };
  user.Use("btnPlaybackOption", choose, QDialogButtonBox::Cancel);
  user.Use("btnPlaybackOption", choose);
  EXPECT_EQ(user.output.GetFirstNavMode(), e_StartWithFirstTitle);
  EXPECT_EQ(user.output.GetPlayBackMode(), e_LoopAllTitles);
  EXPECT_EQ(user.output.GetOptimizeMode(), e_NeverOptimize);
}

TEST(MenuStyles, AreOfferedForTheSelectedButton) {
  MenuUser user("film");
  // Gives the label of the current tab followed by the number of tabs, so "Frame2" means that
  // Frame is in front and there are two.
  const auto tabs = [&] {
    return user.tabs->tabText(user.tabs->currentIndex()) + QString::number(user.tabs->count());
  };
  EXPECT_EQ(tabs(), "Menu Templates1");
  user.Pick("Title1");
  EXPECT_EQ(tabs(), "Frame2");
  auto* up = static_cast<CRZMenuButton*>(user.menus.GetTitleMenu(0)->GetVisibleElems(Elem::e_Button).at(0));
  user.Click(user.Middle(up));
  EXPECT_EQ(tabs(), "Button2");
  // Column 1 of the strip has to match entry 1 of the style list read below. Both the data and the
  // item on the page must have taken over its pictures.
  user.ChooseCell(user.page->GetButtonStyleWidget(), 1);
  const auto* style = user.project.Project().templates.GetSwitchBtnStyles(e_UpOneLevel).at(1)->GetBtnInfo();
  EXPECT_EQ(up->GetButtonPictures()->GetFGHoverPicData()->GetPicPath(), style->hover);
  EXPECT_EQ(user.ItemOf<VRZMenuPicItem>(up)->GetPicFile(), style->bg);
  // A click on a bare spot of the page drops the selection, and the tab for buttons goes with it.
  user.Click({700, 5});
  EXPECT_EQ(tabs(), "Menu Templates1");
}

// With room for two cells the strip begins at column 2. With room for four it must go back to
// column 0, as no scrolling is needed to show the current template, and with five there is nothing
// left to scroll.
TEST(MenuStyles, AreScrolledNoFurtherThanTheCurrentOneNeeds) {
  MenuUser user("template stillwater; film");
  const int cell = user.templates->getItemWidth();
  user.templates->setFixedWidth(2 * cell + 10);
  user.templates->scrollTo(user.templates->currentIndex());
  EXPECT_EQ(user.templates->columnAt(0), 2);
  EXPECT_TRUE(user.templates->horizontalScrollBar()->isEnabled());
  user.templates->setFixedWidth(4 * cell + 10);
  EXPECT_EQ(user.templates->columnAt(0), 0);
  user.templates->setFixedWidth(5 * cell + 10);
  EXPECT_FALSE(user.templates->horizontalScrollBar()->isEnabled()) << "there is nothing to scroll";
}

TEST(MenuStyles, GoByWithTheWheelAndAreGoneThroughWithTheArrows) {
  MenuUser user("film");
  VRZMenuStyleWidget* strip = user.templates;
  strip->setFixedWidth(2 * strip->getItemWidth() + 10);
  strip->setCurrentCell(0, 0);
  const auto turn = [&](int notches) {
    // Qt counts 120 units for one notch of a wheel. A negative turn moves the strip on by one
    // cell, and the result is the leftmost column in view.
    TurnWheel(strip->viewport(), 120 * notches);
    return strip->columnAt(0);
  };
  EXPECT_EQ(turn(-1), 1);
  EXPECT_EQ(turn(-1), 2);
  EXPECT_EQ(turn(1), 1);
  // The first Right leads to column 1, which also shows that the wheel moved only the view and
  // left the current cell at 0. After each key the whole cell must be visible, not just part of
  // it.
  for (int cell = 1; cell < 4; ++cell) {
    QTest::keyClick(strip, Qt::Key_Right);
    EXPECT_EQ(strip->currentColumn(), cell);
    EXPECT_TRUE(strip->viewport()->rect().contains(strip->visualItemRect(strip->currentItem())));
  }
  QTest::keyClick(strip, Qt::Key_Left);
  EXPECT_EQ(strip->currentColumn(), 2);
}

TEST(MenuStyles, TakeTheFontPanelAwayWhenTheirTabsAreClicked) {
  MenuUser user("film");
  const CRZMenuText* text = user.AddText(user.menus.GetMainMenu());
  user.Click(user.Inside(text));
  ASSERT_TRUE(user.fontPanel->isVisible());
  // Clicked with the mouse on the tab bar, since setCurrentIndex would do nothing for a tab that
  // is already in front.
  QTest::mouseClick(user.tabs->tabBar(), Qt::LeftButton, {}, user.tabs->tabBar()->tabRect(0).center());
  EXPECT_FALSE(user.fontPanel->isVisible());
}

TEST(MenuStyles, StayWhenTheUserSaysNoOrATemplateIsBroken) {
  MenuUser user("film");
  // Kept to compare addresses: the same object after both refusals means that the menus were not
  // built anew.
  const CRZMenuItem* main = user.menus.GetMainMenu();
  user.ChooseTemplate("Matinee", QDialogButtonBox::No);
  {
    // Has a scope of its own so that its answer is used up before the next questions come.
    const User asked({QDialogButtonBox::No});
    user.Use("btnSwitchRatio");
  }
  EXPECT_EQ(user.menus.GetMainMenu(), main);
  // The click itself has toggled the button, so the refusal has to turn it back.
  EXPECT_FALSE(user.Find("btnSwitchRatio")->isChecked());
  EXPECT_EQ(user.templates->selectedItems().at(0)->text(), "Kite Day");

  user.templates->slot_refreshStyleList({{"Broken", "broken", "", ""}});
  // Two messages are expected: the question, answered with Yes, and then the failure, acknowledged
  // with Ok. The second is therefore said.value(1).
  const User asked({QDialogButtonBox::Yes, QDialogButtonBox::Ok});
  user.ChooseCell(user.templates, 0);
  EXPECT_THAT(asked.said.value(1).toStdString(), testing::HasSubstr("\"Broken\" can't be loaded"));
  EXPECT_STREQ(user.project.Project().templates.getCurMenuStyleID()->id, "kite-day");
}

// Each with a text half typed, the font panel open and two pictures selected besides.
TEST(MenuEditing, NeverShowsAPageThatIsGone) {
  // Looks the title up only when a change runs, because every case has a new project.
  const auto title = [](MenuUser& u, int index) {
    return u.project.Project().data.GetTitleItemByIndex(index);
  };
  const auto sources = [](MenuUser& u) { return &u.project.Project().sources; };
  // Some changes run through the project's script, others call the source slots directly, and the
  // last one uses a tool of the page. Titles are indexed from 0, so "delete two" removes B and E,
  // the title whose page is open.
  const std::pair<const char*, std::function<void(MenuUser&)>> changes[] = {
      {"import", [](MenuUser& u) { u.project.Run("film"); }},
      {"chapters", [](MenuUser& u) { u.project.Run("chapters even 3"); }},
      {"clone", [&](MenuUser& u) { sources(u)->slot_cloneSourceItem(title(u, 0)); }},
      {"move", [&](MenuUser& u) { sources(u)->slot_move_titles({title(u, 3)}, true); }},
      {"delete", [&](MenuUser& u) { sources(u)->slot_removeSouItems({title(u, 0)}); }},
      {"delete two",
       [&](MenuUser& u) {
         sources(u)->slot_removeSouItems({title(u, 1), title(u, 4)});
       }},
      {"template", [](MenuUser& u) { u.project.Run("template matinee"); }},
      {"aspect", [](MenuUser& u) { u.project.Run("aspect 16:9"); }},
      {"levels", [](MenuUser& u) { u.Use("btnDisableChapter"); }},
  };
  for (const auto& [what, change] : changes)
    for (const bool chapters : {false, true}) {
      SCOPED_TRACE(std::string(what) + (chapters ? " on a chapter page" : " on a title page"));
      // A new user for each round, since every change alters the project. E is the fifth title and
      // sits on the second title page, GetTitleMenu(1), so fewer titles can make that page
      // disappear.
      MenuUser user("film; title B; film; title C; film; title D; film; title E; film");
      const CRZMenuItem* shown =
          chapters ? user.menus.GetTitleContentNode("E")->GetChildMenu(0) : user.menus.GetTitleMenu(1);
      if (chapters)
        user.Pick("Chapter1", 4);
      else
        user.Pick("E");
      user.Type(user.AddText(shown), "Half");
      for (const Elem* button : shown->GetVisibleElems(Elem::e_AllButtons))
        user.ItemOf<VRZMenuPicItem>(button)->setSelected(true);

      change(user);
      QCoreApplication::processEvents();  // what was replaced is freed
      // Which page is shown after the change is not laid down here. It is worked out from the row
      // that is selected now, so exactly what the tree claims is compared with the editor.
      const QString row = user.tree->selectedItems().at(0)->text(0);
      CRZMenuItem* now = row == "Main Menu"             ? user.menus.GetMainMenu()
                         : row.startsWith("Title Page") ? user.menus.GetTitleMenuByName(row)
                                                        : user.menus.GetTitleMenuOfTitleNode(row);
      ASSERT_TRUE(now) << row.toStdString();
      // A letter and a press in place would reach the half typed text or the selected items if the
      // view still held on to them. Neither may alter the new page.
      QTest::keyClick(user.view, Qt::Key_F);
      user.Drag(user.Middle(now->GetVisibleElems(Elem::e_AllElems).at(0)), {0, 0});
      EXPECT_EQ(EditorView(*user.editor), EditorView(*now));
    }
}

}  // namespace
