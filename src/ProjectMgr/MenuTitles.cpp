/*
 * Keeps the main, remark, title and chapter pages in step with the titles in the source data. A
 * change in the source arrives at a slot; those that can alter which titles have a place go
 * through FollowTitles, which renews the front pages, then the title pages, and then emits the
 * signals. UpdateTitlePages deals the titles out to the pages in order and has chapter pages built
 * for each title it places anew. Pages and nodes that drop out are handed to Retire, since edits
 * are still read from them and viewers haven't yet heard of the change.
 */
#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZSourceData.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"

using DiscPattern::MainThumbnail;
using DiscPattern::SonVideoBtn;

namespace {

// Puts the button on the page and ties it to a new content node, so that the node can later be
// found by its name and the button through its node.
void AddNode(CRZMenuItem& page, CRZMenuContentNode::NodeType type, CRZMenuThumbnailButton* button,
             const QString& name) {
  page.AddVisibleElem(button);
  auto* node = new CRZMenuContentNode(type);
  page.AddContentNode(node);
  node->SetNodeViewElem(button);
  node->SetContentName(name);
}

// Only for nodes whose view element is a thumbnail button, as AddNode sets it: the cast is
// unchecked.
CRZMenuThumbnail& ThumbnailOf(const CRZMenuContentNode& node) {
  return *static_cast<CRZMenuThumbnailButton*>(node.GetNodeViewElem())->GetThumbnailItem();
}

// What the user may have done for one title, wherever its button stands.
struct TitleEdits {
  CRZMenuContentNode* node;                     // with the chapter pages
  std::unique_ptr<CRZMenuThumbnail> thumbnail;  // a copy; null: not the user's own
};

// Must run before the pages are refilled, because afterwards the nodes no longer show which title
// had what.
std::vector<TitleEdits> NoteEdits(const std::vector<CRZMenuItem*>& titlePages) {
  std::vector<TitleEdits> edits;
  for (const CRZMenuItem* page : titlePages)
    for (int i = 0; i < page->GetContentNodeCount(); ++i) {
      CRZMenuContentNode* node = page->GetContentNode(i);
      const CRZMenuThumbnail& shown = ThumbnailOf(*node);
      // The thumbnail is copied because its button may leave the page before the edits are handed
      // on.
      edits.push_back({node, shown.IsCustomized() ? std::make_unique<CRZMenuThumbnail>(shown) : nullptr});
    }
  return edits;
}

void Number(const std::vector<CRZMenuItem*>& pages, const QString& name) {
  // Numbers follow the order of the pages and count from 1, so the first title page becomes "Title
  // Page1".
  for (size_t i = 0; i < pages.size(); ++i) pages[i]->SetMenuName(name + QString::number(i + 1));
}

}  // namespace

std::vector<CRZTitleItem*> CRZMenuMgr::Titles() const {
  std::vector<CRZTitleItem*> titles;
  // Without source data the list stays empty, and callers treat that like a source without titles.
  if (m_data) m_data->GetNoEmptyTitles(titles);
  return titles;
}

const CRZTitleItem* CRZMenuMgr::FirstTitle() const {
  const std::vector<CRZTitleItem*> titles = Titles();
  return titles.empty() ? nullptr : titles.front();
}

// ---- Main and remark page, which show the first titles

void CRZMenuMgr::UpdateFrontPages() {
  if (!FirstTitle()) return;  // they keep what they show
  if (m_main) {
    updateMainMenuContent();
    UpdateMenuSourceBG(m_main.get());
  } else {
    initMainMenu();
  }
  // An existing remark page is renewed whatever m_remarkOn says; the switch only decides whether a
  // missing one is made.
  if (m_remark)
    UpdateMenuSourceBG(m_remark.get());
  else if (m_remarkOn)
    initInstructionMenu();
}

