#pragma once

#include "MenuEditWidget/dialogs/VMenuContentDlg.h"
#include "ProjectData/menu/CRZMenuBGFrame.h"

// The background of a page: the template's, a portion or one frame of a video, or a picture.
class VRZBGFrameSettingDlg final : public VMenuContentDlg {
  Q_OBJECT

 public:
  explicit VRZBGFrameSettingDlg(QWidget* parent = nullptr);

  void SetMenuBGFrame(const CRZMenuBGFrame* frame);  // before every exec(); the dialog works on a copy
  // The copy, until the next one is made. After OK it has all its files.
  CRZMenuBGFrame* GetBGFrameItem() const { return m_frame.get(); }
  void ReTranslate() override;

 signals:
  void signal_queryDVDFrameRatio(bool& wide);  // to be answered at once; unanswered is 4:3

 private:
  void setCopy(Choice choice, const QString& file) override;
  std::unique_ptr<CMenuPreviewItem> makePlayItem() const override;
  void takeResult(CMenuPreviewItem& item, Choice choice, const CBaseTime& picture) override;

  std::unique_ptr<CRZMenuBGFrame> m_frame;
};
