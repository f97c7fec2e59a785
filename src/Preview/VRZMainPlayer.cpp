#include "Preview/VRZMainPlayer.h"

#include <QApplication>
#include <QMouseEvent>
#include <QShortcut>
#include <QSignalBlocker>
#include <QToolTip>

#include "ProjectData/effects/CAudioEffectProc.h"
#include "ProjectData/effects/CEffectsProc.h"
#include "ProjectData/effects/CRZImageWatermarkProc.h"
#include "ProjectData/effects/CRZTextWatermarkProc.h"
#include "QtBased/DevUtils/Formatting.h"
#include "ui_VRZMainPlayer.h"

using namespace std::chrono_literals;

namespace {

QString ToText(const CBaseTime& time) {
  return QString::fromStdString(CBaseTimeFormat::BaseTimeToStrHH_MM_SS_MS(time));
}

}  // namespace

VRZMainPlayer::VRZMainPlayer(QWidget* parent) : QFrame(parent), m_ui(new Ui_VRZMainPlayer) {
  m_ui->setupUi(this);
  m_ui->btnPreNext->hide();
  m_ui->btnNext->hide();
  // Space plays and pauses, unless the user has gone to another button with the keyboard.
  connect(new QShortcut(Qt::Key_Space, this), &QShortcut::activated, this, [this] {
    auto* focused = qobject_cast<QAbstractButton*>(QApplication::focusWidget());
    (focused ? focused : m_ui->btnPlay)->click();
  });
  m_ui->sldPlayer->setEnableMouseWheel(false);
  m_ui->frmPlayer->SetSelfEffect(true);
  m_ui->frmPlayer->InitPlayer();
  for (QWidget* control : std::initializer_list<QWidget*>{m_ui->sldPlayer, m_ui->sldVolume, m_ui->btnVolume})
    control->installEventFilter(this);

  m_sliderCheck.setSingleShot(true);
  m_sliderCheck.setInterval(100ms);
  connect(&m_sliderCheck, &QTimer::timeout, this, &VRZMainPlayer::slot_OnCheckPlaySliderTimerTrigger);
  connect(&m_update, &QTimer::timeout, this, &VRZMainPlayer::slot_OnUpdatePlayerTime);
  m_update.start(133ms);
}

VRZMainPlayer::~VRZMainPlayer() { SetSourceItem(nullptr, IRZSourceItem::e_NoSource); }

void VRZMainPlayer::SetAVManager(AVBased::IAVManager* manager) {
  m_effects = std::make_unique<CEffectsProc>(manager);
  m_textWatermark = std::make_unique<CRZTextWatermarkProc>(manager);
  m_imageWatermark = std::make_unique<CRZImageWatermarkProc>(manager);
  m_audioEffects = std::make_unique<CAudioEffectProc>(manager);
  m_ui->frmPlayer->SetEffectProc(m_effects.get());
  m_ui->frmPlayer->SetTextWatermarkProc(m_textWatermark.get());
  m_ui->frmPlayer->SetImageWatermarkProc(m_imageWatermark.get());
  m_ui->frmPlayer->SetAudioEffectProc(m_audioEffects.get());
}

void VRZMainPlayer::SetSkinPath(const QString& skin) { m_ui->frmPlayer->SetSkinPath(skin); }

// ---- The item

bool VRZMainPlayer::SetSourceItem(IRZPlaySourceItem* item, IRZSourceItem::SourceType type) {
  // A title answers for its current film, but that film's trims aren't the title's.
  m_film = type == IRZSourceItem::e_Video ? GetVideoEditInfo(item) : nullptr;
  if (!m_ui->frmPlayer->SetSourceItem(item)) return false;
  m_spanStart = 0;
  m_spanLength = m_ui->frmPlayer->GetDuration();
  ApplyTrimEdited();
  UpdateFramePlayer();
  SetEnablePlayer(item != nullptr);
  return true;
}

bool VRZMainPlayer::ApplyTrimEdited() {
  if (!m_film) return false;
  const int start = m_film->GetTrimStartPoint().ToMillisecond(),
            end = m_film->GetTrimEndPoint().ToMillisecond();
  m_ui->frmPlayer->SetTrimStartPoint(static_cast<unsigned>(start));
  m_ui->frmPlayer->SetTrimEndPoint(static_cast<unsigned>(end));
  m_spanStart = start / 1000.0;
  m_spanLength = (end - start) / 1000.0;
  return true;
}

