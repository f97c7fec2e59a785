/*
 * Turns an SVG file into an image of a given size. Draw reads the file, has Filled replace its {…}
 * places with texts or with numbers worked out by CExpression, and renders the result. It then
 * reads the shadow from the root element; WithShadow lays it beneath the picture, with BlurAlpha
 * softening its edge. HardEdged stands apart and reduces an image to a single colour. An
 * unreadable file, an invalid drawing or a bad expression ends in an exception.
 */
#include "Drawing.h"

#include <QFile>
#include <QPainter>
#include <QRegularExpression>
#include <QSvgRenderer>
#include <QXmlStreamReader>

#include "KavroBased/service/Exception.h"

namespace {

// + - * / and brackets over numbers, w, h and f.
class CExpression {
 public:
  CExpression(const QString& text, QSize size, int frame)
      : text_(QString(text).remove(' ')), size_(size), frame_(frame) {}

  // The text must be used up completely: in 2w the parser reads 2, stops at w and refuses, since a
  // multiplication has to be written out.
  double Value() {
    const double value = Sum();
    if (at_ != text_.size()) Refuse();
    return value;
  }

 private:
  // Moves on only when the character matches, so callers can try one operator after another
  // without stepping back.
  bool Take(char c) { return at_ < text_.size() && text_[at_] == QLatin1Char(c) && ++at_; }

  // Sum calls Product and Product calls Term, which gives * and / their precedence and groups from
  // the left. With w = 100 and f = 12, w/2-f becomes 50 and then 38.
  double Sum() {
    double sum = Product();
    while (true) {
      if (Take('+'))
        sum += Product();
      else if (Take('-'))
        sum -= Product();
      else
        return sum;
    }
  }

  double Product() {
    double product = Term();
    while (true) {
      if (Take('*'))
        product *= Term();
      else if (Take('/'))
        product /= Term();
      else
        return product;
    }
  }

  // The sizes are returned as double, so w/2 with w = 25 is 12.5 and not 12.
  double Term() {
    if (Take('-')) return -Term();
    if (Take('w')) return size_.width();
    if (Take('h')) return size_.height();
    if (Take('f')) return frame_;
    if (Take('(')) {
      const double value = Sum();
      if (!Take(')')) Refuse();
      return value;
    }
    const qsizetype begin = at_;
    while (at_ < text_.size() && (text_[at_].isDigit() || text_[at_] == '.')) ++at_;
    if (at_ == begin) Refuse();
    return QStringView(text_).mid(begin, at_ - begin).toDouble();
  }

  [[noreturn]] void Refuse() const { Throw(e_BadParameter, "Can't calculate {" + text_.toStdString() + "}"); }

  const QString text_;
  const QSize size_;
  const int frame_;
  qsizetype at_ = 0;
};

// A word goes before an expression of the same spelling. Whatever stands in braces is replaced, so
// the SVG can't use them for anything else; {} is refused unless the empty text is a word.
QString Filled(const QString& svg, QSize size, int frame, const Words& words) {
  static const QRegularExpression place("\\{([^{}]*)\\}");
  QString filled;
  qsizetype from = 0;
  for (auto match = place.globalMatch(svg); match.hasNext();) {
    const QRegularExpressionMatch m = match.next();
    const QString inside = m.captured(1);
    filled += QStringView(svg).mid(from, m.capturedStart() - from);
    filled +=
        words.contains(inside) ? words[inside] : QString::number(CExpression(inside, size, frame).Value());
    from = m.capturedEnd();
  }
  return filled += QStringView(svg).mid(from);
}

// Three box blurs come close to a Gaussian one.
void BlurAlpha(QImage& alpha, int radius) {
  QImage from = alpha;
  for (int pass = 0; pass < 6; ++pass) {
    const bool along = pass % 2 == 0;
    const int length = along ? from.width() : from.height(), lines = along ? from.height() : from.width();
    const qsizetype step = along ? 1 : from.bytesPerLine(), next = along ? from.bytesPerLine() : 1;
    for (int line = 0; line < lines; ++line) {
      const uchar* in = from.constBits() + line * next;
      uchar* out = alpha.bits() + line * next;
      int sum = 0;
      // A running sum over 2 * radius + 1 pixels; it starts left of the line to gather the first
      // window, and pixels beyond the ends count as clear. With radius 1, the values 0 0 90 0 0
      // become 0 30 30 30 0. It reads from the copy because the pixels that leave the window must
      // still be unblurred.
      for (int i = -radius; i < length; ++i) {
        if (i + radius < length) sum += in[(i + radius) * step];
        if (i - radius - 1 >= 0) sum -= in[(i - radius - 1) * step];
        if (i >= 0) out[i * step] = static_cast<uchar>(sum / (2 * radius + 1));
      }
    }
    from = alpha;
  }
}

QImage WithShadow(const QImage& picture, const QString& shadow, int pixelsPerUnit) {
  const QStringList parts = shadow.split(' ');
  if (parts.size() != 4) Throw(e_BadParameter, "A shadow needs four values: " + shadow.toStdString());
  QImage alpha = picture.convertToFormat(QImage::Format_Alpha8);
  if (const int radius = qRound(parts[2].toDouble() * pixelsPerUnit / 3)) BlurAlpha(alpha, radius);
  QImage dark(picture.size(), QImage::Format_ARGB32_Premultiplied);
  dark.fill(QColor(parts[3]));
  QPainter cut(&dark);
  // Keeps the shadow's colour only where the picture is opaque, in proportion to its alpha.
  cut.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  cut.drawImage(0, 0, alpha);
  cut.end();

  QImage both(picture.size(), QImage::Format_ARGB32_Premultiplied);
  both.fill(Qt::transparent);
  QPainter painter(&both);
  painter.drawImage(QPointF(parts[0].toDouble(), parts[1].toDouble()) * pixelsPerUnit, dark);
  painter.drawImage(0, 0, picture);
  return both;
}

}  // namespace

QImage Draw(const QString& svgFile, QSize size, int frame, int pixelsPerUnit, const Words& words) {
  QFile file(svgFile);
  if (!file.open(QFile::ReadOnly)) Throw(e_FileOperation, "Can't read " + svgFile.toStdString());
  const QByteArray svg = Filled(QString::fromUtf8(file.readAll()), size, frame, words).toUtf8();
  QSvgRenderer renderer(svg);
  if (!renderer.isValid()) Throw(e_MissingStream, svgFile.toStdString() + " isn't a drawing");

  QImage picture(size * pixelsPerUnit, QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  // The view box is in page pixels while the image is pixelsPerUnit times larger, so the drawing's
  // coordinates stay the same at any resolution.
  renderer.setViewBox(QRectF(QPointF(), size));
  renderer.render(&painter);
  painter.end();

  // Reads the filled text, so the shadow's values may be written as {…} too.
  QXmlStreamReader xml(svg);
  xml.readNextStartElement();
  const QString shadow = xml.attributes().value(QLatin1String("shadow")).toString();
  return shadow.isEmpty() ? picture : WithShadow(picture, shadow, pixelsPerUnit);
}

QImage HardEdged(QImage picture, const QColor& colour) {
  // Without premultiplied alpha, the colour can be written into the pixels as it is.
  picture = picture.convertToFormat(QImage::Format_ARGB32);
  for (int y = 0; y < picture.height(); ++y) {
    const auto line = reinterpret_cast<QRgb*>(picture.scanLine(y));
    for (int x = 0; x < picture.width(); ++x) line[x] = qAlpha(line[x]) >= 128 ? colour.rgba() : 0;
  }
  return picture;
}
