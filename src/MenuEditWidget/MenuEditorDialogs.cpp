/*
 * Opens the dialogs for background, music and thumbnail. Each slot fills its dialog from the page
 * or the selected element, waits in exec(), and passes an accepted result to a signal for all
 * pages or to the one target. The query slots answer through a bool reference whether a command
 * applies. As exec() keeps handling events, page and selection are checked again afterwards.
 */
#include "Components/VRZMenuBGItem.h"
#include "KavroBased/service/Guard.h"
#include "MenuEditWidget/VRZMenuEditWidget.h"
#include "MenuEditWidget/dialogs/VRZBGFrameSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZBGMusicSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZCustomThumbnailDlg.h"
#include "QtBased/windows/MessageBoxes.h"

// The page editor's dialogs. Each works on a copy. While one is open an import may go on, and replace the
// very page that it was opened for.

namespace {

// What a dialog gives has files, of which a page takes copies: the disk may have no room for them.
void TakeOver(QWidget* editor, const std::function<void()>& take) {
  // An exception left from earlier would otherwise be reported as this one's failure.
  GetKavroException()->Clear();
  Guard(take);
  if (GetKavroException()->GetExceptionCode() == 0) return;
  const QString reason = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
  ExecWarningMessageBox(
      editor, VRZMenuEditWidget::tr("The menu can't take it: %1", "菜单无法使用该文件：%1").arg(reason));
}

}  // namespace

void VRZMenuEditWidget::SetBGFrameDialog(VRZBGFrameSettingDlg* dialog) {
  m_backgroundDialog = dialog;
  connect(dialog, &VRZBGFrameSettingDlg::signal_queryDVDFrameRatio, this,
          &VRZMenuEditWidget::slot_queryDVDFrameRatio);
}

void VRZMenuEditWidget::slot_queryEnableBGFrame(bool& enable) {
  // The order matters: without a page the answer is false before m_page is followed.
  enable = m_page && m_menusOn && m_page->GetBGFrame()->GetEditable();
}

void VRZMenuEditWidget::slot_EditBGFrame() {
  // Remembered for comparison with m_page after the dialog. If an import has replaced the page,
  // this pointer may be dead, and the result meant for that page alone is dropped.
  CRZMenuItem* page = m_page;
  if (!m_backgroundDialog || !page || !page->GetBGFrame()->GetEditable()) return;
  m_backgroundDialog->SetMenuBGFrame(page->GetBGFrame());
  if (m_backgroundDialog->exec() != QDialog::Accepted) return;
  TakeOver(this, [&] {
    if (m_backgroundDialog->GetApplyToAll())
      emit signal_MenuBGFrameApplyToAll(m_backgroundDialog->GetBGFrameItem());
    else if (page == m_page)
      page->GetBGFrame()->SetMenuBGFramInfo(m_backgroundDialog->GetBGFrameItem());
  });
  // Read from m_page again, which may be another page by now, or none.
  if (m_page) m_ground->SetBGPicFilePath(m_page->GetBGFrame()->GetViewPicFilePath());
}

void VRZMenuEditWidget::slot_EditBGMusic() {
  CRZMenuItem* page = m_page;
  if (!m_musicDialog || !page) return;
  m_musicDialog->SetBGMusicItem(page->GetBGMusic());
  if (m_musicDialog->exec() != QDialog::Accepted) return;
  // The assignment copies the contents into the page's own music item, so pointers to that item
  // stay good.
  if (m_musicDialog->GetApplyToAll())
    emit signal_MenuMusicApplyToAll(m_musicDialog->GetBGMusicItem());
  else if (page == m_page)
    *page->GetBGMusic() = *m_musicDialog->GetBGMusicItem();
}

void VRZMenuEditWidget::slot_queryEnableCustomBGThumbnail(bool& enable) {
  // With nothing or several things selected, SelectedElem gives null, ThumbnailOf passes it on,
  // and the answer is false.
  enable = m_page && m_page->GetMenuType() != e_ChapterMenu && ThumbnailOf(SelectedElem());
}

void VRZMenuEditWidget::slot_CustomizeThumbnail() {
  CRZMenuVisibleElem* elem = SelectedElem();
  if (!m_thumbnailDialog || !ThumbnailOf(elem)) return;
  m_thumbnailDialog->SetThumbnailItem(ThumbnailOf(elem));
  if (m_thumbnailDialog->exec() != QDialog::Accepted) return;
  // The element may have been deleted meanwhile. PicItemOf only compares its address with those
  // still shown, and must find it before ThumbnailOf follows the pointer.
  TakeOver(this, [&] {
    if (m_thumbnailDialog->GetApplyToAll())
      emit signal_ThumbnailApplyToAll(m_thumbnailDialog->GetThumbnailItem());
    else if (CRZMenuThumbnail* thumbnail = PicItemOf(elem) ? ThumbnailOf(elem) : nullptr)
      thumbnail->SetThumbnailInfo(m_thumbnailDialog->GetThumbnailItem());
  });
  // All thumbnails are shown anew, since applying to all may have changed others on this page too.
  slot_UpdateThumbnails();
}
