/*
 * Puts a background into the content dialog that VMenuContentDlg runs. The base class handles the
 * choices and the preview, and reaches the background through setCopy, makePlayItem and
 * takeResult. These three work on m_frame, so SetMenuBGFrame has to make that clone first.
 */
#include "MenuEditWidget/dialogs/VRZBGFrameSettingDlg.h"

#include "ProjectData/menu/CRZMenuBGPlayItem.h"

namespace {

// By choice.
constexpr CRZMenuBGFrame::BGFrameMode modes[] = {CRZMenuBGFrame::e_TemplateDefault,
                                                 CRZMenuBGFrame::e_VideoPortion, CRZMenuBGFrame::e_VideoFrame,
                                                 CRZMenuBGFrame::e_OwnPicture};

}  // namespace

VRZBGFrameSettingDlg::VRZBGFrameSettingDlg(QWidget* parent) : VMenuContentDlg(parent) { ReTranslate(); }

void VRZBGFrameSettingDlg::ReTranslate() {
  VMenuContentDlg::ReTranslate();
  setWindowTitle(tr("Background Video/Image", "背景视频/图像"));
}

void VRZBGFrameSettingDlg::SetMenuBGFrame(const CRZMenuBGFrame* frame) {
  m_frame.reset(frame->Clone());
  // The position in modes is the Choice itself, so modes must keep the order of that enum:
  // e_VideoFrame is found at 2, which is e_Frame.
  showCopy(Choice(std::ranges::find(modes, m_frame->GetBGMode()) - modes), m_frame->GetSourceFilePath());
}

void VRZBGFrameSettingDlg::setCopy(Choice choice, const QString& file) {
  m_frame->resetDefault();
  m_frame->SetBGMode(modes[choice]);
  if (choice != e_Default) m_frame->SetSourceFilePath(file);
}

std::unique_ptr<CMenuPreviewItem> VRZBGFrameSettingDlg::makePlayItem() const {
  return std::make_unique<CRZMenuBGPlayItem>(*m_frame);
}

void VRZBGFrameSettingDlg::takeResult(CMenuPreviewItem& item, Choice choice, const CBaseTime& picture) {
  auto& chosen = static_cast<CRZMenuBGPlayItem&>(item);
  bool wide = false;
  // The answer comes back through the reference, so the slot must be connected directly. A queued
  // one would run after WriteFiles has used the value.
  emit signal_queryDVDFrameRatio(wide);
  chosen.SetBGMode(modes[choice]);
  chosen.WriteFiles(picture, wide);
  m_frame->SetMenuBGFramInfo(&chosen);
  if (choice == e_Frame) noteFrameTime(*m_frame, picture, item);
}
