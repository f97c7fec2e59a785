/*
 * Acts out the menus and titles of a disc as a state machine, with m_state, m_page and m_title
 * telling where it is. StartPreview takes a snapshot of the project into m_disc and begins with a
 * page or a title. Buttons, the remote control and the end of what plays then lead on to EnterPage
 * or PlayTitle. Both set the state first and then drive the screen through Show and Highlight,
 * whose overriders may ask for that state.
 */
#include "Preview/dvd/CDVDNavigator.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZSourceData.h"
#include "ProjectData/ListHelpers.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"

namespace {

// A page that misses a file is written without it.
void Write(CRZMenuItem* page) {
  if (page) Guard([&] { page->UpdateQvlFile(); });
}

}  // namespace

// ---- The disc

void CDVDNavigator::StartPreview() {
  StopPlay();
  m_data->WriteTitlesForDisc(m_menus->GetDVDRatio());
  m_data->GetNoEmptyTitles(m_disc.titles);
  if (m_disc.titles.empty()) return;
  // Without menus the defaults of Disc stand: no pages, the first title at the start, and all
  // titles in a loop.
  if (m_output->GetMenuMode() != e_WithoutMenus) {
    m_disc.mainPage = m_menus->GetMainMenu();
    m_disc.remarkPage = m_menus->GetInstructionMenu();
    m_disc.titlePages = m_menus->GetTitleMenus();
    m_disc.hasChapterPages = m_output->GetMenuMode() == e_TitleAndChapterMenus;
    m_disc.playback = m_output->GetPlayBackMode();
    m_disc.firstPlay = m_output->GetFirstNavMode();
    m_disc.optimize = m_output->GetOptimizeMode();
    // The main page is written once per preview, here. EnterPage writes the other pages each time
    // they are entered.
    Write(m_disc.mainPage);
  }
  toDoStartPlayer();
}

void CDVDNavigator::StopPlay() {
  // All state is reset before Highlight and Show are called, so a screen that asks back finds a
  // stopped player.
  m_disc = {};
  m_state = e_PreviewStopped;
  m_chapterPages.clear();
  m_title = -1;
  SetMenuItem(nullptr);
  Show(nullptr, 0);
}

void CDVDNavigator::toDoStartPlayer() {
  // A disc that should start with the menu but has no main page begins with its first title.
  if (m_disc.firstPlay != e_StartWithMenu || !m_disc.mainPage) return menuEvent_PlayMoive();
  m_title = -1;
  menuEvent_PlayMainMenu();
}

void CDVDNavigator::toDoWhilePlayerEof() {
  // Serves both the end of the intro and the end of each round of the loop: either way the page's
  // movie starts with loop set. When stopped there is neither page nor title, and nothing happens.
  if (m_page)
    menuEvent_Play(m_page->GetMovie(), true);
  else if (m_state == e_PreviewTitle)
    PlayNextTitle();
}

void CDVDNavigator::menuEvent_Play(IRZPlaySourceItem* item, bool loop) {
  if (m_disc.titles.empty()) return;
  // Set before ShowCursor, because the screen may ask CanEnter or CanMove while it draws the mark,
  // and both depend on it.
  m_looping = loop;
  // The next round keeps the choice.
  if (loop && !m_cursor.GetChosen() && m_cursor.ChooseFirst()) ShowCursor();
  Show(item, 0);
}

// ---- Pages

void CDVDNavigator::SetMenuItem(CRZMenuItem* page) {
  m_page = page;
  m_cursor = page ? CButtonCursor(*page, *m_output) : CButtonCursor();
  // Buttons stay dead until menuEvent_Play starts the loop, so nothing can be pressed during an
  // intro. The new cursor has no choice yet, and ShowCursor therefore clears the old mark.
  m_looping = false;
  ShowCursor();
}

void CDVDNavigator::EnterPage(CRZMenuItem* page, RZDVDPreviewState state) {
  if (!page) return;
  Show(nullptr, 0);  // writing a page replaces the files that it plays
  if (page != m_disc.mainPage) Write(page);
  m_state = state;
  SetMenuItem(page);
  if (page->GetHasAnimation())
    menuEvent_Play(page->GetAnimation(), false);
  else
    menuEvent_Play(page->GetMovie(), true);
}

void CDVDNavigator::menuEvent_PlayMainMenu() { EnterPage(m_disc.mainPage, e_PreviewMainMenu); }

