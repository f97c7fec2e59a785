/*
 * Plays one source item at a time and keeps the buttons, seek bar and time label in step with it.
 * SetSourceItem hands the item to the frame view and, for a film, limits view and seeker to its
 * trims. The button slots act on the view and then call UpdateControlElemStates, which reads the
 * view's run state back. A timer does the same refresh, moves the time on and stops the view when
 * the item has ended.
 */
#include "Preview/VRZMainPlayer.h"

#include <QFile>

#include "Components/FileChoice.h"
#include "Preview/CEditProcessors.h"
#include "Preview/transport/Captions.h"
#include "Preview/transport/PlayWithSpace.h"
#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/CRZVideoItem.h"
#include "QtBased/widgets/Form.h"
#include "ui_VRZMainPlayer.h"

using namespace std::chrono_literals;

// m_ui is declared before m_seeker and m_volume, so the widgets that those two are given exist by
// then. Keep that order in the header.
VRZMainPlayer::VRZMainPlayer(QWidget* parent)
    : QFrame(parent),
      m_ui(SetUpForm<Ui_VRZMainPlayer>(this)),
      m_seeker(m_ui->sldPlayer, m_ui->frmPlayer, CSeeker::e_SeekThrottled),
      m_volume(m_ui->frmPlayer, m_ui->sldVolume, m_ui->btnVolume) {
  m_ui->btnPreNext->hide();
  m_ui->btnNext->hide();
  PlayWithSpace(m_ui->btnPlay);
  m_ui->sldPlayer->setEnableMouseWheel(false);
  m_ui->frmPlayer->SetSelfEffect(true);
  m_ui->frmPlayer->InitPlayer();
  m_seeker.ShowTimeUnderPointer();
  m_seeker.KeepLastSeekIn(this);
  TellPlayOrPause(m_ui->btnPlay);

  connect(&m_update, &QTimer::timeout, this, &VRZMainPlayer::slot_OnUpdatePlayerTime);
  // About seven ticks a second drive the time label, and they are also what notices the end of the
  // item.
  m_update.start(133ms);
}

// Lets the view go of the item while the form still exists.
VRZMainPlayer::~VRZMainPlayer() { SetSourceItem(nullptr, IRZSourceItem::e_NoSource); }

void VRZMainPlayer::SetAVManager(AVBased::IAVManager* manager) {
  m_processors = std::make_unique<CEditProcessors>(manager, m_ui->frmPlayer);
}

void VRZMainPlayer::SetSkinPath(const QString& skin) { m_ui->frmPlayer->SetSkinPath(skin); }

// ---- The item

bool VRZMainPlayer::SetSourceItem(IRZPlaySourceItem* item, IRZSourceItem::SourceType type) {
  // A title answers for its current film, but that film's trims aren't the title's.
  m_film = type == IRZSourceItem::e_Video ? GetVideoEditInfo(item) : nullptr;
  if (!m_ui->frmPlayer->SetSourceItem(item)) return false;
  m_seeker.CancelSeek();
  m_seeker.ForgetSeek();
  // The span of the previous item must not outlast it. ApplyTrimEdited sets a new one only when
  // m_film is set, so a title or slideshow keeps the empty span.
  m_seeker.SetSpan({});
  ApplyTrimEdited();
  SetEnablePlayer(item != nullptr);
  return true;
}

bool VRZMainPlayer::ApplyTrimEdited() {
  if (!m_film) return false;
  const int start = m_film->GetTrimStartPoint().ToMillisecond(),
            end = m_film->GetTrimEndPoint().ToMillisecond();
  // The view takes both trim points in milliseconds, while the seeker takes start and length in
  // seconds. Trims at 2000 and 5500 ms give it the span {2.0, 3.5}.
  m_ui->frmPlayer->SetTrimStartPoint(static_cast<unsigned>(start));
  m_ui->frmPlayer->SetTrimEndPoint(static_cast<unsigned>(end));
  m_seeker.SetSpan({{start / 1000.0, (end - start) / 1000.0}});
  return true;
}

// Disabling also drops the item, so enabling later needs a new SetSourceItem before there is
// anything to play.
void VRZMainPlayer::SetEnablePlayer(bool enable) {
  m_enabled = enable;
  if (!enable) {
    m_film = nullptr;
    m_ui->frmPlayer->SetSourceItem(nullptr);
    m_seeker.SetSpan({});
    m_ui->lblPlayTime->setText(PreciseTimeText(0, 0));
  }
  for (QWidget* control :
       std::initializer_list<QWidget*>{m_ui->btnPlay, m_ui->btnStop, m_ui->btnPreNext, m_ui->btnNext,
                                       m_ui->btnVolume, m_ui->sldPlayer, m_ui->sldVolume})
    control->setEnabled(enable);
  // Comes after the loop, because it narrows what was enabled there to what the run state allows.
  // With no item it returns early, and the controls stay as the loop left them.
  UpdateControlElemStates();
}

void VRZMainPlayer::UpdateFramePlayer() { m_ui->frmPlayer->update(); }
QRect VRZMainPlayer::GetFrameRect() const { return m_ui->frmPlayer->GetCRZDrawFrameRect(); }

// ---- Buttons

