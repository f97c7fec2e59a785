#pragma once

#include <QSlider>

// A slider for play positions and the like, 0 to 10000 at first. A drag emits sliderMoved, valueChanged comes
// when it ends; a press beside the handle sets the value there at once. setSliderPosition moves the handle
// without a signal, which is what playback timers want.
class VPlayerSlider : public QSlider {
  Q_OBJECT

 public:
  explicit VPlayerSlider(QWidget* parent = nullptr);

  void setEnableMouseWheel(bool enable) { wheel_ = enable; }

  // Length of the handle in relation to the groove, as last painted; 0 before that.
  double getSliderHandleLenthRate() const { return handleShare_; }

  // The value that a press there leads to; while the handle is held, the one to which it is dragged.
  int GetValueAt(const QPointF& pointer) const;

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void catchUp();

  bool wheel_ = true;
  double handleShare_ = 0;
  double grabbed_ = 0;  // how far from the middle of the handle
};
