/*
 * Ties a slideshow's background music to its switch, its file field and the player controls.
 * Setting a slideshow, flipping the switch and choosing a file end in updateBGMusicEditInfo, which
 * brings the widgets in line with the music. GetFault, Choose and updateBGMusicSetting need a
 * slideshow to be set.
 */
#include "SourceDataWidget/slideshow/CSlideMusic.h"

#include "Components/FileChoice.h"
#include "Preview/transport/Captions.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZSlideShowEditDlg.h"

namespace {

QString Refusal(const QString& file) {
  return CSlideMusic::tr("Invalid Audio File.", "无效的音频文件.") + "\n" + file;
}

}  // namespace

CSlideMusic::CSlideMusic(const Ui_VRZSlideShowEditDlg& form, AVBased::IAVManager* manager)
    : m_form(form),
      m_controls({form.btnPlayMusic, form.btnStopMusic, form.btnMute, form.cbxFadeIn, form.cbxFadeOut,
                  form.cbxAutoRepeat, form.sldVolume, form.trimBar, form.lblTime}) {
  m_controls.GetPlayer().SetAVManager(manager);
  connect(form.cbxEnableBGMusic, &QAbstractButton::toggled, this, [this](bool on) {
    // updateBGMusicEditInfo sets this box too, which emits toggled again when it changes. The
    // slideshow has the same value by then, so the comparison ends it there.
    if (!m_slideshow || on == m_slideshow->GetEnableBGMusic()) return;
    m_slideshow->SetEnableBGMusic(on);
    updateBGMusicEditInfo();
  });
  connect(form.btnBrowse, &QAbstractButton::clicked, this, &CSlideMusic::Browse);
  // What is typed there chooses nothing, and mustn't look as if it had.
  connect(form.edtMusicPath, &QLineEdit::editingFinished, this, [this] {
    if (m_slideshow) m_form.edtMusicPath->setText(m_slideshow->GetBackGroundMusicItem()->GetMusicFile());
  });
}

void CSlideMusic::SetSlideshow(CRZPicGroupItem* slideshow) {
  m_slideshow = slideshow;
  // The player must drop the old music here, as updateBGMusicEditInfo doesn't run for null.
  m_controls.SetItem(nullptr);
  m_controls.GetPlayer().slot_SetMute(false);
  if (slideshow) updateBGMusicEditInfo();
}

void CSlideMusic::updateBGMusicEditInfo() {
  const bool on = m_slideshow->GetEnableBGMusic();
  CRZMusicPlayItem* music = m_slideshow->GetBackGroundMusicItem();
  m_form.cbxEnableBGMusic->setChecked(on);
  m_form.edtMusicPath->setText(music->GetMusicFile());
  // The switch itself isn't among these, or music that is off could never be turned on again.
  for (QWidget* control :
       QWidgetList{m_form.edtMusicPath, m_form.btnBrowse, m_form.btnMute, m_form.sldVolume, m_form.cbxFadeIn,
                   m_form.cbxFadeOut, m_form.cbxAutoRepeat, m_form.btnPlayMusic, m_form.btnStopMusic,
                   m_form.trimBar, m_form.lblEffect, m_form.lblTrim, m_form.lblTime, m_form.lblTrimLength})
    control->setEnabled(on);
  m_controls.SetItem(music, on);
  Refresh();
}

QString CSlideMusic::GetFault() {
  const QString file = m_slideshow->GetBackGroundMusicItem()->GetMusicFile();
  // Music that is off or has no file is no fault. Otherwise the player decides, so it must have
  // been given the music before, as SetSlideshow does.
  const bool fine =
      !m_slideshow->GetEnableBGMusic() || file.isEmpty() || m_controls.GetPlayer().GetMediaEnabled();
  return fine ? QString() : Refusal(file);
}

void CSlideMusic::Browse() {
  const QString file = ChooseMusicFile(m_form.frmBGMusic->window());
  if (file.isEmpty()) return;
  // The path is remembered before Choose tries the file, so a refused one is remembered as well.
  CAppVariableInfo::GetInstance()->SetInfoValue(VARIABLE_INFO_AUDIOREPLACEFILE_PATH, file);
  Choose(file);
}

void CSlideMusic::Choose(const QString& file) {
  CRZMusicPlayItem* music = m_slideshow->GetBackGroundMusicItem();
  // The controls let go of the music while its file changes; updateBGMusicEditInfo gives it back,
  // whether the file was taken or not.
  m_controls.SetItem(nullptr);
  // The same file again counts as taken without being set anew; it just turns the fades and the
  // repeat on.
  const bool taken = file == music->GetMusicFile() || music->SetMusicFile(file);
  if (taken) {
    music->SetFadeIn(true);
    music->SetFadeOut(true);
    music->SetAutoRepeat(true);
  }
  updateBGMusicEditInfo();
  if (!taken) ExecWarningMessageBox(m_form.frmBGMusic->window(), Refusal(file));
}

// The item shortens its span by itself.
void CSlideMusic::updateBGMusicSetting() {
  CRZMusicPlayItem* music = m_slideshow->GetBackGroundMusicItem();
  const CBaseTime length = music->GetMaxTrimLength();
  if (!m_slideshow->GetEnableBGMusic() || music->GetTrimDuartion() >= length) return;
  // The end is set first and then read back, so the start can make up what the end couldn't give.
  // With a length of 30 s and a span from 10 to 25 the end is set to 40; should the setter hold it
  // at 35, the start becomes 5.
  music->SetTrimEndPoint(music->GetTrimStartPoint() + length);
  music->SetTrimStartPoint(music->GetTrimEndPoint() - length);
}

void CSlideMusic::Silence() {
  m_controls.GetPlayer().slot_Stop();
  m_controls.GetPlayer().slot_Close();
}

void CSlideMusic::Refresh() {
  m_controls.Refresh();
  m_form.lblTrimLength->setText(
      tr("Trim Length: %1", "剪辑长度:%1").arg(TimeText(m_controls.GetPlayer().GetTrimDuation())));
}
