/*
 * Keeps a slider and a player's position in step in both directions. User moves pass through
 * RequestSeek or SeekIfWorth to SeekTo, which alone seeks the player; Follow takes the position
 * back to the handle. A running m_delay means that m_pendingValue is still to be sought, and until
 * then it counts as the position. Times in the source include the start of the span, positions for
 * display don't.
 */
#include "Preview/transport/CSeeker.h"

#include <QApplication>
#include <QKeyEvent>
#include <QSignalBlocker>
#include <algorithm>

#include "Preview/CRZMusicPlayer.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/transport/Captions.h"

using namespace std::chrono_literals;

// One set of functions hides the differences between the two kinds of player. This one gives its
// time in milliseconds, hence the division.
CSeeker::Player CSeeker::Drive(VRZFramePlayer* view) {
  return {[view] { return !view->IsSourceItemEmpty() && view->GetPlayerRunState() != e_RunClosed; },
          [view] { return view->GetPlayerRunState(); },
          [view] { return CBaseTime(view->GetIPlayerCurTime() / 1000.0); },
          [view] { return view->GetDuration(); },
          [view] { return view->Eof(); },
          [view](unsigned ms) { view->Seek(ms); },
          [view] { view->Play(); }};
}

CSeeker::Player CSeeker::Drive(CRZMusicPlayer* music) {
  return {[music] { return music->GetMediaEnabled(); },
          [music] { return music->getPlayerRunState(); },
          [music] { return music->GetCurPlayTime(); },
          [music] { return music->GetTotalTime(); },
          [music] { return music->Eof(); },
          [music](unsigned ms) { music->slot_Seek(ms); },
          [music] { music->slot_Play(); }};
}

CSeeker::CSeeker(QAbstractSlider* slider, Geometry geometry, Player player, Dragging dragging)
    : m_slider(slider), m_geometry(std::move(geometry)), m_player(std::move(player)), m_dragging(dragging) {
  m_delay.setSingleShot(true);
  m_delay.setInterval(100ms);
  slider->installEventFilter(this);
  connect(&m_delay, &QTimer::timeout, this, [this] { SeekIfWorth(m_pendingValue); });
  connect(slider, &QAbstractSlider::sliderMoved, this, &CSeeker::RequestSeek);
  // The throttle counts on a slider whose tracking is off, so that valueChanged comes at the end
  // of a drag. With tracking on it would come at each move and cancel the delay.
  connect(slider, &QAbstractSlider::valueChanged, this, [this](int value) {
    CancelSeek();  // or the place that a drag passed would win over the one where it ended
    SeekIfWorth(value);
  });
}

CBaseTime CSeeker::GetLength() const { return m_span ? m_span->length : m_player.duration(); }

// With a span from 10 s that is 60 s long and a maximum of 2000, the value 500 stands for 10 + 60
// * 500 / 2000 = 25 s.
CBaseTime CSeeker::GetTimeAt(int value) const {
  return GetStart() + GetLength().ToSeconds() * value / m_slider->maximum();
}

// ---- From the slider to the player

bool CSeeker::IsWorthSeeking(int value) const {
  // Any step back counts, but a step ahead must reach an eighth of the handle's length. If 80 s
  // are shown and the handle takes 5 percent, that is 0.5 s.
  const double ahead = (GetTimeAt(value) - m_player.position()).ToSeconds();
  return m_player.canSeek() && (ahead < 0 || ahead >= GetLength().ToSeconds() * m_geometry.handleShare() / 8);
}

// A running delay isn't started again, only its target changes. So a steady drag still seeks on
// the way instead of waiting for the hand to rest.
void CSeeker::RequestSeek(int value) {
  if (m_dragging == e_SeekAtOnce) return SeekIfWorth(value);
  m_pendingValue = value;
  if (!IsSeekPending() && IsWorthSeeking(value)) m_delay.start();
}

// The signal comes before the check, because a listener may give the player an item and so make
// the seek possible.
void CSeeker::SeekIfWorth(int value) {
  emit signal_AboutToSeek();
  if (IsWorthSeeking(value)) SeekTo(GetTimeAt(value));
}

