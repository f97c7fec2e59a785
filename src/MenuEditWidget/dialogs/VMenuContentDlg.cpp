/*
 * Lets the user choose the default, a portion of a video, one frame of it or a picture, and
 * previews that choice. Choice and path are read from the form when needed; m_shownPath holds the
 * path last tried, and m_playItem is null if it couldn't be opened. A new choice or path goes
 * through showChoice, which passes it to setCopy and rebuilds the play item. The dialog is
 * accepted only with an open item that takeResult has taken.
 */
#include "MenuEditWidget/dialogs/VMenuContentDlg.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QScopedValueRollback>

#include "Components/FileChoice.h"
#include "KavroBased/service/Guard.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "QtBased/widgets/Form.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZBGFrameSettingDlg.h"

using namespace std::chrono_literals;

const CBaseTime VMenuContentDlg::longestPortion = CRZMenuItem::loopLength;

VMenuContentDlg::VMenuContentDlg(QWidget* parent)
    : VPollingDialog(parent, 233ms),
      m_ui(SetUpForm<Ui_VRZBGFrameSettingDlg>(this)),
      m_controls(*m_ui, m_ui->trimBar),
      m_trim(m_ui->trimBar, m_ui->edtStartTime, m_ui->edtEndTime) {
  AnswerWith(m_ui->btnBox);
  for (QTimeEdit* field : {m_ui->edtStartTime, m_ui->edtEndTime})
    field->setCorrectionMode(QAbstractSpinBox::CorrectToNearestValue);
  m_ui->trimBar->setMouseTracking(true);
  // The button that goes off reports too, so only the checked one counts. m_filling keeps showCopy
  // from starting a rebuild before its fields are filled.
  connect(m_ui->btnGFrameType, &QButtonGroup::buttonToggled, this, [this](QAbstractButton*, bool checked) {
    if (checked && !m_filling) showChoice();
  });
  connect(m_ui->cbxUseVideoFrame, &QCheckBox::toggled, this, &VMenuContentDlg::updateControlStates);
  connect(m_ui->btnBrowseVideo, &QToolButton::clicked, this, [this] { browse(ChooseVideoFile); });
  connect(m_ui->btnBrowsePicture, &QToolButton::clicked, this, [this] { browse(ChoosePictureFile); });
}

VMenuContentDlg::~VMenuContentDlg() { releasePlayItem(); }

void VMenuContentDlg::ReTranslate() { m_ui->retranslateUi(this); }

// The box may still be checked while it is disabled for the default, so the choice is asked first.
bool VMenuContentDlg::GetApplyToAll() const {
  return getChoice() != e_Default && m_ui->cbxApplyToAll->isChecked();
}

QSize VMenuContentDlg::calcSnapShotSize() const {
  return m_playItem ? m_playItem->GetSnapshotSize() : QSize();
}

// ---- The choice

VMenuContentDlg::Choice VMenuContentDlg::getChoice() const {
  if (m_ui->rbtnVideo->isChecked()) return m_ui->cbxUseVideoFrame->isChecked() ? e_Frame : e_Portion;
  return m_ui->rbtnPicture->isChecked() ? e_Picture : e_Default;
}

QLineEdit* VMenuContentDlg::getPathField() const {
  const Choice choice = getChoice();
  return choice == e_Default ? nullptr : choice == e_Picture ? m_ui->edtPicturePath : m_ui->edtVideoPath;
}

QString VMenuContentDlg::getPath() const { return getPathField() ? getPathField()->text() : QString(); }

void VMenuContentDlg::showCopy(Choice choice, const QString& file) {
  const QScopedValueRollback filling(m_filling, true);
  const bool video = choice == e_Portion || choice == e_Frame;
  QRadioButton* button = video                 ? m_ui->rbtnVideo
                         : choice == e_Picture ? m_ui->rbtnPicture
                                               : m_ui->rbtnDefault;
  button->setChecked(true);
  button->setFocus();
  m_ui->cbxUseVideoFrame->setChecked(choice == e_Frame);
  m_ui->cbxApplyToAll->setChecked(false);
  m_ui->edtVideoPath->setText(video ? file : QString());
  m_ui->edtPicturePath->setText(choice == e_Picture ? file : QString());
  WarnWhenShown(rebuildPlayItem());
  if (!m_playItem || !video) return;
  // Read before the seek and put back after it, so the item keeps the start it came with.
  const CBaseTime start = m_playItem->GetTrimStartPoint();
  if (start != 0) m_ui->frmContent->Seek(static_cast<unsigned>(start.ToMillisecond()));
  m_playItem->SetTrimStartPoint(start);  // a frame may lie in the last second
}

void VMenuContentDlg::browse(QString (*choose)(QWidget*)) {
  const QString file = choose(this);
  if (file.isEmpty()) return;
  // There is a field here, because each browse button is enabled only while its own kind is
  // chosen.
  getPathField()->setText(file);
  showChoice();
}

void VMenuContentDlg::showChoice() {
  // Must come before the rebuild: makePlayItem is given neither choice nor path.
  setCopy(getChoice(), getPath());
  const QString warning = rebuildPlayItem();
  if (m_playItem && getChoice() != e_Default) {
    // A newly chosen file begins with its first stretch, not with the times of the file before.
    m_playItem->SetTrimStartPoint(0);
    m_playItem->SetTrimEndPoint(longestPortion);
  }
  // The controls follow at once, and before a message box that waits for the user.
  slot_timer_trigger();
  if (!warning.isEmpty()) ExecWarningMessageBox(this, warning);
}

// What couldn't be opened may be there by now.
bool VMenuContentDlg::isPathOpen() const {
  return getPath() == m_shownPath && (m_playItem || m_shownPath.isEmpty());
}

