/*
 * Ties a dialog's buttons to its player and shows the player's state in them. A click acts on the
 * player first and then runs Refresh, which reads everything back.
 */
#include "MenuEditWidget/dialogs/CViewControls.h"

#include <QLabel>

#include "Preview/VRZFramePlayer.h"
#include "Preview/transport/Captions.h"

void CViewControls::Connect(QAbstractButton* stop, QAbstractButton* next) {
  m_view->InitPlayer();
  TellPlayOrPause(m_play);
  connect(m_play, &QAbstractButton::clicked, this, [this](bool on) {
    if (on)
      m_view->Play();
    else
      m_view->Pause();
  });
  connect(stop, &QAbstractButton::clicked, m_view, &VRZFramePlayer::Stop);
  connect(next, &QAbstractButton::clicked, m_view, &VRZFramePlayer::NextFrame);
  // The next click may come before the next poll, and goes by what the button shows.
  for (const QAbstractButton* button : {m_play, stop, next})
    connect(button, &QAbstractButton::clicked, this, &CViewControls::Refresh);
}

void CViewControls::Refresh() {
  // Stopped before the button and the time are read, so both show the stopped state.
  if (m_seeker.HasEnded()) m_view->Stop();
  m_play->setChecked(m_view->GetPlayerRunState() == e_RunPlaying);
  m_time->setText(TimeText(m_seeker.Follow(), m_play->isEnabled() ? m_view->GetDuration() : 0));
}

// Zero stays exactly zero, so it can still be tested for as the beginning.
CBaseTime CViewControls::GetPosition() const {
  const CBaseTime position = m_seeker.GetPosition();
  return position == 0 ? position : position + 0.0001;
}
