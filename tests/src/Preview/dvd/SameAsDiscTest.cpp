/*
 * Compares the preview with the disc that is made from the same project, by pressing the same
 * buttons on both and expecting the same pages, titles and chapters. Follow repeats a way of
 * presses on two new players. If it ends on a page, Explore checks that page and follows its
 * buttons one by one; otherwise Watch compares the titles as they play. The recursion ends at
 * pages that are already known, and the numbers of pages and chapters found are checked at the
 * end.
 */
#include <QDir>
#include <QPainter>
#include <map>

#include "DiscProject.h"
#include "platform/disc/author/DiscPlayer.h"

namespace {

// Presses every button of every page, and every arrow on each, in the preview and on the disc, at the place
// that it has on the disc.
class CComparison {
 public:
  explicit CComparison(DiscProject& project) : project_(project) {
    project.Run("run");
    const QDir folder(project.folder.path());
    // The disc is the first folder that the run left in the output folder.
    disc_ = folder.filePath(folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot).value(0)).toStdString();
    Follow({});
  }

  // The place is the titleset and the sector, which together identify a page on the disc.
  std::map<const CRZMenuItem*, std::pair<int, unsigned>> pages;  // with their places on the disc
  std::set<std::pair<int, int>> chapters;                        // that were played, with their titles

 private:
  struct Press {
    int number;  // 0: the key that leads to the main page, while the second title plays
    QPoint place;
  };

  using Buttons = std::vector<CRZMenuVisibleElem*>;

  void Follow(const std::vector<Press>& way) {
    // Both players start anew for each way, so nothing that one way changed can influence another.
    CDiscPlayer disc(disc_);
    BlindPlayer preview(project_);
    std::string pressed = "pressed";
    for (const auto& [number, place] : way) {
      pressed += " " + std::to_string(number);
      if (number == 0) {
        disc.WatchToEnd();
        preview.toDoWhilePlayerEof();
        disc.PressTitleKey();
        preview.PressMenu();
        continue;
      }
      disc.Press(number);
      // The preview takes no buttons during an intro, so the press would be lost if the intro were
      // not ended first.
      if (!preview.CanEnter()) preview.toDoWhilePlayerEof();  // an intro
      preview.toDoMouseEvent(CDVDNavigator::e_Press, place);
    }
    SCOPED_TRACE(pressed);
    if (preview.IsInMenu()) return Explore(disc, preview, way);
    // A disc that begins with a title is also followed by the title key, on players of its own.
    // The way is then no longer empty, so this happens once.
    if (way.empty()) Follow({{0, {}}});
    Watch(disc, preview);
  }

  // Takes the way by value, because it adds a press of its own and changes it for each button.
  void Explore(CDiscPlayer& disc, BlindPlayer& preview, std::vector<Press> way) {
    // Has to be asked before ExpectSamePage, which enters the page into the map.
    const bool known = pages.contains(preview.GetPage());
    const MenuScreen screen = ExpectSamePage(disc, preview);
    // A known page is still compared, but its buttons are not followed again; as pages lead back
    // to each other, the recursion would not end otherwise.
    if (known) return;
    const auto buttons = preview.GetPage()->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
    ASSERT_EQ(screen.buttons.size(), buttons.size());
    if (!preview.CanEnter()) preview.toDoWhilePlayerEof();  // an intro
    for (const MenuScreen::Button& from : screen.buttons) PressArrows(from, buttons, preview);
    ExpectSameChoiceAfterTheLoop(disc, buttons, preview);
    way.emplace_back();
    for (size_t i = 0; i < buttons.size(); ++i) {
      // Buttons are numbered from 1 on the disc, so index 0 is pressed as 1, since 0 stands for
      // the title key.
      way.back() = {static_cast<int>(i) + 1, screen.buttons[i].place.center()};
      Follow(way);
    }
  }