// Return in a path that was typed opens it, instead of ending the dialog with the file before.
void VMenuContentDlg::keyPressEvent(QKeyEvent* event) {
  const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
  if (enter && !isPathOpen()) return showChoice();
  VPollingDialog::keyPressEvent(event);
  // So does Escape, when it has only left the field.
  if (event->key() == Qt::Key_Escape && isVisible() && getPath() != m_shownPath) showChoice();
}

// So does Tab, but only once: a path that won't do can be left.
bool VMenuContentDlg::focusNextPrevChild(bool next) {
  if (QLineEdit* field = getPathField(); field && field->hasFocus() && field->isModified()) {
    // Cleared before the attempt, so the next Tab passes even if the path couldn't be opened.
    field->setModified(false);
    if (!isPathOpen()) showChoice();
  }
  return VPollingDialog::focusNextPrevChild(next);
}

// ---- The preview

void VMenuContentDlg::releasePlayItem() {
  // The view and the trim fields hold plain pointers to the item, so both let go before it is
  // freed.
  m_ui->frmContent->SetSourceItem(nullptr);
  m_trim.SetItem(nullptr);
  m_playItem.reset();
}

QString VMenuContentDlg::rebuildPlayItem() {
  releasePlayItem();
  // Noted even if opening fails; otherwise accept would try the same bad path again each time.
  m_shownPath = getPath();
  const Choice choice = getChoice();
  QString warning = choice == e_Picture ? tr("Invalid Image File.", "无效的图片文件.")
                                        : tr("Invalid Video File.", "无效的视频文件.");
  Guard([&] {
    GetKavroException()->Clear();
    // Kept in a local until all checks are passed, so that an early return leaves m_playItem null.
    // A video named as the picture is refused, though it could be opened.
    std::unique_ptr<CMenuPreviewItem> item = makePlayItem();
    item->SetAVManager(m_avManager);
    item->SetMaxTrimLength(longestPortion);
    if (!item->OpenImporter()) return;
    if (choice == e_Picture && item->GetSourceType() != CMenuPreviewItem::e_PictureSource) return;
    if (choice != e_Default) {
      if (item->GetDuration() < CTrimRules::shortest) {
        warning = tr("The video must be at least one second long.", "视频长度必须至少为一秒。");
        return;
      }
      item->TakeFirstPicture();
    }
    m_playItem = std::move(item);
  });
  m_ui->frmContent->SetSourceItem(m_playItem.get());
  m_ui->frmContent->GetVideoPlayer()->UpdateVideo();
  updateControlStates();
  // An empty path isn't worth a warning, even without an item.
  return m_playItem || m_shownPath.isEmpty() ? QString() : warning;
}

void VMenuContentDlg::updateControlStates() {
  const Choice choice = getChoice();
  const bool video = m_ui->rbtnVideo->isChecked();
  const bool plays = m_playItem && m_playItem->GetSourceType() != CMenuPreviewItem::e_PictureSource;
  // For a single frame the player stays usable to look for it, while the time fields and the clip
  // in the bar are off.
  const bool trims = plays && choice == e_Portion;
  for (QWidget* control : QWidgetList{m_ui->edtVideoPath, m_ui->btnBrowseVideo}) control->setEnabled(video);
  for (QWidget* control : QWidgetList{m_ui->edtPicturePath, m_ui->btnBrowsePicture})
    control->setEnabled(choice == e_Picture);
  m_ui->frameVideoSetting->setEnabled(video && plays);
  for (QWidget* control :
       QWidgetList{m_ui->label_3, m_ui->label_2, m_ui->edtStartTime, m_ui->label, m_ui->edtEndTime})
    control->setEnabled(trims);
  m_ui->cbxApplyToAll->setEnabled(choice != e_Default);
  m_ui->btnBox->button(QDialogButtonBox::Ok)->setEnabled(m_playItem != nullptr);

  m_ui->frameTool->setEnabled(plays);
  m_ui->trimBar->SetMoveSliderMode(trims, trims);
  m_ui->trimBar->setDrawClip(trims);
  m_ui->trimBar->update();
  // The film's sound may outlast its pictures, and only these can be chosen.
  m_trim.SetItem(video && plays ? m_playItem.get() : nullptr,
                 [this] { return m_ui->frmContent->GetDuration(); });
}

void VMenuContentDlg::slot_timer_trigger() {
  m_controls.Refresh();
  m_trim.Refresh();
}

// ---- The end

void VMenuContentDlg::accept() {
  if (getPath() != m_shownPath) return showChoice();
  if (!m_playItem) return;
  // The position is read below and must not run on meanwhile.
  if (m_ui->frmContent->GetPlayerRunState() == e_RunPlaying) m_ui->frmContent->Pause();
  // A time still being typed is taken over before the start is read.
  for (QTimeEdit* field : {m_ui->edtStartTime, m_ui->edtEndTime}) field->interpretText();
  const CBaseTime start = m_playItem->GetTrimStartPoint();
  // A portion that starts at 12 gives the picture at 12, wherever the view stands. One that starts
  // at 0, like the other choices, gives the picture on screen.
  const CBaseTime picture = getChoice() == e_Portion && start != 0 ? start : m_controls.GetPosition();
  const bool written = Guard(false, [&] {
    takeResult(*m_playItem, getChoice(), picture);
    return true;
  });
  // This ends in done, which frees the play item, so takeResult had to come first. After a failure
  // the dialog stays open with its item.
  if (written) return QDialog::accept();
  const QString reason = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
  ExecWarningMessageBox(this, tr("The menu can't take it: %1", "菜单无法使用该文件：%1").arg(reason));
}

// Accepting and rejecting both come through here, so a closed dialog keeps no item.
void VMenuContentDlg::done(int result) {
  releasePlayItem();
  QDialog::done(result);
}
