/*
 * Looks for files that a page's background and thumbnails have lost, and writes each again from
 * its source at the trim points the user had set. RestoreFiles goes on past a source that is gone
 * and returns the first such path, or an empty string. CPageTimelines calls it before it collects
 * the page's files.
 */
#include <QFile>

#include "KavroBased/service/Exception.h"
#include "ProjectData/menu/CRZMenuBGPlayItem.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "ProjectData/menu/CRZMenuThumbnailPlayItem.h"
#include "QtBased/DevUtils/Pictures.h"

// What the user has chosen for a page is kept in files of its own. Lost ones are made again of the film or
// the picture that they came from.

namespace {

// A portion needs its timeline as well as its picture, the other choices just the picture.
bool HasLostFiles(const CRZMenuBGFrame& frame) {
  const auto isLost = [](const QString& path) { return !QFile::exists(path); };
  switch (frame.GetBGMode()) {
    case CRZMenuBGFrame::e_TemplateDefault:
      return false;
    case CRZMenuBGFrame::e_VideoPortion:
      return isLost(frame.GetQvlFilePath()) || isLost(frame.GetTmpPicFilePath());
    default:
      return isLost(frame.GetTmpPicFilePath());
  }
}

bool HasLostFiles(const CRZMenuThumbnail& thumbnail) {
  const CRZMenuThumbnail::ThumbnailType type = thumbnail.GetThumbnailType();
  return (type == CRZMenuThumbnail::e_VideoPortion || type == CRZMenuThumbnail::e_VideoFrame) &&
         !QFile::exists(thumbnail.GetTmpPicFilePath());
}

void Open(CMenuPreviewItem& item, AVBased::IAVManager* manager) {
  item.SetAVManager(manager);
  item.SetMaxTrimLength(CRZMenuItem::loopLength);
  // A source that exists but can't be opened ends the restoring here; one that is gone is merely
  // noted.
  if (!item.OpenImporter()) ThrowPending("A menu page can't be drawn again");
}

}  // namespace

QString CRZMenuItem::RestoreFiles() {
  QString gone;
  const auto isThere = [&](const QString& source) {
    const bool there = QFile::exists(source);
    if (!there && gone.isEmpty()) gone = source;
    return there;
  };
  // The source is asked for only when something is lost: as long as the page's own files exist, it
  // may be gone without being reported.
  if (HasLostFiles(m_background) && isThere(m_background.GetSourceFilePath())) {
    CRZMenuBGPlayItem again(m_background);
    Open(again, m_manager);
    again.WriteFiles(m_background.GetTrimStartPoint(), m_ratio == e_Ratio16x9);
    m_background.SetMenuBGFramInfo(&again);
  }
  const QString title = m_background.GetSourceFilePath(), titlePicture = m_background.GetSourceViewPicPath();
  if (m_background.GetViewPicFilePath() == titlePicture && !QFile::exists(titlePicture) &&
      QFile::exists(title)) {
    CRZMenuBGPlayItem again(m_background);
    Open(again, m_manager);
    again.SavePictureAt(0, titlePicture);
    // The frame just saved is both input and output here, so it has to be written first.
    generateBlackBoderImage(titlePicture, titlePicture, GetPageSize());
  }
  for (CRZMenuVisibleElem* elem :
       GetVisibleElems(CRZMenuVisibleElem::ElemTypes(CRZMenuVisibleElem::e_Thumbnail) |
                       CRZMenuVisibleElem::e_ThumbnailButton)) {
    // A button holds its thumbnail, any other element asked for is one itself.
    const auto* button = dynamic_cast<CRZMenuThumbnailButton*>(elem);
    const auto& thumbnail = button ? *button->GetThumbnailItem() : *static_cast<CRZMenuThumbnail*>(elem);
    if (!HasLostFiles(thumbnail) || !isThere(thumbnail.GetThumbnailFilePath())) continue;
    CRZMenuThumbnailPlayItem again(thumbnail);
    Open(again, m_manager);
    // Written to the path of the original, not to that of the copy, so that what refers to it
    // finds it again.
    again.SavePictureAt(thumbnail.GetTrimStartPoint(), thumbnail.GetTmpPicFilePath());
  }
  return gone;
}
