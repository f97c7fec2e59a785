#pragma once

#include <QObject>

class QSlider;
class QSpinBox;

// Makes one control of a form's slider and the spin box beside it. It tells what the user does, also during a
// drag, and never what is set from here. A typed number counts when it is complete: with Enter, or when its
// field is left.
class CSliderWithNumber final : public QObject {
  Q_OBJECT

 public:
  CSliderWithNumber(QSlider* slider, QSpinBox* number);  // both must outlive it

  void SetRange(int minimum, int maximum);
  // The spin box takes more than the range: what lies outside counts as the nearest value inside.
  void AcceptTyped(int minimum, int maximum);
  void SetEnabled(bool enabled);

  void Show(int value);  // half a number is left alone, unless the value is a new one

 signals:
  void signal_Edited(int value);  // within the range

 private:
  QSlider* const m_slider;
  QSpinBox* const m_number;
};