void CRZMenuMgr::updateMainMenuContent() {
  const std::vector<CRZTitleItem*> titles = Titles();
  if (!m_main || titles.empty()) return;
  // Taken before the loop adds any, so index i pairs the i-th place of the template with the i-th
  // thumbnail that was already there.
  const auto thumbnails = m_main->GetVisibleElems(CRZMenuVisibleElem::e_Thumbnail);
  size_t i = 0;
  for (const MainThumbnail& info :
       m_ratio == e_Ratio16x9 ? m_template->main.main169 : m_template->main.main43) {
    auto* thumbnail = i < thumbnails.size() ? static_cast<CRZMenuThumbnail*>(thumbnails[i]) : nullptr;
    if (!thumbnail) {
      thumbnail = new CRZMenuThumbnail;
      m_main->AddVisibleElem(thumbnail);
      thumbnail->SetFullScreen(info.fullScreen);
      thumbnail->SetRights(info.flags);
      thumbnail->SetBGFilePath(QString::fromUtf8(info.bg));
      thumbnail->SetEntrance(info.entry);
      thumbnail->SetWindow(info.window, QString::fromUtf8(info.mask));
    }
    // Places without a title get the default content: with four places and two titles, the last
    // two do. A title that has gone therefore doesn't stay visible here.
    if (i < titles.size())
      ShowTitle(*thumbnail, CRZMenuThumbnail::e_MainMenuContent, *titles[i]);
    else
      thumbnail->SetDefaultContent(CRZMenuThumbnail::e_MainMenuContent, {}, {}, 0);
    ++i;
  }
  m_main->UpdateVisibleElemsLayer();
}

// ---- Title pages

// Gives every title its place, on as many pages as that takes. Returns the pages that changed.
std::vector<CRZMenuItem*> CRZMenuMgr::UpdateTitlePages() {
  std::vector<CRZMenuItem*> changed;
  const std::vector<CRZTitleItem*> titles = Titles();
  // Noted before the loop below, which takes nodes off the pages.
  const std::vector<TitleEdits> edits = NoteEdits(GetTitleMenus());
  auto next = titles.begin();
  int count = 0;
  // Each round fills one page, reusing the existing ones first. Seven titles on pages with room
  // for three are dealt out as 3, 3 and 1, and count ends at 3. Without a template or without
  // titles it stays 0, and all title pages are retired below.
  for (; m_template && next != titles.end(); ++count) {
    const bool first = count == 0;
    if (count == GetTitleMenuCount()) {
      // A new page without a place for a title would leave next where it is, and the loop would
      // add pages without end.
      if (Layout(e_TitleMenu, first).buttons.thumbnails.count < 1) break;
      m_titlePages.push_back(createMenuPage(e_TitleMenu, first, nullptr));
    }
    CRZMenuItem& page = *m_titlePages[count];
    // The last page takes just the titles that are left; going past end() would be undefined.
    const auto end = next + std::min<ptrdiff_t>(page.GetMaxContentCount(), titles.end() - next);
    if (updateTitlePageContent(page, {next, end})) changed.push_back(&page);
    UpdateMenuSourceBG(&page);
    next = end;
  }
  while (GetTitleMenuCount() > count) {
    Retire(std::move(m_titlePages.back()));
    m_titlePages.pop_back();
  }
  // A title that got another place takes its edits along. Its node of before is retired, but not yet freed.
  for (const auto& [before, thumbnail] : edits) {
    // Found by name: null when the title is gone, and the same node when it kept its place. In
    // both cases there is nothing to carry over.
    CRZMenuContentNode* now = GetTitleContentNode(before->GetContentName());
    if (!now || now == before) continue;
    now->ClearChildMenus();  // which nobody has seen
    // The old node gives up its chapter pages and the new one takes them over, hence the
    // release().
    for (Page& page : before->ClearChildMenus()) now->AddChildMenus({page.release()});
    if (thumbnail) Guard([&] { ThumbnailOf(*now).SetThumbnailInfo(thumbnail.get()); });
  }
  adjustTitlePageNames();
  // Comes last, when the number of pages is settled.
  adjustPageListSwitchButtons(GetTitleMenus());
  return changed;
}

