/*
 * Edits background music with two objects: a clone of the page's music, and a play item that holds
 * the file, trim, fades and volume while the user tries them out. showMusic fills the play item
 * from the clone, and accept() writes it back. SetAVManager comes first, then SetBGMusicItem,
 * because openMusic needs both the manager and the clone.
 */
#include "MenuEditWidget/dialogs/VRZBGMusicSettingDlg.h"

#include "Components/FileChoice.h"
#include "ProjectData/CRZMusicPlayItem.h"
#include "QtBased/widgets/Form.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZBGMusicSettingDlg.h"

using namespace std::chrono_literals;

namespace {

// Runs in both directions between clone and play item, and from an old play item to a new one. The
// volume isn't included; showMusic and accept() copy it themselves.
template <class From, class To>
void CopyFadesAndLoop(const From& from, To& to) {
  to.SetFadeIn(from.GetFadeIn());
  to.SetFadeOut(from.GetFadeOut());
  to.SetAutoRepeat(from.GetAutoRepeat());
}

template <class From, class To>
void CopyTrim(const From& from, To& to) {
  to.SetTrimEndPoint(from.GetTrimEndPoint());  // first, or a late start would stop at the old end
  to.SetTrimStartPoint(from.GetTrimStartPoint());
}

}  // namespace

VRZBGMusicSettingDlg::VRZBGMusicSettingDlg(QWidget* parent)
    : VPollingDialog(parent, 133ms),
      m_ui(SetUpForm<Ui_VRZBGMusicSettingDlg>(this)),
      m_controls({m_ui->btnPlay, m_ui->btnStop, m_ui->btnMute, m_ui->cbxFadeIn, m_ui->cbxFadeOut,
                  m_ui->cbxAutoRepeat, m_ui->sldVolume, m_ui->trimBar, m_ui->lblTime, m_ui->edtStartTime,
                  m_ui->edtEndTime}) {
  AnswerWith(m_ui->btnBox);
  // A typed start that isn't allowed moves to the nearest time that is. Qt's default would bring
  // back the previous value.
  m_ui->edtStartTime->setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue);
  ReTranslate();
}

VRZBGMusicSettingDlg::~VRZBGMusicSettingDlg() = default;

void VRZBGMusicSettingDlg::ReTranslate() {
  m_ui->retranslateUi(this);
  setWindowTitle(tr("Background Music", "背景音乐"));
}

void VRZBGMusicSettingDlg::SetAVManager(AVBased::IAVManager* manager) {
  m_manager = manager;
  m_controls.GetPlayer().SetAVManager(manager);
}

bool VRZBGMusicSettingDlg::GetApplyToAll() const { return m_ui->cbxApplyToAll->isChecked(); }

void VRZBGMusicSettingDlg::SetBGMusicItem(const CRZMenuBGMusic* music) {
  m_music.reset(music->Clone());
  // The same dialog serves one page after another, so the mute, tick and focus of the last use are
  // cleared here.
  m_controls.GetPlayer().slot_SetMute(false);
  m_ui->cbxApplyToAll->setChecked(false);
  m_ui->cbxEnableBGMusic->setFocus();
  showMusic();
}

// ---- The music

std::unique_ptr<CRZMusicPlayItem> VRZBGMusicSettingDlg::openMusic(const QString& file) const {
  auto item = std::make_unique<CRZMusicPlayItem>();
  item->SetAVManager(m_manager);
  item->SetMusicFile(file);
  item->SetMaxTrimLength(m_music->GetMaxTrimLength());
  return item;
}

QString VRZBGMusicSettingDlg::findFault(const CRZMusicPlayItem& item) const {
  // An item keeps no path for a file that it can't play. Callers for whom no file at all is fine
  // must test for that before they ask.
  if (item.GetMusicFile().isEmpty()) return tr("Invalid Audio File.", "无效的音频文件.");
  if (item.GetDuration() < CTrimRules::shortest)
    return tr("The music must be at least one second long.", "音乐长度必须至少为一秒。");
  return {};
}