void CDVDNavigator::menuEvent_EjectAbout() { EnterPage(m_disc.remarkPage, e_PreviewRemarkPage); }

void CDVDNavigator::menuEvent_SearchTitle() {
  if (!m_disc.titlePages.empty()) EnterPage(m_disc.titlePages.front(), e_PreviewTitlePage);
}

void CDVDNavigator::menuEvent_SearchChapter(CRZMenuVisibleElem* button) {
  const CRZMenuContentNode* node = ChooseTitle(button);
  if (!node) return;
  // These pages belong to the title just chosen, and PageList uses them once the state is
  // e_PreviewChapterPage.
  m_chapterPages = node->GetChildMenus();
  // The title plays at once if there are no chapter pages to show, or if the first one holds a
  // single chapter and the optimize mode skips such pages.
  if (!m_disc.hasChapterPages || m_chapterPages.empty() ||
      (m_disc.optimize == e_PlaySingleChapterAtOnce && m_chapterPages.front()->GetContentNodeCount() == 1))
    return menuEvent_PlayTitle();
  EnterPage(m_chapterPages.front(), e_PreviewChapterPage);
}

const std::vector<CRZMenuItem*>& CDVDNavigator::PageList() const {
  return m_state == e_PreviewChapterPage ? m_chapterPages : m_disc.titlePages;
}

void CDVDNavigator::TurnPage(int step) {
  const std::vector<CRZMenuItem*>& pages = PageList();
  const int shown = IndexOf(pages, m_page), next = shown + step;
  // The ends don't wrap: from the last of three pages, index 2, a step of 1 gives 3 and is
  // ignored. A page that isn't in the list can't be turned either.
  if (shown >= 0 && next >= 0 && next < std::ssize(pages)) EnterPage(pages[next], m_state);
}

// Stepping back by the page's own index lands on 0, for example 2 - 2.
void CDVDNavigator::menuEvent_FirstPage() { TurnPage(-IndexOf(PageList(), m_page)); }

void CDVDNavigator::menuEvent_PrevLevel() {
  // From chapters the way up leads to the first page of titles, whichever page the title was
  // chosen on.
  if (m_state == e_PreviewChapterPage)
    menuEvent_SearchTitle();
  else if (m_state == e_PreviewTitlePage || m_state == e_PreviewRemarkPage)
    menuEvent_PlayMainMenu();
}

// ---- Buttons

void CDVDNavigator::ShowCursor() {
  if (!m_cursor.GetChosen()) return Highlight(nullptr, {});
  const QImage mark = m_cursor.GetMark();
  Highlight(&mark, m_cursor.GetMarkedPlace());
}

void CDVDNavigator::toDoMouseEvent(const mouseEvtType& type, QPoint point) {
  const QRect picture = GetPictureRect();
  // An empty picture contains no point, so this check also keeps the divisions below from dividing
  // by zero.
  if (!m_looping || !m_page || !picture.contains(point)) return;
  const QSize page = m_page->GetPageSize();
  point -= picture.topLeft();
  // Scales from screen pixels to page units, multiplying first so that integer division loses
  // little. With a page 720 wide shown 360 wide, x = 90 gives 90 * 720 / 360 = 180, whereas 90 /
  // 360 would already be 0.
  if (!m_cursor.ChooseAt(
          {point.x() * page.width() / picture.width(), point.y() * page.height() / picture.height()}))
    return;
  ShowCursor();
  if (type == e_Press) PressEnter();
}

void CDVDNavigator::toDoMove(const movePosType& direction) {
  if (m_looping && m_cursor.Move(direction)) ShowCursor();
}

void CDVDNavigator::PressEnter() {
  // Also guarantees that GetChosen below isn't null.
  if (!CanEnter()) return;
  CRZMenuButton* button = m_cursor.GetChosen();
  switch (button->GetButtonFunction()) {
    case e_Play:
      return menuEvent_PlayMoive();
    case e_Remark:
      return menuEvent_EjectAbout();
    case e_TitleThumbnail2:
    case e_TitleThumbnail3:
      return m_menus->GetEnableChapterMenu() ? menuEvent_SearchChapter(button) : menuEvent_PlayTitle(button);
    case e_ChapterThumbnail:
      return menuEvent_PlayChapter(button);
    case e_Scene:
      return menuEvent_SearchTitle();
    case e_PreviousPage:
      return menuEvent_PrevPage();
    case e_NextPage:
      return menuEvent_NextPage();
    case e_UpOneLevel:
      return menuEvent_PrevLevel();
    case e_FirstPage:
      return menuEvent_FirstPage();
    default:
      return;
  }
}

