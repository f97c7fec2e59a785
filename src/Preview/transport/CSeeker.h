#pragma once

#include <QAbstractSlider>
#include <QTimer>
#include <functional>
#include <optional>

#include "Preview/RZPlayerRunState.h"
#include "Preview/transport/CLastSeek.h"

class CRZMusicPlayer;
class VRZFramePlayer;

// Makes a slider or a trim bar the play position of a player. A click or a drag seeks, and what was playing
// plays on; a step ahead that is too short to see is left to the playing. Keys and wheel step as far as can
// be seen, and Page Down goes ahead. The owner's poll calls Follow. Slider and player must outlive it.
class CSeeker final : public QObject {
  Q_OBJECT

 public:
  enum Dragging { e_SeekAtOnce, e_SeekThrottled };  // throttled: at most every 100 ms, to the latest place

  // The slider is a VPlayerSlider or a VRZVideoTrimBar.
  template <class Slider, class Player>
  CSeeker(Slider* slider, Player* player, Dragging dragging)
      : CSeeker(slider,
                {[slider] { return slider->getSliderHandleLenthRate(); },
                 [slider](QPointF pointer) { return slider->GetValueAt(pointer); }},
                Drive(player), dragging) {}

  struct Span {
    CBaseTime start, length;
  };
  void SetSpan(const std::optional<Span>& span) { m_span = span; }  // of the slider; none: the whole source
  CBaseTime GetLength() const;
  void ShowTimeUnderPointer();  // as a tool tip, from now on

  // Where the play position is, counted from the span's start: where a drag or a seek has put it, before the
  // player is there.
  CBaseTime GetPosition() const;
  CBaseTime Follow();  // moves the handle there, unless the user holds it, and returns it

  // It has played to its end. Not while the user holds the handle there, or looks at the last picture.
  bool HasEnded() const;

  void SeekTo(const CBaseTime& time);  // of the source: exactly there, however near it is
  bool IsSeekPending() const { return m_delay.isActive(); }
  void CancelSeek() { m_delay.stop(); }

  // Throttled, the target of the last seek counts while the player is paused, instead of the time of its
  // picture. Whoever plays, stops or steps it, or binds another item, has that forgotten.
  void ForgetSeek() { *m_last = {}; }
  void KeepLastSeekIn(CLastSeek* last) { m_last = last; }  // for an owner that offers it to others

 signals:
  void signal_AboutToSeek();  // also while the player is closed: the moment to give it an item
  void signal_Seeked();

 private:
  struct Geometry {
    std::function<double()> handleShare;  // of the slider's length
    std::function<int(QPointF)> valueAt;
  };
  struct Player {
    std::function<bool()> canSeek;
    std::function<RZPlayerRunState()> state;
    std::function<CBaseTime()> position, duration;
    std::function<bool()> eof;
    std::function<void(unsigned ms)> seek;
    std::function<void()> play;
  };
  static Player Drive(VRZFramePlayer* view);
  static Player Drive(CRZMusicPlayer* music);
  CSeeker(QAbstractSlider* slider, Geometry geometry, Player player, Dragging dragging);

  bool eventFilter(QObject* watched, QEvent* event) override;
  bool StepPlainSlider(const QEvent& event);
  CBaseTime GetStart() const { return m_span ? m_span->start : 0; }
  CBaseTime GetTimeAt(int value) const;  // in the source
  bool IsWorthSeeking(int value) const;
  void RequestSeek(int value);
  void SeekIfWorth(int value);

  QAbstractSlider* const m_slider;
  const Geometry m_geometry;
  const Player m_player;
  const Dragging m_dragging;
  std::optional<Span> m_span;
  bool m_showsTime = false;
  QTimer m_delay;
  int m_pendingValue = 0;
  CLastSeek m_ownLast, *m_last = &m_ownLast;
};