void VRZBGMusicSettingDlg::showMusic() {
  const QString file = m_music->GetMusicFilePath();
  std::unique_ptr<CRZMusicPlayItem> item = openMusic(file);
  CopyTrim(*m_music, *item);
  CopyFadesAndLoop(*m_music, *item);
  item->SetVolume(m_music->GetVolume());
  // Music that is off, or has no file, gives no warning. The item is checked before the move below
  // leaves the pointer null.
  WarnWhenShown(m_music->GetEnabled() && !file.isEmpty() ? findFault(*item) : QString());
  setPlayItem(std::move(item));
  m_ui->edtMusicPath->setText(file);
  m_ui->cbxEnableBGMusic->setChecked(m_music->GetEnabled());
  // setChecked only signals a change. When the tick stays as it was, this call is what brings the
  // other controls into line.
  on_cbxEnableBGMusic_toggled(m_music->GetEnabled());
}

void VRZBGMusicSettingDlg::setPlayItem(std::unique_ptr<CRZMusicPlayItem> item) {
  // The controls hold a bare pointer, so they switch to the new item, or to none, before the
  // assignment destroys the old one.
  m_controls.SetItem(item.get());
  m_playItem = std::move(item);
}

void VRZBGMusicSettingDlg::on_cbxEnableBGMusic_toggled(bool on) {
  if (!on) m_controls.GetPlayer().slot_Stop();
  for (QWidget* control : QWidgetList{m_ui->framePlay, m_ui->edtMusicPath, m_ui->btnBrowse, m_ui->cbxFadeIn,
                                      m_ui->cbxFadeOut, m_ui->cbxAutoRepeat})
    control->setEnabled(on);
  m_controls.Refresh();
}

// setChecked doesn't come here, so a fault that showMusic already reports isn't told twice.
void VRZBGMusicSettingDlg::on_cbxEnableBGMusic_clicked(bool on) {
  if (!on || m_ui->edtMusicPath->text().isEmpty()) return;
  if (const QString fault = findFault(*m_playItem); !fault.isEmpty()) ExecWarningMessageBox(this, fault);
}

void VRZBGMusicSettingDlg::on_btnBrowse_clicked() {
  const QString file = ChooseMusicFile(this);
  if (file.isEmpty()) return;
  std::unique_ptr<CRZMusicPlayItem> item = openMusic(file);
  if (const QString fault = findFault(*item); !fault.isEmpty()) {
    ExecWarningMessageBox(this, fault);
    return;
  }
  // Fades and loop carry over to the new file, but the trim doesn't, as it was set for the old
  // one. This has to happen before setPlayItem destroys the old item.
  CopyFadesAndLoop(*m_playItem, *item);
  setPlayItem(std::move(item));
  m_ui->edtMusicPath->setText(file);
}

void VRZBGMusicSettingDlg::on_btnDefault_clicked() {
  m_music->resetDefault();
  showMusic();
}

// ---- The end

void VRZBGMusicSettingDlg::accept() {
  for (QTimeEdit* field : {m_ui->edtStartTime, m_ui->edtEndTime}) field->interpretText();
  const bool enabled = m_ui->cbxEnableBGMusic->isChecked();
  // A file that can't be read now may be back when the disc is made.
  if (const QString file = m_playItem->GetMusicFile(); !file.isEmpty()) {
    m_music->SetMusicFilePath(file);
    // Reading the path back shows whether the clone took the file. Only then is the trim copied.
    // If the music is off, a refusal is passed over and the other settings are still stored.
    if (m_music->GetMusicFilePath() == file) {
      CopyTrim(*m_playItem, *m_music);
    } else if (enabled) {  // it went after it was chosen
      ExecWarningMessageBox(this, tr("Invalid Audio File.", "无效的音频文件."));
      return;
    }
  }
  m_music->SetEnabled(enabled);
  m_music->SetVolume(m_playItem->GetVolume());
  CopyFadesAndLoop(*m_playItem, *m_music);
  QDialog::accept();
}

void VRZBGMusicSettingDlg::done(int result) {
  // QDialog::accept() ends up here too, so accept() must have copied everything out of the play
  // item before it calls that.
  setPlayItem(nullptr);
  QDialog::done(result);
}
