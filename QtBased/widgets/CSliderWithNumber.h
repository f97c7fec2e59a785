#pragma once

#include <QObject>

class QSlider;
class QSpinBox;

// Makes one control of a form's slider and the spin box beside it. It tells what the user does, also during a
// drag and with every digit, and never what is set from here.
class CSliderWithNumber final : public QObject {
  Q_OBJECT

 public:
  CSliderWithNumber(QSlider* slider, QSpinBox* number);  // both must outlive it

  void SetRange(int minimum, int maximum);
  // The spin box takes more than the range: what lies outside counts as the nearest value inside.
  void AcceptTyped(int minimum, int maximum);
  void SetEnabled(bool enabled);

  // A number that is being typed is left alone until the user is done with it.
  void Show(int value);

 signals:
  void signal_Edited(int value);  // within the range

 private:
  void ShowNumber();

  QSlider* const m_slider;
  QSpinBox* const m_number;
  int m_value = 0;
  bool m_typing = false;
};
