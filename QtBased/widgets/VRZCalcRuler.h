#pragma once

#include <QColor>
#include <QWidget>

// The scale over the estimate bar: ticks, every fifth with its number of gigabytes, and a mark where the disc
// ends.
class VRZCalcRuler : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QColor tickColor MEMBER tickColor_)
  Q_PROPERTY(QColor limitColor MEMBER limitColor_)

 public:
  explicit VRZCalcRuler(QWidget* parent = nullptr);

  // Pixels between two ticks, gigabytes between two numbers, and the pixel at which the disc is full.
  void setScale(int interval, double ratio, int limit);

 protected:
  void paintEvent(QPaintEvent* event) override;

 private:
  int interval_ = 0, limit_ = 0;
  double ratio_ = 0;
  QColor tickColor_ = Qt::gray, limitColor_ = Qt::red;
};