void CDVDNavigator::PressMenu() {
  if (m_state == e_PreviewMainMenu) return;
  if (m_disc.mainPage)
    menuEvent_PlayMainMenu();
  else
    menuEvent_PlayMoive();
}

// ---- Titles

CRZTitleItem* CDVDNavigator::GetTitle() const { return m_title < 0 ? nullptr : m_disc.titles[m_title]; }

void CDVDNavigator::ChooseTitle(int index) {
  // Keeps m_title at -1 or a valid index, which GetTitle relies on. An index out of range leaves
  // the previous choice in place.
  if (index < 0 || index >= std::ssize(m_disc.titles)) return;
  m_title = index;
  m_chapters.SetChapterItemList(GetTitle()->GetChapters());
}

CRZMenuContentNode* CDVDNavigator::ChooseTitle(const CRZMenuVisibleElem* button) {
  // Only title pages have nodes that stand for titles. The state also tells that m_page is set.
  CRZMenuContentNode* node =
      m_state == e_PreviewTitlePage ? m_page->GetContentNodeByViewElem(button) : nullptr;
  if (node) ChooseTitle(IndexOf(m_disc.titles, m_data->GetTitleItemByName(node->GetContentName())));
  return node;
}

void CDVDNavigator::PlayTitle(unsigned fromMs) {
  if (!GetTitle()) return;
  m_state = e_PreviewTitle;
  SetMenuItem(nullptr);
  m_chapter = 0;
  // Cleared by hand, because FollowChapters changes nothing for a title without chapters and the
  // values of the previous title would remain.
  m_hasNextChapter = m_hasPreviousChapter = false;
  FollowChapters(fromMs / 1000.0);
  Show(GetTitle(), fromMs);
}

void CDVDNavigator::menuEvent_PlayMoive() {
  ChooseTitle(0);
  menuEvent_PlayTitle();
}

void CDVDNavigator::menuEvent_PlayTitle(CRZMenuVisibleElem* button) {
  ChooseTitle(button);
  menuEvent_PlayTitle();
}

void CDVDNavigator::PlayNextTitle() {
  const bool last = m_title + 1 == std::ssize(m_disc.titles);
  // With three titles, index 2 is the last. After it e_PlayAllTitles returns to the main menu,
  // while looping all titles goes on with index 0. e_LoopSingleTitle keeps the index and plays the
  // same title again.
  if (m_disc.playback == e_PlaySingleTitle || (m_disc.playback == e_PlayAllTitles && last))
    return menuEvent_PlayMainMenu();
  if (m_disc.playback != e_LoopSingleTitle) ChooseTitle(last ? 0 : m_title + 1);
  menuEvent_PlayTitle();
}

// ---- Chapters. They are entered a few ms late, or the picture before them might show

void CDVDNavigator::menuEvent_PlayChapter(CRZMenuVisibleElem* button) {
  if (m_state != e_PreviewChapterPage || !GetTitle()) return;
  const CRZMenuContentNode* node = m_page->GetContentNodeByViewElem(button);
  if (const CRZChapterItem* chapter = node ? GetTitle()->GetChapterByName(node->GetContentName()) : nullptr)
    PlayTitle(chapter->GetStartPoint().ToMillisecond() + 10);
}

void CDVDNavigator::FollowChapters(const CBaseTime& position) {
  m_chapters.CheckCurPointTime(position, m_hasNextChapter, m_hasPreviousChapter, m_chapter);
}

void CDVDNavigator::SkipChapters(int count) {
  if (m_state != e_PreviewTitle || GetTitle()->GetChapterCount() == 0) return;
  // The cast matters: from chapter 0 a count of -1 gives -1, which is clamped to 0, while unsigned
  // arithmetic would wrap to a huge number.
  m_chapter = std::clamp(static_cast<int>(m_chapter) + count, 0, GetTitle()->GetChapterCount() - 1);
  // Must precede JumpTo, which may check the chapter at once. The flag makes that check keep the
  // index chosen here, whatever position is reported.
  m_chapters.SetIsSeekChapter(true);
  JumpTo(GetTitle()->GetChapter(m_chapter)->GetStartPoint().ToMillisecond() + 5);
}
