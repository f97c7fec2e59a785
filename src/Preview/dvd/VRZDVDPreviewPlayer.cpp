#include "Preview/dvd/VRZDVDPreviewPlayer.h"

#include <QShortcut>

#include "Preview/CEditProcessors.h"
#include "Preview/transport/Captions.h"
#include "Preview/transport/PlayWithSpace.h"
#include "QtBased/widgets/Form.h"
#include "ui_VRZDVDPreviewPlayer.h"

using namespace std::chrono_literals;

VRZDVDPreviewPlayer::VRZDVDPreviewPlayer(QWidget* parent)
    : QWidget(parent),
      m_ui(SetUpForm<Ui_VRZDVDPreviewPlayer>(this)),
      m_seeker(m_ui->sldPlayer, m_ui->frmPlayer, CSeeker::e_SeekThrottled),
      m_volume(m_ui->frmPlayer, m_ui->sldVolume, m_ui->btnVolume) {
  setAttribute(Qt::WA_StyledBackground);
  m_ui->frmPlayer->SetSelfEffect(true);
  m_ui->frmPlayer->InitPlayer();
  connect(m_ui->frmPlayer, &VRZFramePlayer::signal_DrawFrameMouseMovePos, this,
          [this](QPoint point) { toDoMouseEvent(e_Hover, point); });
  connect(m_ui->frmPlayer, &VRZFramePlayer::signal_DrawFrameMousePressPos, this, [this](QPoint point) {
    // Noted before the press is handled, because handling it may lead to another state. The double
    // click below compares with it: turning a page within the titles keeps the state, so the
    // second press counts, while going from titles to chapters changes it and the second press is
    // dropped.
    m_pressedIn = GetState();
    toDoMouseEvent(e_Press, point);
  });
  // Who turns pages quickly means each click. Any other double click is one: its second half would hit what
  // lies at the same place of the page that the first has led to.
  connect(m_ui->frmPlayer, &VRZFramePlayer::signal_DrawFrameMouseDoubleClickPos, this, [this](QPoint point) {
    if (GetState() == m_pressedIn) toDoMouseEvent(e_Press, point);
  });

  m_ui->sldPlayer->setEnableMouseWheel(false);
  m_seeker.ShowTimeUnderPointer();
  m_seeker.KeepLastSeekIn(this);
  // A seek moves the position between two ticks, so time and chapter buttons are brought up to
  // date at once.
  connect(&m_seeker, &CSeeker::signal_Seeked, this, &VRZDVDPreviewPlayer::UpdateControlElemStates);

  PlayWithSpace(m_ui->btnPlay);
  // A button's own shortcut would click it a tenth of a second late, and swallow a quick second press.
  for (const auto& [key, button] : {std::pair(Qt::Key_Left, m_ui->btnMoveLeft),
                                    {Qt::Key_Up, m_ui->btnMoveUp},
                                    {Qt::Key_Right, m_ui->btnMoveRight},
                                    {Qt::Key_Down, m_ui->btnMoveDown},
                                    {Qt::Key_Return, m_ui->btnEnter},
                                    {Qt::Key_Enter, m_ui->btnEnter}})
    connect(new QShortcut(key, button), &QShortcut::activated, button, &QAbstractButton::click);

  connect(&m_update, &QTimer::timeout, this, &VRZDVDPreviewPlayer::slot_OnUpdatePlayerTime);
  m_update.start(133ms);
}

// Has to happen here: StopPlay calls Show and Highlight, which are pure virtual in the navigator
// and need m_ui, so its own destructor would be too late.
VRZDVDPreviewPlayer::~VRZDVDPreviewPlayer() { StopPlay(); }

void VRZDVDPreviewPlayer::SetAVManager(AVBased::IAVManager* manager) {
  m_processors = std::make_unique<CEditProcessors>(manager, m_ui->frmPlayer);
}

void VRZDVDPreviewPlayer::SetEnablePlayer(bool enable) {
  m_enabled = enable;
  if (!enable) StopPlay();
  UpdateControlElemStates();
}

// ---- The screen

void VRZDVDPreviewPlayer::Show(IRZPlaySourceItem* item, unsigned fromMs) {
  VRZFramePlayer* view = m_ui->frmPlayer;
  // A seek that belongs to the old item must not reach the new one, so both calls come before the
  // source is changed.
  m_seeker.CancelSeek();
  m_seeker.ForgetSeek();
  view->Stop();
  view->SetSourceItem(item);
  if (fromMs > 0) view->Seek(fromMs);
  view->Play();
  if (item) UpdateControlElemStates();  // between two pages the controls keep their focus
}

