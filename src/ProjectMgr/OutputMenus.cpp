/*
 * Writes the menu pages to the disc: videos, button rectangles, button actions and highlight
 * pictures. Each fill method handles one kind of page and passes FillPage a function that turns a
 * button into a ButtonAction; FillPage does the work that all pages share. Page numbers are worked
 * out from the order main page, title pages, remark page, so they hold only if the pages are added
 * to the disc in that order. GetMarkedPlaces uses the same button places to tell which part of
 * each button is marked.
 */
#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "ProjectData/CRZSourceData.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "ProjectMgr/CRZMenuMgr.h"
#include "ProjectMgr/CRZOutputMgr.h"

// What a button does on the disc. Titles count from 1 in their order, and so do pages: the main page, the
// title pages and the remark page among themselves, the chapter pages within their title.
struct CRZOutputMgr::ButtonAction {
  e_ButtonFunction function;
  // toPage is 1 for a jump to a page and 0 for playing. Chapters count from 1; 0 stands for no
  // particular chapter.
  int title, toPage, page, chapter;

  static ButtonAction Play(e_ButtonFunction function, int title, int chapter = 0) {
    return {function, title, 0, 1, chapter};
  }
  // Show(e_NextPage, 3, 2) gives title 2, toPage 1, page 3, chapter 0: page 3 among the chapter
  // pages of title 2. Without ofTitle the number counts among the main, title and remark pages.
  static ButtonAction Show(e_ButtonFunction function, int page, int ofTitle = 0) {
    return {function, ofTitle, 1, page, 0};
  }
};

namespace {

constexpr int mainPage = 1, firstTitlePage = 2;

// The title or the chapter that a button shows.
QString ContentOf(const CRZMenuItem& page, const CRZMenuButton& button) {
  return NotNull(page.GetContentNodeByViewElem(&button))->GetContentName();
}

}  // namespace

void CRZOutputMgr::fillMainMenuInfo(AVBased::ISetDiscMenu* menus) {
  FillPage(m_menus->GetMainMenu(), menus, [&](const CRZMenuButton& button) {
    switch (button.GetButtonFunction()) {
      case e_Play:
        return ButtonAction::Play(e_Play, 1);
      case e_Remark:
        // The remark page follows the last title page: with two title pages, numbered 2 and 3, it
        // is page 4.
        return ButtonAction::Show(e_Remark, firstTitlePage + m_menus->GetTitleMenuCount());
      case e_Scene:
        return ButtonAction::Show(e_Scene, firstTitlePage);
      default:
        return ButtonAction::Show(e_UpOneLevel, mainPage);
    }
  });
}

void CRZOutputMgr::fillTitleMenuPGCInfo(CRZMenuItem* page, AVBased::ISetDiscMenu* menus, int index) {
  // The index counts from 0, so the first title page gets number 2, right after the main page.
  const int number = firstTitlePage + index;
  FillPage(page, menus, [&](const CRZMenuButton& button) {
    switch (button.GetButtonFunction()) {
      case e_TitleThumbnail2:
      case e_TitleThumbnail3: {
        // The switches may have changed since the button was made.
        const CRZTitleItem* title = m_data->GetTitleItemByName(ContentOf(*page, button));
        // Without chapter menus every title plays at once. With them, only a title that has a
        // single chapter does, and only if m_optimize asks for it. The choice is made here and
        // overrides the function stored in the button.
        const bool atOnce =
            m_menuMode != e_TitleAndChapterMenus ||
            (m_optimize == e_PlaySingleChapterAtOnce && NotNull(title)->GetChapterCount() == 1);
        return ButtonAction::Play(atOnce ? e_TitleThumbnail2 : e_TitleThumbnail3, DiscNumber(title));
      }
      case e_PreviousPage:
        return ButtonAction::Show(e_PreviousPage, number - 1);
      case e_NextPage:
        return ButtonAction::Show(e_NextPage, number + 1);
      case e_FirstPage:
        return ButtonAction::Show(e_FirstPage, firstTitlePage);
      default:
        return ButtonAction::Show(e_UpOneLevel, mainPage);
    }
  });
}

void CRZOutputMgr::fillChapterMenusPGCInfo(CRZMenuContentNode* node, AVBased::ISetDiscTitle* disc) {
  const CRZTitleItem* title = NotNull(m_data->GetTitleItemByName(node->GetContentName()));
  // Passed along with each jump between chapter pages, because their numbers start again at 1 in
  // every title.
  const int own = DiscNumber(title);
  int number = 0;
  for (CRZMenuItem* page : node->GetChildMenus()) {
    ++number;
    FillPage(page, disc->GetMenuDomain(), [&](const CRZMenuButton& button) {
      switch (button.GetButtonFunction()) {
        case e_ChapterThumbnail: {
          // Held in a local list, so that begin, end and the iterator found all belong to the same
          // one.
          const CRZChapterItemList_t chapters = title->GetChapters();
          const auto chapter =
              std::find(chapters.begin(), chapters.end(), title->GetChapterByName(ContentOf(*page, button)));
          const bool known = chapter != chapters.end();
          // Turns the position into a number from 1: the third chapter has position 2 and becomes
          // 3. A chapter that isn't found gives 0.
          return ButtonAction::Play(e_ChapterThumbnail, own,
                                    known ? static_cast<int>(chapter - chapters.begin()) + 1 : 0);
        }
        case e_PreviousPage:
          return ButtonAction::Show(e_PreviousPage, number - 1, own);
        case e_NextPage:
          return ButtonAction::Show(e_NextPage, number + 1, own);
        case e_FirstPage:
          return ButtonAction::Show(e_FirstPage, 1, own);
        default:
          return ButtonAction::Show(e_UpOneLevel, firstTitlePage);
      }
    });
  }
}

