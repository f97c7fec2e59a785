/*
 * Makes the Preview page when it is first asked for, and stops its player when titles, items or
 * menu pages are about to change. It also counts the imports under way and lets the page rest
 * while there are some. The count runs without a page too, and a page that is made during an
 * import starts at rest.
 */
#include "main/CPreviewing.h"

#include "Preview/dvd/VRZDVDPreviewPageWidget.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourcePageWidget.h"

CPreviewing::CPreviewing(const CServices& services, CProject& project, const VRZSourcePageWidget& sourcePage)
    : m_services(services), m_project(project) {
  // The player stops a moment after its page is left: a quick hand is on another page before that.
  using List = VRZSourceDataWidget;
  // The fold connects each signal it is given, so one more change that must stop the player is one
  // more argument.
  const auto stopAt = [&](auto... changes) {
    (connect(sourcePage.GetSourceDataWidget(), changes, this, &CPreviewing::Stop), ...);
  };
  stopAt(&List::signal_clearAllTitles, &List::signal_removeSouItems, &List::signal_move_titles,
         &List::signal_move_sourceItems, &List::signal_move_sourceItems_to, &List::signal_cloneSourceItem);
  connect(&project.menus, &CRZMenuMgr::signal_BeforeFreePages, this, &CPreviewing::Stop);

  // Files can be added from every page.
  connect(&sourcePage, &VRZSourcePageWidget::signal_ImportMediaFiles, this, [this] { CountImports(1); });
  const auto importEndsAt = [&](auto... ends) {
    (connect(&project.sources, ends, this, [this] { CountImports(-1); }), ...);
  };
  // An import has to end in exactly one of these signals, or the count drifts: with two begun and
  // one ended it is 1, and the page still rests.
  importEndsAt(&CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &CRZMediaSrcMgr::signal_OnImportCancelled,
               &CRZMediaSrcMgr::signal_InitFailed);
}

CPreviewing::~CPreviewing() = default;

QWidget* CPreviewing::GetPage() {
  if (m_page) return m_page.get();
  m_page = std::make_unique<VRZDVDPreviewPageWidget>();
  m_page->SetAVManager(m_services.media.get());
  m_page->SetSourceData(&m_project.data);
  m_page->SetMenuMgr(&m_project.menus);
  m_page->SetOutputMgr(&m_project.output);
  if (m_imports > 0) m_page->SetResting(true);
  connect(m_page.get(), &VRZDVDPreviewPageWidget::signal_BeforeHideShowEvent, this,
          &CPreviewing::signal_BeforeHideShowEvent);
  return m_page.get();
}

void CPreviewing::Stop() {
  if (m_page) m_page->slot_clearAllTitles();
}

void CPreviewing::CountImports(int more) {
  m_imports += more;
  if (m_page) m_page->SetResting(m_imports > 0);
}