void VRZMainPlayer::Play() { on_btnPlay_clicked(true); }
void VRZMainPlayer::Pause() { on_btnPlay_clicked(false); }
void VRZMainPlayer::Stop() { on_btnStop_clicked(); }

// Play and Pause come here too, so checked is the wish to play and not the state of the button.
void VRZMainPlayer::on_btnPlay_clicked(bool checked) {
  m_seeker.ForgetSeek();
  VRZFramePlayer* view = m_ui->frmPlayer;
  auto* film = dynamic_cast<CRZVideoItem*>(view->GetSourceItem());
  // Its file may have gone since it was shown, or come back.
  if (checked && film && view->GetPlayerRunState() != e_RunPaused &&
      QFile::exists(film->GetSrcFileFullPath()) != view->GetVideoPlayer()->GetMediaEnabled()) {
    // Reached when the file on disk and the view's opened media disagree. The view is emptied
    // first, so that it gets the film afresh, and SetSourceItem then restores trims and span.
    view->SetSourceItem(nullptr);
    SetSourceItem(film, IRZSourceItem::e_Video);
  }
  // Asked only after the reload above, since for a film the answer depends on whether the view has
  // its media now.
  const QString missing = checked ? FindMissingFile() : QString();
  if (!checked)
    view->Pause();
  else if (missing.isEmpty())
    view->Play();
  // A click has already checked the button. If nothing began to play, this unchecks it before the
  // warning is given.
  UpdateControlElemStates();
  if (!missing.isEmpty()) WarnOfUnreadable(this, missing);
}

// Without which there is nothing to play. A title passes over those of its films that are gone.
QString VRZMainPlayer::FindMissingFile() const {
  // An empty result means that playing may be tried. A film is judged by the media that the view
  // has opened, a title by looking for its files on disk.
  const VRZFramePlayer* view = m_ui->frmPlayer;
  if (view->GetPlayerRunState() == e_RunPaused) return {};  // it is open, and plays on
  if (const auto* film = dynamic_cast<const CRZVideoItem*>(view->GetSourceItem()))
    return view->GetVideoPlayer()->GetMediaEnabled() ? QString() : film->GetSrcFileFullPath();
  const auto* title = dynamic_cast<const CRZTitleItem*>(view->GetSourceItem());
  QString first;
  for (const IRZSourceItem* child : title ? title->getChildItems() : std::vector<IRZSourceItem*>()) {
    const auto* film = dynamic_cast<const CRZVideoItem*>(child);
    // One child that is no film, or whose file exists, is enough to play the title. If films A and
    // B are both gone, the path of A is returned; if only A is gone, the result is empty.
    if (!film || QFile::exists(film->GetSrcFileFullPath())) return {};
    if (first.isEmpty()) first = film->GetSrcFileFullPath();
  }
  return first;
}

void VRZMainPlayer::on_btnStop_clicked() {
  m_seeker.ForgetSeek();
  m_ui->frmPlayer->Stop();
  UpdateControlElemStates();
}

void VRZMainPlayer::on_btnPreNext_clicked() {
  m_seeker.ForgetSeek();
  m_ui->frmPlayer->PreFrame();
  UpdateControlElemStates();
}

void VRZMainPlayer::on_btnNext_clicked() {
  m_seeker.ForgetSeek();
  m_ui->frmPlayer->NextFrame();
  UpdateControlElemStates();
}

// ---- Keeping up with the view

void VRZMainPlayer::slot_OnUpdatePlayerTime() {
  UpdateControlElemStates();
  const CBaseTime position = m_seeker.Follow(), length = m_seeker.GetLength();
  m_ui->lblPlayTime->setText(PreciseTimeText(position, length));
  // With nothing to play there is no end to wait for, and the volume goes back to 100 for the next
  // item.
  if (m_ui->frmPlayer->IsSourceItemEmpty()) return m_volume.SetVolume(100);
  if (!m_seeker.HasEnded()) return;
  on_btnStop_clicked();
  // Its file is there, but something else has been written to it.
  const auto* film = dynamic_cast<const CRZVideoItem*>(m_ui->frmPlayer->GetSourceItem());
  // The position was read before the stop. An end at position 0 of an item that has a length means
  // that nothing of it was played.
  if (film && position == 0 && length > 0) WarnOfUnreadable(this, film->GetSrcFileFullPath());
}

void VRZMainPlayer::UpdateControlElemStates() {
  const VRZFramePlayer* view = m_ui->frmPlayer;
  const RZPlayerRunState state = view->GetPlayerRunState();
  m_ui->btnPlay->setChecked(state == e_RunPlaying);
  // Without an item the enabled states are those that SetEnablePlayer chose, so only the check
  // mark is brought up to date.
  if (view->IsSourceItemEmpty()) return;
  m_ui->btnPlay->setEnabled(m_enabled);
  EnableStop(m_ui->btnStop, state == e_RunPlaying || state == e_RunPaused, m_ui->btnPlay);
  for (QWidget* control : std::initializer_list<QWidget*>{m_ui->btnPreNext, m_ui->btnNext, m_ui->sldVolume})
    control->setEnabled(state != e_RunClosed);
}

void VRZMainPlayer::ReTranslate() { m_ui->retranslateUi(this); }

bool VRZMainPlayer::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return QFrame::event(event);
}
