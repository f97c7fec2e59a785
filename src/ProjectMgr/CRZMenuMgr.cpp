/*
 * Keeps the menu's switches, finds the page or title that a page belongs to, and adds up how long
 * the menu plays. The switches are read once by initConfigure, live in members while the program
 * runs, and go back to the settings in the destructor. Switching the menu or its chapter pages off
 * deletes no page; it only changes which pages PagesOnDisc lists and so what the total comes to. A
 * new ratio or template has all pages built anew, and the new total is announced after that.
 */
#include "ProjectMgr/CRZMenuMgr.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/ListHelpers.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

CRZMenuMgr::CRZMenuMgr(QObject* parent) : QObject(parent) {
  qRegisterMetaType<DataChangeType>();
  qRegisterMetaType<CBaseTime>();
  qRegisterMetaType<DVDFrameRatio>();
}

CRZMenuMgr::~CRZMenuMgr() {
  auto* settings = CAppVariableInfo::GetInstance();
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_NO_MENU, m_noMenu);
  settings->SetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, static_cast<int>(m_ratio));
  settings->SetInfoValue(VARIABLE_INFO_ENABLE_INSTRUCTION_MENU, m_remarkOn);
  settings->SetInfoValue(VARIABLE_INFO_ENABLE_CHAPTER_MENU, m_chapterPagesOn);
}

// The template may still be null here if none was loaded; initConfigure then turns the menu off.
void CRZMenuMgr::SetMenuStyleMgr(CRZMenuStyleMgr* styles) {
  m_styles = styles;
  m_template = styles->GetMenuStyleInfo();
}

void CRZMenuMgr::initConfigure() {
  auto* settings = CAppVariableInfo::GetInstance();
  // The style manager is asked only when there is a template, so a missing one ends the test
  // before m_styles is used.
  const bool usable = m_template && m_styles->getCurMenuStyleID();
  if (!usable || settings->GetInfoValue(STR_VARIABLECONFG_NAME_NO_MENU, false).toBool()) SetNoMenu(true);
  const int ratio = settings->GetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO).toInt();
  // Whatever is stored, only two ratios can come out: anything but 16:9 counts as 4:3. The
  // corrected value is written back at once, so the setting and the member agree.
  m_ratio = ratio == e_Ratio16x9 ? e_Ratio16x9 : e_Ratio4x3;
  if (ratio != m_ratio)
    settings->SetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, static_cast<int>(m_ratio));
  m_remarkOn = settings->GetInfoValue(VARIABLE_INFO_ENABLE_INSTRUCTION_MENU).toBool();
  m_chapterPagesOn = settings->GetInfoValue(VARIABLE_INFO_ENABLE_CHAPTER_MENU).toBool();
}

// ---- Switches

void CRZMenuMgr::SetNoMenu(bool on) {
  // The flag comes first because the total depends on it: with the menu off, TellDuration
  // announces zero.
  m_noMenu = on;
  TellDuration();
  emit signal_EnalbeMenuStateChanged(!on);
}

void CRZMenuMgr::SetEnableInstructionMenu(bool on) {
  if (on == m_remarkOn) return;
  Guard([&] {
    m_remarkOn = on;
    // The remark page is built the first time it is wanted and kept when switched off, so
    // switching it on again finds it as it was.
    if (on && !m_remark) initInstructionMenu();
    adjustMainMenuTextBtns();
    emit signal_EnableInstructionMenuStateChanged(on);
    TellDuration();
  });
}

void CRZMenuMgr::slot_EnableChapterPage(bool on) {
  m_chapterPagesOn = on;
  TellDuration();
}

void CRZMenuMgr::SetDVDFrameRatio(DVDFrameRatio ratio) {
  // The new ratio is stored before the pages are built, and the old one decides whether that is
  // needed at all.
  if (std::exchange(m_ratio, ratio) != ratio) updateAllMenus();
}

void CRZMenuMgr::slot_ChangeDVDRatio(DVDFrameRatio ratio) {
  if (ratio == m_ratio) return;
  Guard([&] {
    SetDVDFrameRatio(ratio);
    emit signal_DVDRatioChanged(ratio);
    TellDuration();
  });
}

void CRZMenuMgr::slot_MenuStyleChanged() {
  Guard([&] {
    // The pointer held so far belongs to the previous template, so it is fetched anew before any
    // page is built from it.
    m_template = m_styles->GetMenuStyleInfo();
    updateAllMenus();
    emit signal_MenuStyleChanged();
    TellDuration();
  });
}