void VRZMainPlayer::SetEnablePlayer(bool enable) {
  m_enabled = enable;
  if (!enable) {
    m_film = nullptr;
    m_ui->frmPlayer->SetSourceItem(nullptr);
    m_spanLength = 0;
    ShowTime(0);
  }
  for (QWidget* control :
       std::initializer_list<QWidget*>{m_ui->btnPlay, m_ui->btnStop, m_ui->btnPreNext, m_ui->btnNext,
                                       m_ui->btnVolume, m_ui->sldPlayer, m_ui->sldVolume})
    control->setEnabled(enable);
  UpdateControlElemStates();
}

void VRZMainPlayer::UpdateFramePlayer() { m_ui->frmPlayer->update(); }
QRect VRZMainPlayer::GetFrameRect() const { return m_ui->frmPlayer->GetCRZDrawFrameRect(); }

// ---- Buttons

void VRZMainPlayer::ForgetSeek() {
  m_seekedTo = 0;
  m_seeked = false;
}

void VRZMainPlayer::Play() { on_btnPlay_clicked(true); }
void VRZMainPlayer::Pause() { on_btnPlay_clicked(false); }
void VRZMainPlayer::Stop() { on_btnStop_clicked(); }

void VRZMainPlayer::on_btnPlay_clicked(bool checked) {
  ForgetSeek();
  checked ? m_ui->frmPlayer->Play() : m_ui->frmPlayer->Pause();
  m_ui->btnPlay->setChecked(checked);  // the next update corrects it
}

void VRZMainPlayer::on_btnPlay_toggled(bool checked) {
  m_ui->btnPlay->setToolTip(checked ? tr("Pause", "暂停") : tr("Play", "播放"));
}

void VRZMainPlayer::on_btnStop_clicked() {
  ForgetSeek();
  const bool stopped = m_ui->frmPlayer->GetPlayerRunState() == e_RunStopped;
  if (!m_ui->frmPlayer->Stop()) return;
  m_ui->btnPlay->setChecked(false);
  if (!stopped) UpdateFramePlayer();
}

void VRZMainPlayer::on_btnPreNext_clicked() {
  ForgetSeek();
  m_ui->frmPlayer->PreFrame();
  UpdateControlElemStates();
}

void VRZMainPlayer::on_btnNext_clicked() {
  ForgetSeek();
  m_ui->frmPlayer->NextFrame();
  UpdateControlElemStates();
}

// ---- Volume: slider, button and view always agree

void VRZMainPlayer::SetVolume(int percent) {
  m_mute = percent == 0;
  if (!m_mute) m_audibleVolume = percent;
  m_ui->frmPlayer->SetVolume(static_cast<unsigned>(percent));
  m_ui->btnVolume->setChecked(m_mute);
  const QSignalBlocker quiet(m_ui->sldVolume);
  m_ui->sldVolume->setValue(percent);
}

void VRZMainPlayer::SetMute(bool mute) { SetVolume(mute ? 0 : m_audibleVolume); }

// ---- Position slider

CBaseTime VRZMainPlayer::GetTimeAt(double share) const {
  return m_spanStart.ToSeconds() + share * m_spanLength.ToSeconds();
}

void VRZMainPlayer::SeekTo(int value) {
  VRZFramePlayer* view = m_ui->frmPlayer;
  const CBaseTime time = GetTimeAt(double(value) / m_ui->sldPlayer->maximum());
  const auto target = static_cast<unsigned>(time.ToMillisecond());
  // A step ahead that is too short to see would only make playing stutter. Every step back counts.
  const double least = m_spanLength.ToSeconds() * 1000 * m_ui->sldPlayer->getSliderHandleLenthRate() / 8;
  const unsigned now = view->GetIPlayerCurTime();
  if (target >= now && target - now < least) return;

  const bool playing = view->GetPlayerRunState() == e_RunPlaying;
  m_seekedTo = time;
  m_seeked = true;
  view->Seek(target);
  if (playing) view->Play();
}

void VRZMainPlayer::on_sldPlayer_sliderMoved(int value) {
  if (m_ui->frmPlayer->GetPlayerRunState() == e_RunClosed) return;
  m_pendingValue = value;
  if (!m_sliderCheck.isActive()) m_sliderCheck.start();
}

void VRZMainPlayer::slot_OnCheckPlaySliderTimerTrigger() { SeekTo(m_pendingValue); }