void CSeeker::SeekTo(const CBaseTime& time) {
  CancelSeek();
  if (!m_player.canSeek()) return;
  // Asked before the seek, so that playing goes on whatever the seek does to the state.
  const bool playing = m_player.state() == e_RunPlaying;
  m_last->setSeekedState(m_dragging == e_SeekThrottled);
  m_last->setSeekOperationTime(time);
  m_player.seek(static_cast<unsigned>(time.ToMillisecond()));
  if (playing) m_player.play();
  emit signal_Seeked();
}

// ---- From the player to the slider

CBaseTime CSeeker::GetPosition() const {
  // A pending drag wins over the state of the player. When stopped, the time 0 less a span start
  // of 10 s is clamped from -10 s to 0, the start of the bar.
  const RZPlayerRunState state = m_player.state();
  const CBaseTime time = IsSeekPending()                                    ? GetTimeAt(m_pendingValue)
                         : state == e_RunStopped                            ? 0
                         : state == e_RunPaused && m_last->getSeekedState() ? m_last->getSeekOperationTime()
                                                                            : m_player.position();
  return std::clamp(time - GetStart(), CBaseTime(0), GetLength());  // sound may go on a little longer
}

CBaseTime CSeeker::Follow() {
  const CBaseTime position = GetPosition();
  if (m_slider->isSliderDown() || IsSeekPending()) return position;
  const double length = GetLength().ToSeconds();
  // Cut off, but a value that was just sought comes back as itself.
  const double value = length > 0 ? m_slider->maximum() * position.ToSeconds() / length + 1e-6 : 0;
  // Unblocked, valueChanged would take this move for the user's and seek to it.
  const QSignalBlocker quiet(m_slider);
  m_slider->setValue(static_cast<int>(value));
  return position;
}

bool CSeeker::HasEnded() const {
  if (m_slider->isSliderDown() || IsSeekPending() || m_player.state() != e_RunPlaying) return false;
  // A span may end before the source does, so eof alone isn't enough. The position is clamped to
  // the length and can reach it but not pass it.
  return m_player.eof() || GetLength().ToMillisecond() <= GetPosition().ToMillisecond();
}

void CSeeker::ShowTimeUnderPointer() {
  m_slider->setMouseTracking(true);
  m_showsTime = true;
}

// What a trim bar does by itself.
bool CSeeker::StepPlainSlider(const QEvent& event) {
  if (!m_slider->inherits("QSlider") || (event.type() != QEvent::KeyPress && event.type() != QEvent::Wheel))
    return false;
  // The wheel moves a slider by several single steps at once, so each is made smaller. With a
  // maximum of 2000 and 3 lines a step is 13, and a notch moves 39, near the 40 of a key.
  const int stepsAtOnce = event.type() == QEvent::Wheel ? std::max(QApplication::wheelScrollLines(), 1) : 1;
  m_slider->setSingleStep(std::max(m_slider->maximum() / 50 / stepsAtOnce, 1));
  m_slider->setPageStep(std::max(m_slider->maximum() / 10, 1));
  const int key = event.type() == QEvent::KeyPress ? static_cast<const QKeyEvent&>(event).key() : 0;
  if (key != Qt::Key_PageDown && key != Qt::Key_PageUp) return false;
  // Left to itself, a slider takes Page Down as a step back. Returning true keeps it from also
  // doing that.
  m_slider->triggerAction(key == Qt::Key_PageDown ? QAbstractSlider::SliderPageStepAdd
                                                  : QAbstractSlider::SliderPageStepSub);
  return true;
}

bool CSeeker::eventFilter(QObject*, QEvent* event) {
  if (m_showsTime && m_player.canSeek())
    ShowTipAtPointer(m_slider, event, [this](QPointF pointer) {
      return PreciseTimeText(GetTimeAt(m_geometry.valueAt(pointer)) - GetStart());
    });
  // The filter runs before the slider's own handler, which therefore already uses the new step
  // sizes.
  return StepPlainSlider(*event);
}
