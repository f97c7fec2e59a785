/*
 * Swaps the still picture for a player view and back. The view gets a source when something is to
 * be played or sought, and loses it on a stop or at the end. Refresh brings the lock, the play
 * button and the time in line with the view's run state, after a command as well as on the owner's
 * poll.
 */
#include "SourceDataWidget/slideshow/CSlidePlayback.h"

#include "Preview/transport/Captions.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "ui_VRZSlideShowEditDlg.h"

CSlidePlayback::CSlidePlayback(const Ui_VRZSlideShowEditDlg& form, AVBased::IAVManager* manager)
    : m_form(form),
      m_view(form.frmContent),
      m_sound(manager),
      m_seeker(form.sldPlayer, m_view, CSeeker::e_SeekAtOnce) {
  m_view->SetAudioEffectProc(&m_sound);
  m_view->InitPlayer();
  m_view->hide();
  form.sldPlayer->setRange(0, 2000);
  TellPlayOrPause(form.btnPlay);

  connect(form.btnPlay, &QAbstractButton::clicked, this, &CSlidePlayback::PlayOrPause);
  connect(form.btnStop, &QAbstractButton::clicked, this, &CSlidePlayback::Stop);
  // A seek from rest needs a source first. While something runs, the seek stays within that, be it
  // the slideshow or a transition.
  connect(&m_seeker, &CSeeker::signal_AboutToSeek, this, [this] {
    if (!IsRunning()) Load();
  });
  connect(&m_seeker, &CSeeker::signal_Seeked, this, [this] { SetEditable(!IsRunning()); });
}

// The view is the form's and isn't deleted here, so it lets go of its source while m_sound still
// exists.
CSlidePlayback::~CSlidePlayback() { m_view->SetSourceItem(nullptr); }

void CSlidePlayback::SetSlideshow(CRZPicGroupItem* slideshow) {
  m_slideshow = slideshow;
  Stop();
}

bool CSlidePlayback::IsRunning() const {
  return m_view->GetPlayerRunState() == e_RunPlaying || m_view->GetPlayerRunState() == e_RunPaused;
}

void CSlidePlayback::Load() {
  emit signal_AboutToPlay();
  m_view->SetSourceItem(m_slideshow);
}

void CSlidePlayback::PlayOrPause(bool play) {
  // A paused transition counts as running but is another source, so Play then loads the slideshow
  // instead of going on.
  if (play && (!IsRunning() || m_view->GetSourceItem() != m_slideshow)) Load();
  if (play)
    m_view->Play();
  else
    m_view->Pause();
  Refresh();
}

void CSlidePlayback::PlayTransition() {
  m_view->SetSourceItem(nullptr);  // it may be playing the one before, whose pictures go now
  m_view->SetSourceItem(m_slideshow->GetEffectPlayItem());
  m_view->Play();
  Refresh();
}

void CSlidePlayback::Stop() {
  m_view->SetSourceItem(nullptr);
  Refresh();
}

void CSlidePlayback::Refresh() {
  if (!m_view->IsSourceItemEmpty() && (m_seeker.HasEnded() || !IsRunning())) m_view->SetSourceItem(nullptr);
  SetEditable(!IsRunning());
  m_form.btnPlay->setChecked(m_view->GetPlayerRunState() == e_RunPlaying);
  // At rest the view holds nothing, so the length comes from the slideshow.
  const CBaseTime length = IsRunning() || !m_slideshow ? m_view->GetDuration() : m_slideshow->GetDuration();
  m_form.lblPlayTime->setText(TimeText(m_seeker.Follow(), length));
}

void CSlidePlayback::SetEditable(bool editable) {
  // The hidden flag of the view is the record of the lock. Repeated polls return here, so m_focus
  // isn't overwritten while locked.
  if (editable == m_view->isHidden()) return;
  if (!editable) {
    // This has to come before the parts are disabled, since a disabled widget loses the focus.
    m_focus = m_view->window()->focusWidget();
    m_view->setFocus();
  }
  QWidget *comes = m_form.frmPicEditor, *goes = m_view;
  if (!editable) std::swap(comes, goes);
  goes->hide();  // first, or they would share the room for a moment
  comes->show();
  for (QWidget* part : QWidgetList{m_form.frmImages, m_form.tbEdit, m_form.btnBox, m_form.frmBGMusic,
                                   m_form.btnAntiClockWise, m_form.btnClockwise})
    part->setEnabled(editable);
  if (editable && m_focus) m_focus->setFocus();
}