void VRZMainPlayer::on_sldPlayer_valueChanged(int value) {
  const VRZFramePlayer* view = m_ui->frmPlayer;
  if (!view->IsSourceItemEmpty() && view->GetPlayerRunState() != e_RunClosed) SeekTo(value);
}

// ---- Keeping up with the view

void VRZMainPlayer::ShowTime(const CBaseTime& position) {
  m_ui->lblPlayTime->setText(ToText(position) + "/" + ToText(m_spanLength));
  // The user holds the handle until the seek that it asked for is done.
  if (m_ui->sldPlayer->isSliderDown() || m_sliderCheck.isActive()) return;
  const double length = m_spanLength.ToSeconds();
  const QSignalBlocker quiet(m_ui->sldPlayer);
  m_ui->sldPlayer->setValue(
      length > 0 ? static_cast<int>(m_ui->sldPlayer->maximum() * position.ToSeconds() / length) : 0);
}

void VRZMainPlayer::slot_OnUpdatePlayerTime() {
  UpdateControlElemStates();
  const VRZFramePlayer* view = m_ui->frmPlayer;
  if (view->IsSourceItemEmpty()) {
    ForgetSeek();
    ShowTime(0);
    SetVolume(m_ui->sldVolume->maximum() / 4);
    return;
  }

  const RZPlayerRunState state = view->GetPlayerRunState();
  CBaseTime position = 0;
  if (m_sliderCheck.isActive())
    position = GetTimeAt(double(m_pendingValue) / m_ui->sldPlayer->maximum()) - m_spanStart;
  else if (state == e_RunPaused && m_seeked)
    position = m_seekedTo - m_spanStart;
  else if (state != e_RunStopped)
    position = view->GetIPlayerCurTime() / 1000.0 - m_spanStart.ToSeconds();
  position = std::max(position, CBaseTime(0));
  ShowTime(position);
  if (view->Eof() || m_spanLength.ToMillisecond() <= position.ToMillisecond()) on_btnStop_clicked();
}

void VRZMainPlayer::UpdateControlElemStates() {
  const VRZFramePlayer* view = m_ui->frmPlayer;
  const RZPlayerRunState state = view->GetPlayerRunState();
  m_ui->btnPlay->setChecked(state == e_RunPlaying);
  if (view->IsSourceItemEmpty()) return;
  m_ui->btnPlay->setEnabled(m_enabled);
  m_ui->btnStop->setEnabled(state == e_RunPlaying || state == e_RunPaused);
  for (QWidget* control : std::initializer_list<QWidget*>{m_ui->btnPreNext, m_ui->btnNext, m_ui->sldVolume})
    control->setEnabled(state != e_RunClosed);
}

// ---- Arrow keys, tool tips and language

bool VRZMainPlayer::eventFilter(QObject* watched, QEvent* event) {
  const QEvent::Type type = event->type();
  if (type == QEvent::KeyPress && watched == m_ui->sldPlayer) {
    // A step of the slider is less than anyone can see: the keys go from picture to picture.
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key == Qt::Key_Left) on_btnPreNext_clicked();
    if (key == Qt::Key_Right) on_btnNext_clicked();
    if (key == Qt::Key_Left || key == Qt::Key_Right) return true;
  }
  if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::Wheel)
    return QFrame::eventFilter(watched, event);
  const auto* pointer = static_cast<QSinglePointEvent*>(event);
  auto* control = static_cast<QWidget*>(watched);
  const QWidget* slider = watched == m_ui->sldPlayer ? m_ui->sldPlayer : m_ui->sldVolume;
  if (m_ui->frmPlayer->IsSourceItemEmpty() || !slider->isEnabled())
    return QFrame::eventFilter(watched, event);

  QString text;
  if (control->rect().contains(pointer->position().toPoint())) {
    if (slider == m_ui->sldPlayer)
      text = ToText(GetTimeAt(pointer->position().x() / control->width()) - m_spanStart);
    else
      text = tr("Volume:", "音量：") + QString::number(m_ui->sldVolume->value());
  }
  QToolTip::showText(pointer->globalPosition().toPoint(), text, control);  // without a text it goes
  return QFrame::eventFilter(watched, event);
}

bool VRZMainPlayer::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) {
    m_ui->retranslateUi(this);
    on_btnPlay_toggled(m_ui->btnPlay->isChecked());
  }
  return QFrame::event(event);
}
