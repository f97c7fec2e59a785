/*
 * Plays the timeline file that a page has written of itself, with one length for the loop and
 * another for the intro. Size and thumbnail are asked of the page each time, so they follow its
 * ratio and background.
 */
#include "ProjectData/menu/CRZMenuMovie.h"

#include "KavroBased/service/Guard.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuItem.h"

CRZMenuMovie::CRZMenuMovie(const CRZMenuItem* page, AVBased::IAVManager* manager)
    : CRZMenuPlayItem(page, CRZMenuItem::loopLength, manager) {}

CRZMenuAnimation::CRZMenuAnimation(const CRZMenuItem* page, AVBased::IAVManager* manager)
    : CRZMenuPlayItem(page, CRZMenuItem::introLength, manager) {}

QString CRZMenuPlayItem::GetThumbnailPicPath() const { return m_page->GetBGFrame()->GetViewPicFilePath(); }

unsigned CRZMenuPlayItem::GetPixelWidth() { return discWidth; }

unsigned CRZMenuPlayItem::GetPixelHeight() { return m_page->GetPageSize().height(); }

void CRZMenuPlayItem::FreeAVSource() {
  // The source goes first, as it may still be using the parts that m_played keeps alive.
  m_source.reset();
  m_played.reset();
}

bool CRZMenuPlayItem::UpdateAVSource() {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    FreeAVSource();
    const Owned<AVBased::IAVImporter> importer(
        NotNull(m_manager)->CreateImporterByFile(m_qvl.Path().toUtf8()));
    if (importer) m_source.reset(importer->CreateRawSource(0, 0, 0));
    if (!m_source) ThrowPending("The menu page can't be played");
    // Remembers which timeline this source plays, so that NeedUpdateSource notices when Rewritten
    // brings another.
    m_played = m_written;
    return true;
  });
}