// Keeps replaced objects alive until the event loop runs again. Only the first one of a batch
// posts the call: three pages retired in one slot give one signal and one clearing. The signal
// precedes the clearing, so its receivers can still let go of living pages.
void CRZMenuMgr::Retire(std::shared_ptr<void> gone) {
  if (!gone) return;
  if (m_retired.empty())
    QMetaObject::invokeMethod(
        this,
        [this] {
          emit signal_BeforeFreePages();
          m_retired.clear();
        },
        Qt::QueuedConnection);
  m_retired.push_back(std::move(gone));
}

// ---- Finding pages

std::vector<CRZMenuItem*> CRZMenuMgr::GetTitleMenus() const { return Pointers(m_titlePages); }

CRZMenuItem* CRZMenuMgr::GetTitleMenu(int index) const { return EntryOrLast(m_titlePages, index); }

int CRZMenuMgr::IndexOfTitleMenu(const CRZMenuItem* page) const {
  // Compares addresses only, so a pointer that isn't in the list, null included, gives -1 without
  // being looked into.
  const auto found = std::find_if(m_titlePages.begin(), m_titlePages.end(),
                                  [&](const Page& one) { return one.get() == page; });
  return found == m_titlePages.end() ? -1 : static_cast<int>(found - m_titlePages.begin());
}

CRZMenuItem* CRZMenuMgr::GetTitleMenuByName(QString name) const {
  for (const Page& page : m_titlePages)
    if (page->GetMenuName() == name) return page.get();
  return nullptr;
}

CRZMenuItem* CRZMenuMgr::GetTitleMenuOfTitleNode(QString title) const {
  for (const Page& page : m_titlePages)
    if (page->GetContentNodeByName(title)) return page.get();
  return nullptr;
}

CRZMenuContentNode* CRZMenuMgr::GetTitleContentNode(QString title) const {
  const CRZMenuItem* page = GetTitleMenuOfTitleNode(title);
  return page ? page->GetContentNodeByName(title) : nullptr;
}

CRZMenuContentNode* CRZMenuMgr::TitleNodeOfChapterMenu(const CRZMenuItem* page) const {
  for (const Page& titles : m_titlePages)
    for (int i = 0; i < titles->GetContentNodeCount(); ++i) {
      CRZMenuContentNode* title = titles->GetContentNode(i);
      for (const CRZMenuItem* chapters : title->GetChildMenus())
        if (chapters == page) return title;
    }
  return nullptr;
}

CRZMenuItem* CRZMenuMgr::GetTitleMenuOfChapterMenu(const CRZMenuItem* page) const {
  // Goes up from the chapter page to its title, then finds the title page by that title's name.
  const CRZMenuContentNode* title = TitleNodeOfChapterMenu(page);
  return title ? GetTitleMenuOfTitleNode(title->GetContentName()) : nullptr;
}

const DiscPattern::PageLayout* CRZMenuMgr::LayoutOf(const CRZMenuItem* page) const {
  // Main and remark page count as the first of their kind. The remark page is compared directly,
  // not through GetInstructionMenu, so it has a layout even while it is off.
  if (page == m_main.get() || page == m_remark.get()) return &Layout(page->GetMenuType(), true);
  if (const int index = IndexOfTitleMenu(page); index >= 0) return &Layout(e_TitleMenu, index == 0);
  const CRZMenuContentNode* title = TitleNodeOfChapterMenu(page);
  return title ? &Layout(e_ChapterMenu, title->GetChildMenu(0) == page) : nullptr;
}

// Lists each title page followed by the chapter pages of its titles. With two title pages and two
// chapter pages under the first: main, title 1, both its chapter pages, title 2, remark.
std::vector<CRZMenuItem*> CRZMenuMgr::PagesOnDisc() const {
  std::vector<CRZMenuItem*> pages;
  if (m_main) pages.push_back(m_main.get());
  for (const Page& titles : m_titlePages) {
    pages.push_back(titles.get());
    for (int i = 0; m_chapterPagesOn && i < titles->GetContentNodeCount(); ++i)
      for (CRZMenuItem* chapters : titles->GetContentNode(i)->GetChildMenus()) pages.push_back(chapters);
  }
  if (CRZMenuItem* remark = GetInstructionMenu()) pages.push_back(remark);
  return pages;
}

CBaseTime CRZMenuMgr::GetMenusTotalDuartion() const {
  CBaseTime total;
  // Without title pages the total is zero, even if a main or remark page exists.
  if (m_noMenu || m_titlePages.empty()) return total;
  for (const CRZMenuItem* page : PagesOnDisc()) total += page->GetTotalDuration();
  return total;
}
