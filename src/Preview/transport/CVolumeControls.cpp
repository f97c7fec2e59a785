#include "Preview/transport/CVolumeControls.h"

#include <QEvent>
#include <QSignalBlocker>

#include "Preview/VRZFramePlayer.h"
#include "Preview/transport/Captions.h"

CVolumeControls::CVolumeControls(VRZFramePlayer* view, QAbstractSlider* slider, QAbstractButton* mute)
    : m_view(view), m_slider(slider), m_mute(mute) {
  slider->setTracking(true);
  connect(slider, &QAbstractSlider::valueChanged, this, &CVolumeControls::SetVolume);
  connect(slider, &QAbstractSlider::sliderReleased, this, [this] { SetVolume(m_slider->value()); });
  connect(mute, &QAbstractButton::clicked, this, &CVolumeControls::SetMute);
  for (QWidget* control : std::initializer_list<QWidget*>{slider, mute}) {
    control->setMouseTracking(true);
    control->installEventFilter(this);
  }
}

void CVolumeControls::SetVolume(int percent) {
  if (percent != 0 && !m_slider->isSliderDown()) m_audible = percent;
  m_view->SetVolume(static_cast<unsigned>(percent));
  m_mute->setChecked(percent == 0);
  const QSignalBlocker quiet(m_slider);
  m_slider->setValue(percent);
}

bool CVolumeControls::eventFilter(QObject* watched, QEvent* event) {
  if (!event->isSinglePointEvent()) return false;
  const bool handled = watched->event(event);  // first, since it may change what the tip tells
  ShowTipAtPointer(static_cast<QWidget*>(watched), event,
                   [this](QPointF) { return tr("Volume:", "音量：") + QString::number(m_slider->value()); });
  return handled;
}