  // The arrows of a button on the disc hold the number of the button they lead to, in the order
  // up, down, left, right, which the array must keep. A 3 means buttons.at(2).
  static void PressArrows(const MenuScreen::Button& from, const Buttons& buttons, BlindPlayer& preview) {
    constexpr CButtonCursor::movePosType arrows[] = {CButtonCursor::e_Up, CButtonCursor::e_Down,
                                                     CButtonCursor::e_Left, CButtonCursor::e_Right};
    for (size_t i = 0; i < std::size(arrows); ++i) {
      // The arrow before has moved the mark, so it is put back on the button in question each
      // time.
      preview.toDoMouseEvent(CDVDNavigator::e_Hover, from.place.center());
      const QRect start = preview.marked, wanted = buttons.at(from.arrows[i] - 1)->GetElemRect();
      // An arrow that leads to its own button counts as one that cannot be moved.
      EXPECT_EQ(preview.CanMove(arrows[i]), start != wanted);
      preview.toDoMove(arrows[i]);
      EXPECT_EQ(preview.marked, wanted)
          << std::array{"up", "down", "left", "right"}[i] << " from " << start.x() << ", " << start.y()
          << " of " << preview.GetPage()->GetMenuName().toStdString();
    }
  }

  // Marks the last button on both sides and lets the film of the page run out in the preview.
  // Whatever button the disc then reports as chosen must be the marked one.
  static void ExpectSameChoiceAfterTheLoop(CDiscPlayer& disc, const Buttons& buttons, BlindPlayer& preview) {
    disc.Choose(static_cast<int>(buttons.size()));
    const MenuScreen screen = disc.Menu();
    preview.toDoMouseEvent(CDVDNavigator::e_Hover, screen.buttons.back().place.center());
    preview.toDoWhilePlayerEof();
    EXPECT_EQ(preview.marked, buttons.at(screen.chosen - 1)->GetElemRect());
  }

  MenuScreen ExpectSamePage(CDiscPlayer& disc, const BlindPlayer& preview) {
    const MenuScreen screen = disc.Menu();
    const std::pair place(screen.titleset, screen.sector);
    // If the page is known, emplace keeps its first place, so a different place on a later visit
    // is found by the loop below.
    pages.emplace(preview.GetPage(), place);
    for (const auto& [page, itsPlace] : pages)
      EXPECT_EQ(page == preview.GetPage(), itsPlace == place) << page->GetMenuName().toStdString();
    const auto buttons = preview.GetPage()->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
    const QRect chosen = buttons.at(screen.chosen - 1)->GetElemRect();
    // During an intro the preview has no mark yet, so there is nothing to compare.
    EXPECT_TRUE(chosen == preview.marked || !preview.CanEnter()) << "it opens on button " << screen.chosen;
    return screen;
  }

  // Until a page comes, or once round all titles.
  void Watch(CDiscPlayer& disc, BlindPlayer& preview) {
    const CRZSourceData& data = project_.Project().data;
    // One turn more than there are titles: with two, the third turn shows whether it goes back to
    // the first.
    for (int i = 0; i <= data.GetTitleItemCount() && !preview.IsInMenu(); ++i) {
      disc.Record();
      const std::pair<int, int> chapter(data.IndexOfNoEmptyTitles(preview.GetTitle()) + 1,
                                        preview.GetChapterIndex() + 1);
      ASSERT_EQ(std::pair(disc.Title(), disc.Chapter()), chapter) << "after " << i << " titles";
      chapters.insert(chapter);
      disc.WatchToEnd();
      preview.toDoWhilePlayerEof();
    }
    if (!preview.IsInMenu()) return;
    disc.Record();
    // Title 0 is what the disc reports while it is in a menu.
    EXPECT_EQ(disc.Title(), 0);
    ExpectSamePage(disc, preview);
  }

  DiscProject& project_;
  std::string disc_;
};

