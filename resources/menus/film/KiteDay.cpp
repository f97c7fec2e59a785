#include <QPainter>
#include <QPainterPath>
#include <memory>
#include <numbers>

#include "Film.h"
#include "Picture.h"

// The kites stand in the wind and the clouds hardly move. The ground is flat bands of colour, so what hangs
// in its sky can be taken down and painted anew.

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

// The bands from the top: two of sky, two of meadow.
const QColor kBands[] = {QColor(169, 220, 230), QColor(188, 229, 234), QColor(140, 203, 150),
                         QColor(95, 177, 132)};

// Where one band meets the next in each column. Behind a kite the line goes on as a cubic through what is
// seen of it on both sides.
std::vector<double> Border(const QImage& ground, const QColor& above, const QColor& below) {
  std::vector<double> border(ground.width(), -1);
  for (int x = 0; x < ground.width(); ++x)
    for (int y = 2; y < ground.height(); ++y)
      if (ground.pixelColor(x, y) == below && ground.pixelColor(x, y - 2) == above) {
        const double mixed = ground.pixelColor(x, y - 1).red() - above.red();
        border[x] = y - mixed / (below.red() - above.red());
        break;
      }
  const std::vector<double> seen = border;
  for (int x = 0; x < ground.width(); ++x) {
    if (seen[x] >= 0) continue;
    double m[4][5] = {};
    for (int side : {-1, 1})
      for (int i = x + side, found = 0; i >= 0 && i < ground.width() && found < 60; i += side) {
        if (seen[i] < 0) continue;
        ++found;
        const double u = (i - x) / 100., powers[] = {1, u, u * u, u * u * u};
        for (int row = 0; row < 4; ++row) {
          for (int column = 0; column < 4; ++column) m[row][column] += powers[row] * powers[column];
          m[row][4] += powers[row] * seen[i];
        }
      }
    for (int i = 3; i >= 0; --i)  // eliminated from below, so that the constant stands alone at the end
      for (int row = 0; row < i; ++row) {
        const double factor = m[row][i] / m[i][i];
        for (int column = 0; column < 5; ++column) m[row][column] -= factor * m[i][column];
      }
    border[x] = m[0][4] / m[0][0];
  }
  return border;
}

QImage TakenDown(QImage ground, const std::vector<QRect>& things) {
  std::vector<double> borders[3];
  for (int i = 0; i < 3; ++i) borders[i] = Border(ground, kBands[i], kBands[i + 1]);
  for (const QRect& thing : things)
    for (int x = std::max(0, thing.left()); x <= thing.right(); ++x)
      for (int y = thing.top(); y <= thing.bottom(); ++y) {
        Colour colour{float(kBands[0].red()), float(kBands[0].green()), float(kBands[0].blue())};
        for (int i = 0; i < 3; ++i) {
          const Colour next{float(kBands[i + 1].red()), float(kBands[i + 1].green()),
                            float(kBands[i + 1].blue())};
          const float share = std::clamp(y + 1 - borders[i][x], 0., 1.);
          colour = colour * (1 - share) + next * share;
        }
        ground.setPixel(x, y, qRgb(qRound(colour.r), qRound(colour.g), qRound(colour.b)));
      }
  return ground;
}

struct Kite {
  QPointF top, bottom;
  QColor light, dark, spar;
  double offset;  // of its movements
};