void CRZOutputMgr::fillInstructionMenuInfo(AVBased::ISetDiscMenu* menus) {
  FillPage(m_menus->GetInstructionMenu(), menus,
           [](const CRZMenuButton&) { return ButtonAction::Show(e_UpOneLevel, mainPage); });
}

int CRZOutputMgr::DiscNumber(const CRZTitleItem* title) const {
  // List positions count from 0, titles on the disc from 1.
  return m_data->IndexOfNoEmptyTitles(title) + 1;
}

// Gives one place per button, in the order in which the page lists its buttons. FillPage and
// GetMarkedPlaces match places to buttons by index and depend on that.
std::vector<ButtonPlace> CRZOutputMgr::GetButtonPlaces(const CRZMenuItem& page) const {
  // The user may have dragged one over the edge.
  const auto column = [](int x) { return std::clamp(x, 0, discWidth); };
  const auto line = [this](int y) { return std::clamp(y, 0, DiscLines()); };
  std::vector<ButtonPlace> places;
  for (const CRZMenuVisibleElem* elem : page.GetVisibleElems(CRZMenuVisibleElem::e_AllButtons)) {
    const QRect place = OnDisc(elem->GetElemRect(), m_ratio == e_Ratio16x9, DiscLines());
    // The far edges are left plus width and top plus height, as QRect::right() and bottom() lie
    // one less. They are computed before clamping: a button at -10 with width 100 covers columns 0
    // to 90, not 0 to 100.
    places.push_back({column(place.left()), line(place.top()), column(place.left() + place.width()),
                      line(place.top() + place.height())});
  }
  return places;
}

std::vector<QRect> CRZOutputMgr::GetMarkedPlaces(const CRZMenuItem& page) const {
  const int height = page.GetPageSize().height(), lines = DiscLines();
  std::vector<QRect> places;
  for (const CRZMenuVisibleElem* elem : page.GetVisibleElems(CRZMenuVisibleElem::e_AllButtons))
    places.push_back(elem->GetElemRect());
  // KeepApart has to return the places in the same order, since the loop pairs them with the
  // buttons by index.
  const std::vector<ButtonPlace> marked = KeepApart(GetButtonPlaces(page));
  for (size_t i = 0; i < places.size(); ++i) {
    const auto& [left, top, right, bottom] = marked[i];
    // Converts disc lines back to the page's height. With a page 960 high and 480 lines, top 100
    // and bottom 199 give 200 and 400. The multiplication comes first, or the integer division
    // would lose the fraction.
    const int above = top * height / lines, below = (bottom + 1) * height / lines;
    // Intersecting means that the marked part never reaches beyond the button itself.
    places[i] &= QRect(left, above, right - left, below - above);
  }
  return places;
}

void CRZOutputMgr::FillPage(CRZMenuItem* page, AVBased::ISetDiscMenu* menus, const ActionOf& actionOf) {
  const bool wide = m_ratio == e_Ratio16x9;
  const auto buttons = NotNull(page)->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons);
  // Checked before AddMenuPGC, so a page with too many buttons adds nothing to the disc.
  const int most = AVBased::MostPageButtons(wide);
  if (static_cast<int>(buttons.size()) > most)
    Throw(e_BadParameter, tr("The menu page \"%1\" has %2 buttons, but a DVD of this shape takes only %3.",
                             "菜单页“%1”有 %2 个按钮，而此画面比例的 DVD 最多允许 %3 个。")
                              .arg(page->GetMenuName())
                              .arg(buttons.size())
                              .arg(most)
                              .toStdString());

  AVBased::ISetDiscMenuPGC* disc = menus->AddMenuPGC();
  // Comes before the paths of the page's files are read and passed on below.
  page->UpdateQvlFile();
  const QString intro =
      page->GetHasAnimation() ? buildOutputQvlFile(page->GetAnimation()->GetQvlFilePath()) : QString("");
  // The byte arrays are temporaries that live until this call returns.
  disc->SetMenuVideos(intro.toUtf8(), buildOutputQvlFile(page->GetMovie()->GetQvlFilePath()).toUtf8());

  const std::vector<ButtonPlace> places = GetButtonPlaces(*page);
  for (size_t i = 0; i < buttons.size(); ++i) {
    AVBased::ISetDiscButton* to = disc->AddButton();
    to->SetRect(places[i].left, places[i].top, places[i].right, places[i].bottom);
    // The cast is unchecked: it relies on e_AllButtons returning nothing but CRZMenuButton
    // objects.
    const ButtonAction action = actionOf(static_cast<const CRZMenuButton&>(*buttons[i]));
    // SetAction takes the function's number less one, so the order of e_ButtonFunction matters
    // here.
    to->SetAction(action.function - 1, action.title, action.toPage, 0, action.page, action.chapter);
  }

  // Draws the pictures at the size of the disc's frame, before their paths are fetched for the
  // highlights.
  page->UpdateButtonsFGPicFile(discWidth, DiscLines());
  disc->SetHighlightPictures(page->GetButtonsNormalFGPicFile().toUtf8(),
                             page->GetButtonsHoverFGPicFile().toUtf8(),
                             page->GetButtonsDownFGPicFile().toUtf8(), 0, 0, -1);
}
