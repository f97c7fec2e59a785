/*
 * Leads slider, mute button and callers through SetVolume, which brings view, button and handle to
 * the same value.
 */
#include "Preview/transport/CVolumeControls.h"

#include <QSignalBlocker>

#include "Preview/VRZFramePlayer.h"
#include "Preview/transport/Captions.h"

CVolumeControls::CVolumeControls(VRZFramePlayer* view, QAbstractSlider* slider, QAbstractButton* mute)
    : m_view(view), m_slider(slider), m_mute(mute) {
  slider->setTracking(true);
  connect(slider, &QAbstractSlider::valueChanged, this, &CVolumeControls::SetVolume);
  connect(slider, &QAbstractSlider::sliderReleased, this, [this] { SetVolume(m_slider->value()); });
  connect(mute, &QAbstractButton::clicked, this, &CVolumeControls::SetMute);
  TellVolume(slider, slider);
  TellVolume(mute, slider);
}

// A drag from 80 to 0 leaves m_audible at 80, to which un-muting returns. A drag to 30 stores 30
// only through the call on release, when the slider is no longer down.
void CVolumeControls::SetVolume(int percent) {
  if (percent != 0 && !m_slider->isSliderDown()) m_audible = percent;
  m_view->SetVolume(static_cast<unsigned>(percent));
  m_mute->setChecked(percent == 0);
  const QSignalBlocker quiet(m_slider);
  m_slider->setValue(percent);
}