// Titles that keep their place keep their button and their chapter pages. From the first one on that doesn't,
// the page is filled anew. False: all of them do.
bool CRZMenuMgr::updateTitlePageContent(CRZMenuItem& page, const std::vector<CRZTitleItem*>& titles) {
  // Counts how many titles at the front match the nodes already there. With nodes A B C D and
  // titles A C D, kept is 1: B, C and D are removed, then C and D get new buttons.
  const int count = static_cast<int>(titles.size());
  int kept = 0;
  while (kept < std::min(count, page.GetContentNodeCount()) &&
         page.GetContentNode(kept)->GetContentName() == titles[kept]->Name())
    ++kept;
  // Both counts must agree. With nodes A B C and titles A B, both titles match, but C still has to
  // go.
  if (kept == count && kept == page.GetContentNodeCount()) return false;

  // Removed from the back, so the kept nodes keep their indexes. The node is retired because
  // UpdateTitlePages reads its name and chapter pages later.
  while (page.GetContentNodeCount() > kept) {
    std::unique_ptr<CRZMenuContentNode> node = page.RemoveContentNode(page.GetContentNodeCount() - 1);
    page.RemoveVisiblElem(node->GetNodeViewElem());
    Retire(std::move(node));
  }
  // The first page has a layout of its own. The page must already be in m_titlePages to be
  // recognised as the first, so UpdateTitlePages appends it before filling it.
  const auto& places = Layout(e_TitleMenu, IndexOfTitleMenu(&page) == 0).buttons.thumbnails;
  for (int i = kept; i < count; ++i) {
    AddNode(page, CRZMenuContentNode::e_TitleNode, createTitleThumbnailButton(places.items[i], *titles[i]),
            titles[i]->Name());
    // AddNode has just appended node i, as the nodes before it are complete.
    UpdateChapterPages(*page.GetContentNode(i), *titles[i]);
  }
  return true;
}

void CRZMenuMgr::adjustTitlePageNames() { Number(GetTitleMenus(), "Title Page"); }

// ---- Chapter pages

// What they show of the title. False, and nothing changes: they are pages of other chapters.
bool CRZMenuMgr::RenewChapterPages(const CRZMenuContentNode& title, const CRZTitleItem& item) {
  std::vector<CRZMenuThumbnail*> shown;
  for (const CRZMenuItem* page : title.GetChildMenus())
    for (int i = 0; i < page->GetContentNodeCount(); ++i)
      shown.push_back(&ThumbnailOf(*page->GetContentNode(i)));
  // Compares file paths in order over all pages, and the lengths too: an added, removed or moved
  // chapter gives false before anything is touched.
  if (!std::ranges::equal(shown, item.GetChapters(), {}, &CRZMenuThumbnail::GetThumbnailFilePath,
                          &CRZChapterItem::GetQvlFilePath))
    return false;
  // The index runs on across the pages, just as shown was collected.
  for (size_t i = 0; i < shown.size(); ++i) ShowChapter(*shown[i], item, static_cast<int>(i));
  for (CRZMenuItem* page : title.GetChildMenus()) ShowBehind(*page, &item);
  return true;
}

// Builds the chapter pages from scratch. The new pages are attached to the title before they are
// filled, because updateChapterPageContent works out its first chapter from the page's position
// among them.
void CRZMenuMgr::UpdateChapterPages(CRZMenuContentNode& title, const CRZTitleItem& item) {
  for (Page& page : title.ClearChildMenus()) Retire(std::move(page));
  std::vector<CRZMenuItem*> pages;
  createChapterPages(item, pages);
  title.AddChildMenus(pages);
  for (CRZMenuItem* page : pages) updateChapterPageContent(title, item, *page);
  adjustPageListSwitchButtons(pages);
  adjustChapterPageNames(title);
}

// Fills an empty page with the chapters that those before it have no room for.
void CRZMenuMgr::updateChapterPageContent(const CRZMenuContentNode& title, const CRZTitleItem& item,
                                          CRZMenuItem& page) {
  int chapter = 0;
  // The page must belong to the title, or this loop wouldn't end. If the pages before it have room
  // for 4 and 6, this one starts with chapter index 10.
  for (int i = 0; title.GetChildMenu(i) != &page; ++i) chapter += title.GetChildMenu(i)->GetMaxContentCount();
  for (const SonVideoBtn& place : Layout(e_ChapterMenu, chapter == 0).buttons.thumbnails) {
    // Places after the last chapter stay empty.
    if (chapter == item.GetChapterCount()) break;
    AddNode(page, CRZMenuContentNode::e_ChapterNode, createChapterThumbnailButton(place, item, chapter),
            item.GetChapter(chapter)->GetName());
    ++chapter;
  }
}

void CRZMenuMgr::adjustChapterPageNames(const CRZMenuContentNode& title) {
  Number(title.GetChildMenus(), "Chapter Page");
}

// ---- All pages

void CRZMenuMgr::updateAllMenus() {
  // Builds all pages anew. The title pages are gone before UpdateTitlePages notes any edits, so
  // the user's thumbnails and chapter pages are not carried over here.
  if (!m_template) return;
  initMainMenu();
  for (Page& page : m_titlePages) Retire(std::move(page));
  m_titlePages.clear();
  UpdateTitlePages();
  if (m_remark || (m_remarkOn && !Titles().empty())) initInstructionMenu();
}

