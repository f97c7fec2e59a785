#include "QtBased/widgets/CSliderWithNumber.h"

#include <QSlider>
#include <QSpinBox>
#include <algorithm>

CSliderWithNumber::CSliderWithNumber(QSlider* slider, QSpinBox* number) : m_slider(slider), m_number(number) {
  const auto slid = [this] {
    m_typing = false;
    m_value = m_slider->sliderPosition();
    ShowNumber();
    emit signal_Edited(m_value);
  };
  connect(slider, &QSlider::valueChanged, this, slid);
  connect(slider, &QSlider::sliderMoved, this, slid);
  connect(number, &QSpinBox::valueChanged, this, [this](int typed) {
    m_typing = m_number->hasFocus();
    Show(std::clamp(typed, m_slider->minimum(), m_slider->maximum()));
    emit signal_Edited(m_value);
  });
  connect(number, &QSpinBox::editingFinished, this, [this] {
    m_typing = false;
    ShowNumber();
  });
}

void CSliderWithNumber::SetRange(int minimum, int maximum) {
  const QSignalBlocker silence(m_slider);
  m_slider->setRange(minimum, maximum);
  AcceptTyped(minimum, maximum);
}

void CSliderWithNumber::AcceptTyped(int minimum, int maximum) {
  const QSignalBlocker silence(m_number);
  m_number->setRange(std::min(minimum, m_slider->minimum()), std::max(maximum, m_slider->maximum()));
  m_typing = false;
}

void CSliderWithNumber::SetEnabled(bool enabled) {
  m_slider->setEnabled(enabled);
  m_number->setEnabled(enabled);
}

void CSliderWithNumber::Show(int value) {
  m_value = value;
  const QSignalBlocker silence(m_slider);
  m_slider->setValue(value);
  if (!m_typing) ShowNumber();
}

void CSliderWithNumber::ShowNumber() {
  const QSignalBlocker silence(m_number);
  if (m_number->value() != m_value) m_number->setValue(m_value);  // else it would undo half a number
}
