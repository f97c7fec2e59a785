/*
 * Builds the function that paints any single frame of the loop from its number alone. KiteDayLoop
 * fixes the positions for the page's shape, and its lambda paints sun, clouds and kites in that
 * order over a copy of the ground. Movements are sines of Phase with whole numbers of rounds, so
 * the last frame leads back into the first. Nothing is carried over from one frame to the next,
 * and frames can be painted in any order.
 */
#include <QPainter>
#include <QPainterPath>
#include <numbers>

#include "Film.h"

// The kites stand in the wind and the clouds hardly move. The ground is the land below an empty sky.

namespace {

// A full circle in radians; multiplied by a phase from 0 to 1 it gives the angle for a sine.
constexpr double kTurn = 2 * std::numbers::pi;

struct Cloth {
  QColor light, dark, spar;
};
const Cloth kRed{{240, 128, 96}, {228, 104, 72}, {250, 219, 210}},
    kYellow{{247, 207, 99}, {236, 186, 64}, {253, 240, 208}},
    kPurple{{125, 106, 176}, {106, 87, 158}, {205, 196, 225}};

struct Kite {
  QPointF top;
  double length;
  double slant;  // in degrees
  Cloth cloth;
  double offset;  // of its movements
};

void Paint(QPainter& painter, const Kite& kite, int frame) {
  // Rounds must stay whole numbers, or the kite jumps where the loop starts again. The kite's own
  // offset keeps several kites out of step.
  const auto swing = [&](int rounds, double offset) {
    return std::sin(kTurn * Phase(frame, rounds, kite.offset + offset));
  };
  const double length = kite.length;
  painter.save();
  // Three rounds in 750 frames make a sideways swing of 10 seconds; a kite of length 65 moves 7.8
  // pixels to either side.
  painter.translate(kite.top + QPointF(.12 * length * swing(3, 0), .05 * length * swing(5, .2)));
  painter.rotate(kite.slant + 3.5 * swing(4, .4) + 1.2 * swing(11, .1));

  // The tail hangs from the lower end and follows it; waves run down along it.
  const QTransform tilt = painter.transform();
  // The lower end is taken to page coordinates before the transform is reset. The tail is then
  // drawn untilted, so it hangs downwards however the kite leans. The reset also drops any
  // transform set by the caller.
  const QPointF end = tilt.map(QPointF(0, length));
  painter.save();
  painter.resetTransform();
  // s runs from 0 at the kite to 1 at the tip. The factor min(1, 3 * s) holds the wave at zero
  // where the tail is tied on and lets it reach full width at a third of the way.
  const auto tail = [&](double s) {
    const double wave = std::sin(kTurn * (1.35 * s - Phase(frame, 15, kite.offset)));
    return end + length * QPointF(-.45 * s * s - .15 * s + .12 * std::min(1., 3 * s) * wave, .95 * s);
  };
  QPainterPath line(tail(0));
  for (int i = 1; i <= 60; ++i) line.lineTo(tail(i / 60.));
  painter.setPen(QPen(Qt::white, .036 * length, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPath(line);
  painter.setPen(Qt::NoPen);
  for (int i = 0; i < 3; ++i) {
    const double s = .29 + .29 * i;
    // Two points close to either side give the tail's direction, so the bow turns with the wave.
    // Where the tail hangs straight down the angle is 0, and only the 8 degrees remain.
    const QPointF along = tail(s + .02) - tail(s - .02);
    painter.save();
    painter.translate(tail(s));
    painter.rotate(std::atan2(-along.x(), along.y()) * 360 / kTurn + 8);
    painter.setBrush(i == 1 ? kite.cloth.dark : kite.cloth.light);
    const double wing = .085 * length;
    for (const double side : {-1., 1.})
      painter.drawPolygon(QPolygonF({{0, 0}, {side * wing, -.75 * wing}, {side * wing, .75 * wing}}));
    painter.restore();
  }
  painter.restore();

  // The spars cross at 43 hundredths of the length; for a length of 100 that is 43 below the top,
  // with corners 34.2 to each side.
  const QPointF top(0, 0), bottom(0, length), cross(0, .43 * length), left(-.342 * length, cross.y()),
      right(.342 * length, cross.y());
  const std::pair<QPolygonF, QColor> faces[] = {{{top, left, cross}, kite.cloth.light},
                                                {{top, right, cross}, kite.cloth.dark},
                                                {{bottom, left, cross}, kite.cloth.dark},
                                                {{bottom, right, cross}, kite.cloth.light}};
  for (const auto& [face, colour] : faces) {
    painter.setPen(QPen(colour, .4));  // closes the seams between the faces
    painter.setBrush(colour);
    painter.drawPolygon(face);
  }
  painter.setPen(QPen(kite.cloth.spar, .026 * length, Qt::SolidLine, Qt::FlatCap));
  painter.drawLine(top, bottom);
  painter.drawLine(left, right);
  painter.restore();
}

void PaintSun(QPainter& painter, QPointF middle, double radius) {
  painter.save();
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(251, 231, 168));
  painter.drawEllipse(middle, radius, radius);
  painter.setBrush(QColor(247, 207, 98));
  painter.drawEllipse(middle, .72 * radius, .72 * radius);
  painter.restore();
}

void PaintCloud(QPainter& painter, QPointF corner, double width, int frame, double offset) {
  QPainterPath cloud;
  // Overlapping parts of the outline would become holes under the default odd-even rule.
  cloud.setFillRule(Qt::WindingFill);
  cloud.addRoundedRect(0, 14, 67, 19.5, 9.75, 9.75);
  cloud.addEllipse(QPointF(24, 15), 15, 15);
  cloud.addEllipse(QPointF(44, 18.5), 12.5, 14);
  painter.save();
  // Drifts 9 page pixels either way, once in the whole loop. The shift comes before the scaling,
  // so it is the same for clouds of any width.
  painter.translate(corner + QPointF(9 * std::sin(kTurn * Phase(frame, 1, offset)), 0));
  // The shape is laid out 67 units wide; a width of 77 enlarges it by about 1.15.
  painter.scale(width / 67, width / 67);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(255, 255, 255, 240));
  QPainterPath clip;
  clip.addRect(0, 0, 67, 33.5);
  painter.drawPath(cloud.simplified().intersected(clip));
  painter.restore();
}

}  // namespace