void Paint(QPainter& painter, const Kite& kite, int frame) {
  const auto swing = [&](int rounds, double offset) {
    return std::sin(kTurn * Phase(frame, rounds, kite.offset + offset));
  };
  const QPointF spine = kite.bottom - kite.top;
  const double length = std::hypot(spine.x(), spine.y());
  painter.save();
  painter.translate(kite.top + QPointF(.05 * length * swing(3, 0), .06 * length * swing(5, .2)));
  painter.rotate(std::atan2(-spine.x(), spine.y()) * 360 / kTurn + 3.5 * swing(4, .4) + 1.2 * swing(11, .1));

  // The tail hangs from the lower end and follows it; waves run down along it.
  const QTransform tilt = painter.transform();
  const QPointF end = tilt.map(QPointF(0, length));
  painter.save();
  painter.resetTransform();
  const auto tail = [&](double s) {
    const double wave = std::sin(kTurn * (1.35 * s - Phase(frame, 15, kite.offset)));
    return end + length * QPointF(-.3 * s * s - .04 * s + .13 * std::min(1., 3 * s) * wave, 1.3 * s);
  };
  QPainterPath line(tail(0));
  for (int i = 1; i <= 60; ++i) line.lineTo(tail(i / 60.));
  painter.setPen(QPen(Qt::white, .036 * length, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.drawPath(line);
  painter.setPen(Qt::NoPen);
  for (int i = 0; i < 3; ++i) {
    const double s = .29 + .29 * i;
    const QPointF along = tail(s + .02) - tail(s - .02);
    painter.save();
    painter.translate(tail(s));
    painter.rotate(std::atan2(-along.x(), along.y()) * 360 / kTurn + 8);
    painter.setBrush(i == 1 ? kite.dark : kite.light);
    const double wing = .085 * length;
    for (const double side : {-1., 1.})
      painter.drawPolygon(QPolygonF({{0, 0}, {side * wing, -.75 * wing}, {side * wing, .75 * wing}}));
    painter.restore();
  }
  painter.restore();

  const QPointF top(0, 0), bottom(0, length), cross(0, .43 * length), left(-.342 * length, cross.y()),
      right(.342 * length, cross.y());
  const std::pair<QPolygonF, QColor> faces[] = {{{top, left, cross}, kite.light},
                                                {{top, right, cross}, kite.dark},
                                                {{bottom, left, cross}, kite.dark},
                                                {{bottom, right, cross}, kite.light}};
  for (const auto& [face, colour] : faces) {
    painter.setPen(QPen(colour, .4));  // closes the seams between the faces
    painter.setBrush(colour);
    painter.drawPolygon(face);
  }
  painter.setPen(QPen(kite.spar, .026 * length, Qt::SolidLine, Qt::FlatCap));
  painter.drawLine(top, bottom);
  painter.drawLine(left, right);
  painter.restore();
}

void PaintCloud(QPainter& painter, QPointF corner, double width, int frame, double offset) {
  QPainterPath cloud;
  cloud.setFillRule(Qt::WindingFill);
  cloud.addRoundedRect(0, 14, 67, 19.5, 9.75, 9.75);
  cloud.addEllipse(QPointF(24, 15), 15, 15);
  cloud.addEllipse(QPointF(44, 18.5), 12.5, 14);
  painter.save();
  painter.translate(corner + QPointF(9 * std::sin(kTurn * Phase(frame, 1, offset)), 0));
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
  const bool wide = ground.height() == 404;
  const std::vector<QRect> things =
      wide ? std::vector<QRect>{{338, 170, 56, 117}, {404, 75, 94, 230}, {569, 145, 57, 178},
                                {474, 15, 73, 39},   {494, 138, 64, 34}, {0, 170, 61, 46}}
           : std::vector<QRect>{{357, 234, 57, 120}, {407, 112, 110, 258}, {575, 256, 60, 191},
                                {474, 30, 73, 39},   {494, 192, 64, 35},   {0, 238, 61, 46}};
  const auto empty =
      std::make_shared<QImage>(TakenDown(ground, things).convertToFormat(QImage::Format_RGB32));

  const Kite red{wide ? QPointF(478, 80) : QPointF(498, 115),
                 wide ? QPointF(440.5, 171) : QPointF(452.5, 219.5),
                 QColor(240, 128, 96),
                 QColor(228, 104, 72),
                 QColor(250, 219, 210),
                 0};
  const Kite yellow{wide ? QPointF(603, 148) : QPointF(613, 259),
                    wide ? QPointF(590, 220) : QPointF(596.5, 336),
                    QColor(247, 207, 99),
                    QColor(236, 186, 64),
                    QColor(253, 240, 208),
                    .37};
  const Kite purple{wide ? QPointF(385, 174) : QPointF(405.5, 238.5),
                    wide ? QPointF(360, 216) : QPointF(380.5, 282.5),
                    QColor(125, 106, 176),
                    QColor(106, 87, 158),
                    QColor(205, 196, 225),
                    .71};
  std::vector<Kite> kites = {purple, yellow, red};
  if (scenes) {  // thumbnails stand where the others fly
    kites = {red};
    kites[0].top = wide ? QPointF(562, 62) : QPointF(553, 112);
    kites[0].bottom = wide ? QPointF(533, 132) : QPointF(522, 186);
  }
  return [=](int frame) {
    QImage painted = *empty;
    QPainter painter(&painted);
    painter.setRenderHint(QPainter::Antialiasing);
    PaintCloud(painter, {477, wide ? 18. : 32.5}, 67, frame, .1);
    if (!scenes) PaintCloud(painter, {496, wide ? 140. : 194.5}, 59, frame, .45);
    PaintCloud(painter, {-20, wide ? 173. : 241.5}, 77, frame, .8);
    for (const Kite& kite : kites) Paint(painter, kite, frame);
    return painted;
  };
}
