#pragma once

#include "Preview/transport/CSeeker.h"

class QAbstractButton;
class QLabel;

// Play, stop, next picture, position and time of a dialog's view. The owner's poll calls Refresh. The
// controls must outlive it.
class CViewControls final : public QObject {
 public:
  // The form has them under these names. The slider is one that CSeeker takes.
  template <class Form, class Slider>
  CViewControls(const Form& form, Slider* slider)
      : m_view(form.frmContent),
        m_play(form.btnPlay),
        m_time(form.lblPlayTime),
        m_seeker(slider, m_view, CSeeker::e_SeekAtOnce) {
    slider->setRange(0, 2000);
    Connect(form.btnStop, form.btnNextFrame);
  }

  void Refresh();
  CBaseTime GetPosition() const;  // that of the picture on screen; it survives being cut to milliseconds

 private:
  void Connect(QAbstractButton* stop, QAbstractButton* next);

  VRZFramePlayer* const m_view;
  QAbstractButton* const m_play;
  QLabel* const m_time;
  CSeeker m_seeker;
};