void VRZDVDPreviewPlayer::JumpTo(unsigned ms) {
  VRZFramePlayer* view = m_ui->frmPlayer;
  // Read before the seek, which might change it. Only what was playing is started again, so a
  // paused title stays paused at the new place.
  const bool playing = view->GetPlayerRunState() == e_RunPlaying;
  m_seeker.ForgetSeek();
  view->Seek(ms);
  if (playing) view->Play();
  UpdateControlElemStates();
}

void VRZDVDPreviewPlayer::Highlight(const QImage* mark, const QRect& place) {
  m_ui->frmPlayer->SetPreviewBtnPicInfo(mark, place);
  // Clearing the mark doesn't refresh the controls, as it also happens on the way from one page to
  // the next. The next mark, item or tick does it.
  if (mark) UpdateControlElemStates();
}

QRect VRZDVDPreviewPlayer::GetPictureRect() const { return m_ui->frmPlayer->GetCRZDrawFrameRect(); }

// ---- The controls

void VRZDVDPreviewPlayer::on_btnPlay_clicked(bool checked) {
  // In a menu this button serves as OK and has no checked state of its own.
  if (IsInMenu()) return PressEnter();
  m_seeker.ForgetSeek();
  if (checked)
    m_ui->frmPlayer->Play();
  else
    m_ui->frmPlayer->Pause();
  UpdateControlElemStates();
}

void VRZDVDPreviewPlayer::slot_OnUpdatePlayerTime() {
  const VRZFramePlayer* view = m_ui->frmPlayer;
  // Handled first, so that the end is reported only when there is an item. Otherwise an empty view
  // might be taken for one that can't be played.
  if (view->IsSourceItemEmpty()) m_volume.SetVolume(100);
  // What can't be played is passed over.
  else if (m_seeker.HasEnded() || !view->GetVideoPlayer()->GetMediaEnabled())
    toDoWhilePlayerEof();
  // Comes last because the end of an item may have led to another page or title.
  UpdateControlElemStates();
}

void VRZDVDPreviewPlayer::UpdateControlElemStates() {
  const RZPlayerRunState state = m_ui->frmPlayer->GetPlayerRunState();
  const bool playing = state == e_RunPlaying, running = playing || state == e_RunPaused;
  const bool title = GetState() == e_PreviewTitle;
  if (title) {
    const CBaseTime position = m_seeker.Follow();
    m_ui->lblPlayTime->setText(PreciseTimeText(position, m_seeker.GetLength()));
    // Must run before the table below, which asks HasPreviousChapter and HasNextChapter for the
    // flags set here.
    FollowChapters(position);
  } else {
    // Without the blocker, resetting the slider would send its signals as if it had been moved to
    // 0.
    const QSignalBlocker quiet(m_ui->sldPlayer);
    m_ui->sldPlayer->setValue(0);
    m_ui->lblPlayTime->setText(PreciseTimeText(0, 0));
  }

  if (IsInMenu()) m_ui->btnPlay->setChecked(false);  // the next line would, but paints nothing
  m_ui->btnPlay->setCheckable(!IsInMenu());
  // Does nothing in a menu, where the button isn't checkable. In a title it undoes a click that
  // didn't lead to playing.
  m_ui->btnPlay->setChecked(title && playing);
  m_ui->btnPlay->setToolTip(IsInMenu() ? tr("OK", "确定") : PlayOrPauseText(playing));

  // Pairs each control with whether it makes sense now. The chapter buttons need a title that
  // plays or is paused, and the arrows and Enter need a page in its loop.
  const std::pair<QWidget*, bool> controls[] = {{m_ui->btnMoveLeft, CanMove(CButtonCursor::e_Left)},
                                                {m_ui->btnMoveUp, CanMove(CButtonCursor::e_Up)},
                                                {m_ui->btnMoveRight, CanMove(CButtonCursor::e_Right)},
                                                {m_ui->btnMoveDown, CanMove(CButtonCursor::e_Down)},
                                                {m_ui->btnEnter, CanEnter()},
                                                {m_ui->btnPlay, true},
                                                {m_ui->btnStop, running},
                                                {m_ui->btnPreNext, running && HasPreviousChapter()},
                                                {m_ui->btnNext, running && HasNextChapter()},
                                                {m_ui->sldPlayer, title},
                                                {m_ui->btnVolume, true},
                                                {m_ui->sldVolume, true}};
  for (const auto& [control, usable] : controls) {
    // Or the focus would go on to a neighbour, which Space would then press.
    if (!usable && control->hasFocus()) setFocus();
    // m_enabled overrules the table, so a disabled player has no usable control at all.
    control->setEnabled(m_enabled && usable);
  }
}

void VRZDVDPreviewPlayer::ReTranslate() { m_ui->retranslateUi(this); }

bool VRZDVDPreviewPlayer::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return QWidget::event(event);
}
