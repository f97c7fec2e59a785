#pragma once

#include "MenuEditWidget/dialogs/VMenuContentDlg.h"
#include "ProjectData/menu/CRZMenuThumbnail.h"

// What a thumbnail shows: its title or chapter, a portion or one frame of a video, or a picture.
class VRZCustomThumbnailDlg final : public VMenuContentDlg {
  Q_OBJECT

 public:
  explicit VRZCustomThumbnailDlg(QWidget* parent = nullptr);

  void SetThumbnailItem(const CRZMenuThumbnail* item);  // before every exec(); the dialog works on a copy
  // The copy, until the next one is made. After OK it has its picture.
  CRZMenuThumbnail* GetThumbnailItem() const { return m_thumbnailItem.get(); }
  void ReTranslate() override;

 private:
  void setCopy(Choice choice, const QString& file) override;
  std::unique_ptr<CMenuPreviewItem> makePlayItem() const override;
  void takeResult(CMenuPreviewItem& item, Choice choice, const CBaseTime& picture) override;

  std::unique_ptr<CRZMenuThumbnail> m_thumbnailItem;
};
