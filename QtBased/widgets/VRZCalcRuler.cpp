/*
 * Draws a scale from a tick distance, a number step and a limit, all set from outside; each setter
 * asks for a repaint. Painting draws the same scale twice in different colours, each time clipped
 * to its own side of the warning length.
 */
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

void VRZCalcRuler::setWarning(int length) {
  warning_ = length;
  update();
}

void VRZCalcRuler::drawScale(QPainter& painter, const QColor& ticks, const QColor& text) const {
  for (int tick = 1; tick * interval_ < width(); ++tick) {
    const int x = tick * interval_;
    const bool numbered = tick % 5 == 0;
    painter.setOpacity(numbered ? 1 : 0.6);
    painter.fillRect(x, 0, 1, numbered ? 11 : 5, ticks);
    if (!numbered) continue;
    painter.setPen(text);
    // The number ends 3 pixels left of its tick. With a ratio of 0.5, tick 10 reads 1G.
    painter.drawText(QRect(x - 53, 4, 50, 15), Qt::AlignRight | Qt::AlignVCenter,
                     QString::number(ratio_ * (tick / 5)) + "G");
  }
  painter.setOpacity(1);
}

void VRZCalcRuler::paintEvent(QPaintEvent*) {
  // With an interval of 0 the loop over the ticks would never reach the width.
  if (interval_ <= 0 || ratio_ <= 0) return;
  QPainter painter(this);
  // The clips meet at warning_, so a number that lies across it changes colour in the middle.
  painter.setClipRect(warning_, 0, width() - warning_, height());
  drawScale(painter, tickColor_, palette().color(foregroundRole()));
  painter.setClipRect(0, 0, warning_, height());
  drawScale(painter, warningInk_, warningInk_);
  painter.setClipping(false);
  // One pixel wider on both sides than the mark drawn over it, which gives the mark an outline.
  if (warning_) painter.fillRect(limit_ - 1, 0, 5, height(), warningInk_);
  painter.fillRect(limit_, 0, 3, height(), limitColor_);
}
