#pragma once

#include <QColor>
#include <QWidget>

// The scale over the estimate bar: ticks, every fifth with its number of gigabytes, and a mark where the disc
// ends.
class VRZCalcRuler : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QColor tickColor MEMBER tickColor_)
  Q_PROPERTY(QColor limitColor MEMBER limitColor_)
  Q_PROPERTY(QColor warningInk MEMBER warningInk_)

 public:
  explicit VRZCalcRuler(QWidget* parent = nullptr);

  // Pixels between two ticks, gigabytes between two numbers, and the pixel at which the disc is full.
  void setScale(int interval, double ratio, int limit);

  // So many pixels lie on the colour that warns, where only ink can be read.
  void setWarning(int length);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  void drawScale(QPainter& painter, const QColor& ticks, const QColor& text) const;

  int interval_ = 0, limit_ = 0, warning_ = 0;
  double ratio_ = 0;
  QColor tickColor_ = Qt::gray, limitColor_ = Qt::red, warningInk_ = Qt::black;
};