// Two that touch each get half of what they share; of two that lie upon each other each shows both marks.
TEST(SameAsDisc, MarksButtonsThatWereMovedTogether) {
  for (const int apart : {30, 10}) {
    DiscProject project("menu 2; film");
    const auto buttons =
        project.Project().menus.GetMainMenu()->GetVisibleElems(CRZMenuVisibleElem::e_TextButton);
    buttons.at(0)->SetElemPos({100, 100});
    buttons.at(1)->SetElemPos({130, 100 + apart});
    project.Run("run");
    const QDir folder(project.folder.path());
    CDiscPlayer disc(
        folder.filePath(folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot).value(0)).toStdString());
    const MenuScreen screen = disc.Menu();
    BlindPlayer preview(project);
    const QRect first = screen.buttons.at(0).place, second = screen.buttons.at(1).place;
    // Four pixels inside the outer corners the point belongs to one button only, although the two
    // overlap.
    const QPoint corner(4, 4);
    for (const QPoint at : {first.topLeft() + corner, second.bottomRight() - corner}) {
      preview.toDoMouseEvent(CDVDNavigator::e_Hover, at);
      // The first point lies above the second button and so selects picture 0, the other one
      // picture 1.
      const QImage& onDisc = screen.buttons[at.y() < second.top() ? 0 : 1].selected;
      QImage shown(720, 540, QImage::Format_ARGB32);
      shown.fill(Qt::transparent);
      // The painter is a temporary that ends with this statement, so the drawing is finished
      // before the picture is scaled.
      QPainter(&shown).drawImage(preview.marked, preview.mark);
      shown = shown.scaled(onDisc.size());
      int both = 0, one = 0;
      const auto isMarked = [](const QImage& picture, int x, int y) {
        return qAlpha(picture.pixel(x, y)) > 0;
      };
      const auto isMarkedNear = [&](const QImage& picture, int x, int y) {  // the lines are others
        return isMarked(picture, x, y - 1) || isMarked(picture, x, y) || isMarked(picture, x, y + 1);
      };
      // The first and the last row are left out, because isMarkedNear looks one row up and down.
      for (int y = 1; y + 1 < shown.height(); ++y)
        for (int x = 0; x < shown.width(); ++x) {
          both += isMarked(shown, x, y) && isMarked(onDisc, x, y);
          one += isMarked(shown, x, y) && !isMarkedNear(onDisc, x, y);
          one += isMarked(onDisc, x, y) && !isMarkedNear(shown, x, y);
        }
      // Without this, two pictures with hardly any mark could pass. With 1000 pixels in common,
      // fewer than 50 may be marked on one side alone.
      EXPECT_GT(both, 500);
      EXPECT_LT(one, both / 20) << at.y() << ", of two that are " << apart << " apart";
    }
  }
}

struct Case {
  const char *name, *script;
  size_t pages, chapters;
  OptimizeMode optimize = e_PlaySingleChapterAtOnce;
  // A plain function pointer, so the lambdas given here cannot capture anything.
  void (*change)(CProject& project) = [](CProject&) {};
};
// The names of the tests are made from this, so each must be unique and consist of letters, digits
// or underscores.
void PrintTo(const Case& one, std::ostream* out) { *out << one.name; }

class SameAsDisc : public testing::TestWithParam<Case> {};

TEST_P(SameAsDisc, WhateverIsPressed) {
  DiscProject project(GetParam().script);
  // The mode and the change come before the comparison, whose constructor already makes the disc.
  project.Project().output.SetOptimizeMode(GetParam().optimize);
  GetParam().change(project.Project());
  const CComparison comparison(project);
  EXPECT_EQ(comparison.pages.size(), GetParam().pages);
  EXPECT_EQ(comparison.chapters.size(), GetParam().chapters);
}

// The chapters are those of all titles with a film: in the first case one each for A, C and D,
// five for B and two for E, which makes 10.
INSTANTIATE_TEST_SUITE_P(
    Preview, SameAsDisc,
    testing::Values(
        Case{"ThreeLevels",
             "remark on; title A; film; title B; film; chapters even 5; title Empty; title C; film;"
             "title D; film; title E; film; chapters even 2",
             7, 10},
        Case{"TwoLevelsPlayingAll",
             "template stillwater; menu 2; playback all; aspect 16:9; film; chapters even 2; title Empty; "
             "title B; film",
             2, 2},
        Case{"LoopingAllFromTheFirstTitle",
             "template paper-garden; menu 2; playback loop-all; firstplay title; film; title B; film", 2, 2},
        Case{"LoopingOneBehindIntros", "template matinee; playback loop-one; title A; film", 3, 1,
             e_NeverOptimize},
        Case{"AfterTitlesWentAndMoved",
             "film; title B; film; title C; film; chapters even 2; title D; film; title E; film", 3, 5,
             e_PlaySingleChapterAtOnce,
             [](CProject& project) {
               // Once the first title is removed, index 2 means D and no longer C. B, D and E with
               // one chapter each and C with two make the 5.
               project.sources.slot_removeSouItems({project.data.GetTitleItemByIndex(0)});
               project.sources.slot_move_titles({project.data.GetTitleItemByIndex(2)}, false);
             }},
        Case{"WithoutMenus", "menu 0; title A; film; title B; film", 0, 2}),
    testing::PrintToStringParamName());

}  // namespace
