/*
 * Puts a title's thumbnail into the content dialog that VMenuContentDlg runs. SetThumbnailItem
 * makes the clone that setCopy resets, makePlayItem builds the preview from and takeResult writes
 * to, so it has to come first.
 */
#include "MenuEditWidget/dialogs/VRZCustomThumbnailDlg.h"

#include "ProjectData/menu/CRZMenuThumbnailPlayItem.h"

VRZCustomThumbnailDlg::VRZCustomThumbnailDlg(QWidget* parent) : VMenuContentDlg(parent) { ReTranslate(); }

void VRZCustomThumbnailDlg::ReTranslate() {
  VMenuContentDlg::ReTranslate();
  setWindowTitle(tr("Title Thumbnail", "Title缩略图"));
}

void VRZCustomThumbnailDlg::SetThumbnailItem(const CRZMenuThumbnail* item) {
  m_thumbnailItem.reset(item->Clone());
  const CRZMenuThumbnail::ThumbnailType type = m_thumbnailItem->GetThumbnailType();
  // A type other than these three is shown as the default.
  showCopy(type == CRZMenuThumbnail::e_VideoPortion ? e_Portion
           : type == CRZMenuThumbnail::e_VideoFrame ? e_Frame
           : type == CRZMenuThumbnail::e_OwnPicture ? e_Picture
                                                    : e_Default,
           m_thumbnailItem->GetThumbnailFilePath());
}

void VRZCustomThumbnailDlg::setCopy(Choice choice, const QString& file) {
  m_thumbnailItem->resetDefault();
  // The choice itself isn't stored here; takeResult sets the type on the item.
  if (choice != e_Default) m_thumbnailItem->SetThumbnailFilePath(file);
}

std::unique_ptr<CMenuPreviewItem> VRZCustomThumbnailDlg::makePlayItem() const {
  return std::make_unique<CRZMenuThumbnailPlayItem>(*m_thumbnailItem);
}

void VRZCustomThumbnailDlg::takeResult(CMenuPreviewItem& item, Choice choice, const CBaseTime& picture) {
  auto& chosen = static_cast<CRZMenuThumbnailPlayItem&>(item);
  if (choice == e_Picture) {
    chosen.SetThumbnailType(CRZMenuThumbnail::e_OwnPicture);
    // A picture of the user's own serves as the thumbnail file directly. For a video, the picture
    // at the given time is saved to a file below.
    chosen.SetThumbnailPicPath(chosen.GetThumbnailFilePath());
  } else if (choice != e_Default) {
    chosen.SetThumbnailType(choice == e_Frame ? CRZMenuThumbnail::e_VideoFrame
                                              : CRZMenuThumbnail::e_VideoPortion);
    chosen.SavePictureAt(picture, chosen.GetTmpPicFilePath());
  }
  m_thumbnailItem->SetThumbnailInfo(&chosen);
  // The time is noted after SetThumbnailInfo, so that nothing taken over from the item can replace
  // it.
  if (choice == e_Frame) noteFrameTime(*m_thumbnailItem, picture, item);
}
