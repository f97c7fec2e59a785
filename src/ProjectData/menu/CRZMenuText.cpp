#include "ProjectData/menu/CRZMenuText.h"

#include <QFontMetrics>
#include <QTextLayout>
#include <algorithm>

namespace {

// Of the first line. width: where lines break; negative: nowhere.
double Ascent(const QString& text, const QFont& font, int width) {
  QTextLayout layout(text.section('\n', 0, 0), font);
  layout.beginLayout();
  QTextLine line = layout.createLine();
  if (width >= 0) line.setLineWidth(width);
  layout.endLayout();
  return line.ascent();
}

}  // namespace

void CRZMenuText::SetLook(const DiscPattern::TextFont& font) {
  const auto& [red, green, blue, alpha] = font.color;
  m_look = {QString::fromUtf8(font.face),
            font.size,
            QColor(red, green, blue, alpha),
            font.bold,
            font.italic,
            font.underline,
            font.strikeout};
  recordDefaultFontInfo();
}

QFont CRZMenuText::GetFont() const {
  QFont font(m_look.face);
  font.setPixelSize(std::max(m_look.size, 1));
  font.setBold(m_look.bold);
  font.setItalic(m_look.italic);
  font.setUnderline(m_look.underline);
  font.setStrikeOut(m_look.strikeout);
  return font;
}

// Letters that the face lacks come from one that may be taller, and would push their line down.
QPoint CRZMenuText::GetDrawPos() const {
  const QFont font = GetFont();
  const int push = qRound(Ascent(m_text, font, m_maxWidth - 8) - Ascent({}, font, -1));
  return GetElemPos() - QPoint(0, QFontMetrics(font).leading() + push);
}
