#pragma once

#include <QPointer>
#include <QWidget>

#include "Preview/transport/CSeeker.h"
#include "ProjectData/effects/CAudioEffectProc.h"

class CRZPicGroupItem;
class Ui_VRZSlideShowEditDlg;

// Plays the slideshow, or one of its transitions, in the place of the still picture. While that plays or is
// paused nothing can be edited; at all other times the view holds nothing, so it never shows an older state.
// The owner's poll calls Refresh.
class CSlidePlayback final : public QObject {
  Q_OBJECT

 public:
  CSlidePlayback(const Ui_VRZSlideShowEditDlg& form, AVBased::IAVManager* manager);
  ~CSlidePlayback();

  void SetSlideshow(CRZPicGroupItem* slideshow);  // stops; null: none
  void PlayTransition();                          // of its current picture
  bool IsRunning() const;                         // paused also counts
  void Stop();
  void Refresh();

 signals:
  void signal_AboutToPlay();  // the whole slideshow, or to show a moment of it

 private:
  void Load();
  void PlayOrPause(bool play);
  void SetEditable(bool editable);

  const Ui_VRZSlideShowEditDlg& m_form;
  VRZFramePlayer* const m_view;
  CAudioEffectProc m_sound;
  CSeeker m_seeker;
  CRZPicGroupItem* m_slideshow = nullptr;
  QPointer<QWidget> m_focus;  // where the user was before the controls were locked
};
