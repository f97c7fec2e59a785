#include "QtBased/widgets/VRZCalcRuler.h"

#include <QPainter>

VRZCalcRuler::VRZCalcRuler(QWidget* parent) : QWidget(parent) {
  setAttribute(Qt::WA_TransparentForMouseEvents);
}

void VRZCalcRuler::setScale(int interval, double ratio, int limit) {
  interval_ = interval;
  ratio_ = ratio;
  limit_ = limit;
  update();
}

void VRZCalcRuler::paintEvent(QPaintEvent*) {
  if (interval_ <= 0 || ratio_ <= 0) return;
  QPainter painter(this);
  const QColor text = palette().color(foregroundRole());
  for (int tick = 1; tick * interval_ < width(); ++tick) {
    const int x = tick * interval_;
    const bool numbered = tick % 5 == 0;
    painter.setOpacity(numbered ? 1 : 0.6);
    painter.fillRect(x, 0, 1, numbered ? 11 : 5, tickColor_);
    if (!numbered) continue;
    painter.setPen(text);
    painter.drawText(QRect(x - 53, 4, 50, 15), Qt::AlignRight | Qt::AlignVCenter,
                     QString::number(ratio_ * (tick / 5)) + "G");
  }
  painter.setOpacity(1);
  painter.fillRect(limit_, 0, 3, height(), limitColor_);
}
