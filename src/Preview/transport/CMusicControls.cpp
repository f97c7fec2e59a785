/*
 * Joins one set of widgets to a music item and to the player that sounds it. The user's changes go
 * from the widgets into the item at once, and Refresh brings the state of player and item back to
 * the widgets. Since Refresh itself sets widgets, their signals must do no harm when it is the one
 * that moves them.
 */
#include "Preview/transport/CMusicControls.h"

#include <QLabel>
#include <QSignalBlocker>

#include "KavroBased/service/Guard.h"
#include "Preview/transport/Captions.h"
#include "ProjectData/CRZMusicPlayItem.h"
#include "QtBased/widgets/VRZVideoTrimBar.h"

CMusicControls::CMusicControls(const Controls& controls)
    : m_controls(controls),
      m_seeker(controls.bar, &m_player, CSeeker::e_SeekAtOnce),
      m_trim(controls.bar, controls.start, controls.end) {
  // The seeker divides by this maximum, so it must not be 0. For a track of 200 s one step is 0.1
  // s.
  controls.bar->setRange(0, 2000);
  controls.bar->setMouseTracking(true);
  controls.bar->SetMoveSliderMode(true, false);
  controls.volume->setRange(0, 400);
  TellPlayOrPause(controls.play);
  TellVolume(controls.volume, controls.volume);

  // A checkable button has already changed when clicked arrives, so checked is what the user wants
  // now. The signal goes out before the player starts, so that directly connected listeners act
  // first.
  connect(controls.play, &QAbstractButton::clicked, this, [this](bool checked) {
    if (!checked) return m_player.slot_Pause();
    emit signal_AboutToPlay();
    m_player.slot_Play();
  });
  connect(controls.stop, &QAbstractButton::clicked, &m_player, &CRZMusicPlayer::slot_Stop);
  // Nothing ends under the hand.
  connect(controls.bar, &QAbstractSlider::sliderPressed, &m_player, &CRZMusicPlayer::slot_DeactivateTimer);
  connect(controls.bar, &QAbstractSlider::sliderReleased, &m_player, &CRZMusicPlayer::slot_ActivateTimer);
  // The next click may come before the next poll, and goes by what the button shows.
  for (const QAbstractButton* button : {controls.play, controls.stop})
    connect(button, &QAbstractButton::clicked, this, &CMusicControls::Refresh);
  connect(controls.mute, &QAbstractButton::clicked, &m_player, &CRZMusicPlayer::slot_SetMute);

  // A slider without tracking sends only sliderMoved during a drag, and the keys and the wheel
  // send only valueChanged. 150 percent is stored as 1.5.
  for (const auto moved : {&QAbstractSlider::valueChanged, &QAbstractSlider::sliderMoved})
    connect(controls.volume, moved, this, [this](int percent) {
      if (m_item) m_item->SetVolume(percent / 100.0);
    });
  // These also fire when Refresh sets a box, which then gives the item back its own value.
  const auto sets = [this](QAbstractButton* box, void (CRZMusicPlayItem::*flag)(bool)) {
    connect(box, &QAbstractButton::toggled, this, [this, flag](bool on) {
      if (m_item) (m_item->*flag)(on);
    });
  };
  sets(controls.fadeIn, &CRZMusicPlayItem::SetFadeIn);
  sets(controls.fadeOut, &CRZMusicPlayItem::SetFadeOut);
  sets(controls.loop, &CRZMusicPlayItem::SetAutoRepeat);
}

// With heard false the player stays without an item, while the settings are still shown and can be
// changed. m_item is set first because the boxes that Refresh changes write to it.
void CMusicControls::SetItem(CRZMusicPlayItem* item, bool heard) {
  m_item = item;
  m_player.SetMusicItem(nullptr);
  if (item && heard) Guard([&] { m_player.SetMusicItem(item); });
  m_trim.SetItem(item);
  Refresh();
}

void CMusicControls::Refresh() {
  m_controls.play->setChecked(m_player.getPlayerRunState() == e_RunPlaying);
  m_controls.mute->setChecked(m_player.GetMute());
  m_controls.time->setText(TimeText(m_seeker.Follow(), m_item ? m_item->GetDuration() : 0));
  m_trim.Refresh();
  if (!m_item) return;
  m_controls.fadeIn->setChecked(m_item->GetFadeIn());
  m_controls.fadeOut->setChecked(m_item->GetFadeOut());
  m_controls.loop->setChecked(m_item->GetAutoRepeat());
  // Otherwise the rounded percentage would go back into the item: 0.333 shows as 33 and would be
  // stored as 0.33.
  const QSignalBlocker quiet(m_controls.volume);
  if (!m_controls.volume->isSliderDown()) m_controls.volume->setValue(qRound(m_item->GetVolume() * 100));
}