// ---- What the source list reports. It may hold its lock, so only the model is asked.

// After titles came, went or changed places. Whoever shows pages must hear of all that is about to be freed.
void CRZMenuMgr::FollowTitles(Telling telling) {
  // Read before the pages change, to tell below whether their number did. From 2 to 3 pages only
  // the count is reported; from 2 to 1 the changed pages come first, then the count.
  const int before = GetTitleMenuCount();
  UpdateFrontPages();
  const std::vector<CRZMenuItem*> changed = UpdateTitlePages();
  if (telling == Telling::e_AllAtOnce)
    emit signal_MenusContentChanged();
  else if (GetTitleMenuCount() <= before)  // a new page says it all
    for (CRZMenuItem* page : changed) emit signal_MenuDataChanged(page, e_ContentChanged);
  if (GetTitleMenuCount() != before) emit signal_TitleMenuCountChanged();
  TellDuration();
}

void CRZMenuMgr::slot_TitleAdded(QString name) {
  Guard([&] {
    const CRZTitleItem* title = m_data->GetTitleItemByName(name);
    // A title without children gets no place yet; slot_TitleContentChanged gives it one once it
    // has some.
    if (title && title->ChildCount()) FollowTitles(Telling::e_EachPage);
  });
}

void CRZMenuMgr::slot_TitleRemoved(QString name) {
  // A title without a node was on no title page, so nothing has to move up.
  if (GetTitleContentNode(name)) Guard([&] { FollowTitles(Telling::e_EachPage); });
}

void CRZMenuMgr::slot_TitlesRemoved() {
  Guard([&] { FollowTitles(Telling::e_AllAtOnce); });
}

void CRZMenuMgr::slot_TitlesOrderChanged() {
  Guard([&] { FollowTitles(Telling::e_AllAtOnce); });
}

void CRZMenuMgr::slot_AllTitleCleared() {
  Guard([&] {
    FollowTitles(Telling::e_EachPage);
    emit signal_AllMenuCleared();
  });
}

void CRZMenuMgr::slot_TitleNameChanged(QString before, QString now) {
  CRZMenuContentNode* node = GetTitleContentNode(before);
  if (!node) return;
  // Looked up before the renaming, since the old name finds nothing afterwards.
  CRZMenuItem* page = GetTitleMenuOfTitleNode(before);
  node->SetContentName(now);
  emit signal_MenuDataChanged(page, e_NameChanged);
}

void CRZMenuMgr::slot_TitleContentChanged(QString name) {
  Guard([&] {
    const CRZTitleItem* title = m_data->GetTitleItemByName(name);
    CRZMenuContentNode* node = GetTitleContentNode(name);
    // Four cases: nothing to show and nothing shown ends here; first content gives the title a
    // place; lost content takes it away; otherwise the title stays where it is and is renewed in
    // place.
    if (!title || (!node && !title->ChildCount())) return;
    if (!node) return FollowTitles(Telling::e_EachPage);
    if (!title->ChildCount()) return FollowTitles(Telling::e_AllAtOnce);
    UpdateFrontPages();
    if (auto* button = dynamic_cast<CRZMenuThumbnailButton*>(node->GetNodeViewElem()))
      ShowTitle(*button->GetThumbnailItem(), CRZMenuThumbnail::e_TitleContent, *title);
    CRZMenuItem* page = GetTitleMenuOfTitleNode(name);
    // The page's background is renewed only when its first title has changed.
    if (node == page->GetContentNode(0)) UpdateMenuSourceBG(page);
    // Renews the chapter pages and emits the signals for this change as well.
    slot_TitleChapterChanged(name);
  });
}

void CRZMenuMgr::slot_TitleChapterChanged(QString name) {
  Guard([&] {
    const CRZTitleItem* title = m_data->GetTitleItemByName(name);
    CRZMenuContentNode* node = GetTitleContentNode(name);
    if (!title || !node) return;
    // Renewing in place keeps the chapter buttons. If the chapters differ, the pages are rebuilt
    // and edits made on them are lost.
    if (!RenewChapterPages(*node, *title)) UpdateChapterPages(*node, *title);
    emit signal_MenuDataChanged(GetTitleMenuOfTitleNode(name), e_ContentChanged);
    TellDuration();
  });
}
