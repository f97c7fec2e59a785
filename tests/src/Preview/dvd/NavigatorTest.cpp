/*
 * Tests the menu navigation of the preview without a screen, by feeding strings of keys to a
 * BlindPlayer and describing in words where it ends up. Press turns the characters into calls on
 * the navigator, and Where reads back the title and chapter, or the page and its marked button.
 * Intros, the mouse in a scaled window and a stopped player are covered too.
 */
#include "DiscProject.h"

namespace {

// Five titles fill more than a page, and so do the chapters of the first.
const char* const fiveTitles =
    "film; chapters even 5; title B; film; title C; film; title D; film; title E; film";

// "Title Page1: B": the page with what its marked button stands for; "B 2": a title with its chapter.
std::string Where(const BlindPlayer& player) {
  if (player.GetState() == e_PreviewTitle)
    return player.GetTitle()->Name().toStdString() + " " + std::to_string(player.GetChapterIndex() + 1);
  const CRZMenuItem* page = player.GetPage();
  if (!page) return "stopped";
  const std::map<int, QString> names = {
      {e_Play, "play"},     {e_Scene, "scene"},           {e_Remark, "remark"},  {e_UpOneLevel, "up"},
      {e_NextPage, "next"}, {e_PreviousPage, "previous"}, {e_FirstPage, "first"}};
  QString text = page->GetMenuName() + ":";
  for (CRZMenuVisibleElem* elem : page->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons)) {
    // The marked button is recognised by its rectangle alone. If none lies there, as during an
    // intro, the text ends with the colon.
    if (elem->GetElemRect() != player.marked) continue;
    const CRZMenuContentNode* node = page->GetContentNodeByViewElem(elem);
    text += " " + (node ? node->GetContentName()
                        : names.at(static_cast<CRZMenuButton*>(elem)->GetButtonFunction()));
  }
  return text.toStdString();
}

// The arrows, o for Enter, m for Menu, s for Stop, + and - for chapters, and a dot for the end of a film.
void Press(BlindPlayer& player, std::string_view keys) {
  for (const char key : keys) {
    // This relies on the enum counting left, up, right, down from 1. For any other character find
    // returns npos, and adding 1 wraps it to 0, which means no arrow.
    const auto arrow = static_cast<CButtonCursor::movePosType>(std::string_view("<^>v").find(key) + 1);
    if (arrow && player.CanMove(arrow)) player.toDoMove(arrow);
    if (key == 'o') player.PressEnter();
    if (key == 'm') player.PressMenu();
    if (key == 's') player.toDoStartPlayer();
    if (key == '+' || key == '-') player.SkipChapters(key == '+' ? 1 : -1);
    if (key == '.') player.toDoWhilePlayerEof();
  }
}

TEST(Navigator, FollowsTheKeys) {
  DiscProject project(std::string(fiveTitles) + "; remark on");
  // Every case begins with a new player on the main page. In "voovo+++" the film starts at chapter
  // 3, two steps lead to 5, and the third changes nothing because 5 is the last.
  const std::pair<const char*, const char*> cases[] = {
      {"", "Main Menu: play"},
      {"^<>", "Main Menu: play"},
      {"vvv", "Main Menu: remark"},
      {"v.", "Main Menu: scene"},
      {"vm", "Main Menu: scene"},
      {"vvoo", "Main Menu: play"},
      {"vov>", "Title Page1: D"},
      {"vov>>", "Title Page1: up"},
      {"vov>>>", "Title Page1: next"},
      {"vov>>>o", "Title Page2: E"},
      {"vov>>>o>", "Title Page2: first"},
      {"vov>>>o>o", "Title Page1: Title1"},
      {"vov>>>o>>o", "Title Page1: Title1"},
      {"voovo", "Title1 3"},
      {"voovo+++", "Title1 5"},
      {"voovo---", "Title1 1"},
      {"voovos", "Main Menu: play"},
      {"vo>o+", "B 1"},
      {"vo>om", "Main Menu: play"},
  };
  for (const auto& [keys, where] : cases) {
    BlindPlayer player(project);
    Press(player, keys);
    EXPECT_EQ(Where(player), where) << keys;
  }
}

TEST(Navigator, TakesNoButtonsDuringAnIntro) {
  DiscProject project("template matinee; film");
  BlindPlayer player(project);
  CRZMenuItem* main = project.Project().menus.GetMainMenu();
  // Neither key may act before the intro has ended, so the animation is still shown and nothing is
  // marked.
  Press(player, "vo");
  EXPECT_EQ(player.shown, main->GetAnimation());
  EXPECT_EQ(Where(player), "Main Menu:");
  Press(player, ".");
  EXPECT_EQ(player.shown, main->GetMovie());
  EXPECT_EQ(Where(player), "Main Menu: play");
  // Going back to the main page plays its intro again, and the mark of the title page must be gone
  // by then.
  Press(player, "vo.m");
  EXPECT_EQ(Where(player), "Main Menu:") << "the mark of the page before";
}

TEST(Navigator, EntersWhatIsMarkedWhateverBecameOfTheWindow) {
  DiscProject project(fiveTitles);
  BlindPlayer player(project);
  Press(player, "vo");
  player.picture = {300, 20, 360, 270};
  const QPoint third =
      project.Project().menus.GetTitleContentNode("C")->GetNodeViewElem()->GetElemRect().center();
  // The picture is 360 wide for a page of 720, so a place on the page is halved and then moved by
  // the picture's corner.
  player.toDoMouseEvent(CDVDNavigator::e_Hover, QPoint(300, 20) + third / 2);
  // No button lies in this corner, so the press must neither enter anything nor take the mark from
  // C.
  player.toDoMouseEvent(CDVDNavigator::e_Press, {301, 21});
  EXPECT_EQ(Where(player), "Title Page1: C");
  // The window changes between marking and entering; what counts is the marked button, not the old
  // place of the pointer.
  player.picture = {0, 0, 1440, 1080};
  Press(player, "o");
  EXPECT_EQ(Where(player), "C 1");
}

TEST(Navigator, StartsNothingOnceItIsStopped) {
  DiscProject project("film");
  BlindPlayer player(project);
  player.StopPlay();
  // The titles are removed after the stop, so a key that still started something would reach for
  // items that are gone.
  project.Project().sources.slot_clearAllTitles();
  Press(player, "ms.o+v");
  EXPECT_EQ(Where(player), "stopped");
  player.StartPreview();
  EXPECT_EQ(player.shown, nullptr);
}

}  // namespace