std::function<QImage(int)> KiteDayLoop(const QImage& ground, bool scenes) {
  // Expects the ground at one pixel per page pixel, as the positions below are; a height other
  // than 404 is treated as the taller page.
  const bool wide = ground.height() == 404;
  // Between the heading and the buttons, or on scene pages beside the thumbnails.
  std::vector<Kite> kites;
  if (scenes)
    kites = {{{wide ? 566. : 574., wide ? 88. : 130.}, wide ? 66. : 74., 23, kRed, 0}};
  else
    kites = {{{160, wide ? 107. : 150.}, wide ? 36. : 47., 27, kPurple, .71},
             {{322, wide ? 101. : 140.}, wide ? 43. : 57., 10, kYellow, .37},
             {{494, wide ? 97. : 131.}, wide ? 49. : 65., 22, kRed, 0}};
  // Captures by value, so the function stays usable after this call has returned, and calls on
  // several threads only read the kites and the ground.
  return [=](int frame) {
    QImage painted = ground.convertToFormat(QImage::Format_RGB32);
    QPainter painter(&painted);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintSun(painter, wide ? QPointF(652, 168) : QPointF(650, 234), wide ? 48 : 62);
    PaintCloud(painter, {552, wide ? 12. : 28.}, 67, frame, .1);
    PaintCloud(painter, {674, wide ? 180. : 250.}, 59, frame, .45);
    PaintCloud(painter, {-20, wide ? 173. : 241.5}, 77, frame, .8);
    for (const Kite& kite : kites) Paint(painter, kite, frame);
    return painted;
  };
}
