#include "media/text/StyledText.h"

#include <QFontMetrics>
#include <QPainter>
#include <QTextLayout>
#include <algorithm>
#include <cmath>
#include <string>

#include "KavroBased/service/Exception.h"
#include "media/filters/Number.h"

namespace AVBased {

namespace {

constexpr int largestFont = 1000;

struct StyledText {
  QFont font;
  QColor colour = Qt::white;
  QStringList lines;
};

// The value in quotes behind name=, "" when absent.
std::string GetAttribute(std::string_view tag, std::string_view name) {
  const std::string begin = ' ' + std::string(name) + "=\"";
  const size_t found = tag.find(begin);
  if (found == tag.npos) return {};
  const size_t from = found + begin.size(), to = tag.find('"', from);
  return std::string(tag.substr(from, to - from));
}

// Where the tag's ">" stands: one in quotes is part of a value.
size_t FindTagEnd(std::string_view snippet) {
  bool quoted = false;
  for (size_t i = 0; i < snippet.size(); ++i) {
    if (snippet[i] == '"') quoted = !quoted;
    if (snippet[i] == '>' && !quoted) return i;
  }
  return snippet.npos;
}

StyledText Parse(std::string_view snippet) {
  const size_t tagEnd = FindTagEnd(snippet), textEnd = snippet.rfind("</font>");
  if (!snippet.starts_with("<font") || tagEnd == snippet.npos || textEnd == snippet.npos || textEnd < tagEnd)
    Throw(e_BadParameter, "A text must stand between <font …> and </font>");
  const std::string_view tag = snippet.substr(0, tagEnd);
  const std::string_view text = snippet.substr(tagEnd + 1, textEnd - tagEnd - 1);

  StyledText styled;
  styled.font = QFont(QString::fromStdString(GetAttribute(tag, "face")));
  const int size = static_cast<int>(std::clamp(ToNumber(GetAttribute(tag, "size").c_str(), 24), 1.0, 1e6));
  styled.font.setPixelSize(std::min(size, largestFont));
  const std::string styles = ' ' + GetAttribute(tag, "fontstyle") + ' ';
  const auto has = [&](const char* word) { return styles.find(word) != styles.npos; };
  styled.font.setBold(has(" bold "));
  styled.font.setItalic(has(" italic "));
  styled.font.setUnderline(has(" underline "));
  styled.font.setStrikeOut(has(" strikeline "));
  if (const QColor colour(QString::fromStdString(GetAttribute(tag, "color"))); colour.isValid())
    styled.colour = colour;
  styled.lines = QString::fromUtf8(text.data(), static_cast<qsizetype>(text.size())).remove('\r').split('\n');
  return styled;
}

}  // namespace

QImage DrawStyledText(std::string_view snippet) {
  const StyledText text = Parse(snippet);
  // Laid out as Qt's own items do it, in which the editors show a caption: letters that the face lacks come
  // from another one, and may make their line higher.
  QTextLayout layout(text.lines.join(QChar::LineSeparator), text.font);
  layout.beginLayout();
  while (layout.createLine().isValid()) {
  }
  layout.endLayout();

  // Slanted letters reach beyond their own width. What begins left of the line moves all to the right: the
  // picture would cut it off.
  const QFontMetrics metrics(text.font);
  double left = 0, right = 1, height = 0;
  for (int i = 0; i < layout.lineCount(); ++i) {
    QTextLine line = layout.lineAt(i);
    line.setPosition({0, height});
    height += line.height();
    const QRect ink = metrics.boundingRect(text.lines[i]);
    left = std::min<double>(left, ink.left());
    right = std::max({right, line.naturalTextWidth(), ink.right() + 1.0});
  }
  QImage image(static_cast<int>(std::ceil(right - left)), static_cast<int>(std::ceil(height)),
               QImage::Format_ARGB32_Premultiplied);
  if (image.isNull()) Throw(e_BadParameter, "The text is too large for a picture");
  image.fill(Qt::transparent);

  QPainter painter(&image);
  painter.setPen(QColor(text.colour.rgb()));
  layout.draw(&painter, {-left, 0});
  // Opacity comes last, or lines drawn through letters would show them twice.
  painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  painter.fillRect(image.rect(), QColor(0, 0, 0, text.colour.alpha()));
  painter.end();
  return image.convertToFormat(QImage::Format_ARGB32);
}

}  // namespace AVBased
