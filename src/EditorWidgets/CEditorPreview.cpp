/*
 * Plays one film in two views: the original player also draws the edited picture into the result
 * view, whose window and rectangles it is given. The buttons call Play, Stop and PlayClip, while
 * positions go through the seeker. The dialog must call Refresh regularly, since that moves the
 * time display, passes on edits and notices the end of the film or clip. Load comes before all
 * playing and resets what belonged to the previous film.
 */
#include "EditorWidgets/CEditorPreview.h"

#include "KavroBased/service/Guard.h"
#include "Preview/transport/Captions.h"
#include "Preview/transport/PlayWithSpace.h"
#include "ProjectData/CRZVideoItem.h"
#include "ui_VRZVideoEditorDlg.h"

CEditorPreview::CEditorPreview(Ui_VRZVideoEditorDlg& form)
    : m_ui(form),
      m_original(form.frmOrgPlayer),
      m_seeker(form.trimBar, m_original, CSeeker::e_SeekThrottled) {
  m_original->SetCropSupport(true);
  m_original->SetEnableMouseOperation(true);
  m_original->SetSelfEffect(false);
  m_original->SetDrawThumbnailWhenStop(false);
  m_original->InitPlayer();
  HandOverResultView();
  connect(m_original, &VRZFramePlayer::signal_UpdateResultRect, this, &CEditorPreview::HandOverResultView);
  connect(form.frmOptPlayer, &VEditorEffectPlayer::signal_GetCropRect, m_original,
          &VRZFramePlayer::slot_GetCropRect);
  connect(form.frmOptPlayer, &VEditorEffectPlayer::signal_GetFrameWidthAndHeight, m_original,
          &VRZFramePlayer::slot_GetFrameWidthAndHeight);

  m_seeker.ShowTimeUnderPointer();
  TellPlayOrPause(form.btnPlay);
  connect(form.btnPlay, &QAbstractButton::clicked, this, &CEditorPreview::Play);
  connect(form.btnStop, &QAbstractButton::clicked, this, &CEditorPreview::Stop);
  connect(form.btnPlayTrim, &QAbstractButton::clicked, this, &CEditorPreview::PlayClip);
  connect(&m_seeker, &CSeeker::signal_Seeked, this, [this] { m_ui.btnStop->setEnabled(true); });
}

// The player belongs to the form and lives on, so it has to let go of the film here.
CEditorPreview::~CEditorPreview() { m_original->SetSourceItem(nullptr); }

void CEditorPreview::Load(CRZVideoItem* film) {
  m_film = film;
  m_playsClip = false;
  m_seeker.CancelSeek();
  m_seeker.ForgetSeek();
  m_ui.btnPlay->setChecked(false);
  if (!m_original->SetSourceItem(film)) ThrowPending("The film can't be shown");
  ShowEdits();  // without a film both views are empty, so the next one never opens with this one's picture
}

bool CEditorPreview::CanPlay() const { return m_original->GetVideoPlayer()->GetMediaEnabled(); }

// ---- The two views

void CEditorPreview::HandOverResultView() {
  // The player keeps copies of these values. They are handed over again at each ShowEdits as well
  // as on the view's signal.
  VEditorEffectPlayer* output = m_ui.frmOptPlayer;
  output->SetFrameZoomType(m_original->GetFrameZoomType());
  m_original->SetResultDrawWndHandle(output->GetResultDrawWndHandle());
  m_original->SetResultRect(output->GetRect());
  m_original->SetResultDrawRect(output->GetDrawRect());
}

void CEditorPreview::ShowEdits() {
  m_original->GetVideoPlayer()->UpdatePlayerCropRect();
  HandOverResultView();
  // Only asked for while the film isn't playing.
  if (m_original->GetPlayerRunState() != e_RunPlaying) m_original->UpdataAfterSetFrameZoomType();
}

// ---- Playing

void CEditorPreview::Start() {
  Stop();
  Play(true);
}

void CEditorPreview::Play(bool on) {
  m_seeker.ForgetSeek();
  // Every start or pause by the user ends clip mode, so playing on from a paused clip runs past
  // the trim end.
  m_playsClip = false;
  if (on)
    m_original->Play();
  else
    m_original->Pause();
  // The button was toggled by the click itself; this takes the check mark back when there is
  // nothing to play.
  m_ui.btnPlay->setChecked(on && CanPlay());
  m_ui.btnStop->setEnabled(CanPlay());
}

void CEditorPreview::Stop() {
  m_seeker.CancelSeek();
  if (!m_original->Stop()) return;
  Play(true);  // for its first picture
  Play(false);
  // Has to come last, because Play has just enabled the stop button.
  EnableStop(m_ui.btnStop, false, m_ui.btnPlay);
}

void CEditorPreview::PlayClip() {
  if (!m_film) return;
  MoveTo(m_film->GetTrimStartPoint());
  Play(true);
  // Set after Play, which clears it.
  m_playsClip = true;
}

void CEditorPreview::EndClip() {
  // Pausing also clears m_playsClip, so the next Refresh doesn't end the clip again.
  Play(false);
  MoveTo(m_film->GetTrimStartPoint());
}

void CEditorPreview::Refresh() {
  const CBaseTime position = m_seeker.Follow();
  m_ui.lblPlayerTime->setText(PreciseTimeText(position, m_original->GetDuration()));
  m_ui.btnPlayTrim->setEnabled(
      m_film && (m_film->GetTrimStartPoint() != 0 || m_film->GetTrimEndPoint() != m_film->GetDuration()));
  ShowEdits();
  // Until a seek is done, the position may still be the old one. If that lies behind the trim end,
  // a clip just started would be ended at once.
  if (m_seeker.IsSeekPending() || m_ui.trimBar->isSliderDown()) return;  // the player is still on its way

  const bool ended = m_seeker.HasEnded();
  // m_film can't be null here: PlayClip sets the flag only with a film, and Load clears it. The
  // clip is tested first, so one that reaches the film's end goes back to its own start. With a
  // trim from 10 to 20 seconds, a poll at 20.03 pauses and seeks to 10.
  if (m_playsClip && (ended || position >= m_film->GetTrimEndPoint()))
    EndClip();
  else if (ended)
    Stop();
}
