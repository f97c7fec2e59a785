/*
 * Keeps a slider and a spin box at the same number and reports edits of either through one signal.
 * Each handler updates the other control with its signals blocked, so a change doesn't bounce
 * back; Show() itself reports nothing.
 */
#include "QtBased/widgets/CSliderWithNumber.h"

#include <QSlider>
#include <QSpinBox>
#include <algorithm>

CSliderWithNumber::CSliderWithNumber(QSlider* slider, QSpinBox* number) : m_slider(slider), m_number(number) {
  // The box then reports 120 once it is entered, not 1 and 12 on the way.
  number->setKeyboardTracking(false);
  const auto slid = [this] {
    // While the handle is dragged, value() lags behind if the slider's tracking is off;
    // sliderPosition() doesn't.
    const int value = m_slider->sliderPosition();
    const QSignalBlocker silence(m_number);
    m_number->setValue(value);
    emit signal_Edited(value);
  };
  connect(slider, &QSlider::valueChanged, this, slid);
  connect(slider, &QSlider::sliderMoved, this, slid);
  connect(number, &QSpinBox::valueChanged, this, [this](int typed) {
    // The box may accept more than the slider: with 0 to 100 there, a typed 150 becomes 100 in
    // both.
    const int value = std::clamp(typed, m_slider->minimum(), m_slider->maximum());
    Show(value);
    emit signal_Edited(value);
  });
}

void CSliderWithNumber::SetRange(int minimum, int maximum) {
  const QSignalBlocker silence(m_slider);
  // The slider goes first, because AcceptTyped() widens the box to the slider's current range.
  m_slider->setRange(minimum, maximum);
  AcceptTyped(minimum, maximum);
}

void CSliderWithNumber::AcceptTyped(int minimum, int maximum) {
  const QSignalBlocker silence(m_number);
  m_number->setRange(std::min(minimum, m_slider->minimum()), std::max(maximum, m_slider->maximum()));
}

void CSliderWithNumber::SetEnabled(bool enabled) {
  m_slider->setEnabled(enabled);
  m_number->setEnabled(enabled);
}

void CSliderWithNumber::Show(int value) {
  const QSignalBlocker silence(m_slider), silenceToo(m_number);
  m_slider->setValue(value);
  if (m_number->value() != value) m_number->setValue(value);  // else it would undo half a number
}
