#pragma once

#include <QAbstractButton>
#include <QAbstractSlider>

class VRZFramePlayer;

// Keeps a view's volume, its slider (in percent) and its mute button in step: muted is the same as 0. All
// three must outlive it.
class CVolumeControls final : public QObject {
  Q_OBJECT

 public:
  CVolumeControls(VRZFramePlayer* view, QAbstractSlider* slider, QAbstractButton* mute);

  void SetVolume(int percent);
  void SetMute(bool mute) { SetVolume(mute ? 0 : m_audible); }
  bool GetMute() const { return m_slider->value() == 0; }

 private:
  VRZFramePlayer* const m_view;
  QAbstractSlider* const m_slider;
  QAbstractButton* const m_mute;
  int m_audible = 100;  // what un-muting returns to: not the places that a drag to 0 passed
};
