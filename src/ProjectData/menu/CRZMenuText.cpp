#include "ProjectData/menu/CRZMenuText.h"

#include <QFontMetrics>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>
#include <QTextLayout>
#include <algorithm>

namespace {

// The lines of some fonts would touch each other.
int LeastLineHeight(const QFont& font) { return qRound(1.25 * font.pixelSize()); }

// Of the first line, from its top. width: where lines break; negative: nowhere.
double BaseLine(const QString& text, const QFont& font, int width) {
  QTextLayout layout(text.section('\n', 0, 0), font);
  layout.beginLayout();
  QTextLine line = layout.createLine();
  if (width >= 0) line.setLineWidth(width);
  layout.endLayout();
  return std::max<double>(line.height(), LeastLineHeight(font)) - line.descent();
}

}  // namespace

void CRZMenuText::SetLook(const DiscPattern::TextFont& font) {
  const auto& [red, green, blue, alpha] = font.color;
  m_look = {QString::fromUtf8(font.face),
            static_cast<double>(font.size),
            QColor(red, green, blue, alpha),
            font.bold,
            font.italic,
            font.underline,
            font.strikeout};
  recordDefaultFontInfo();
}

void CRZMenuText::CopyLook(const CRZMenuText& other) {
  m_look = other.m_look;
  SetFontSize(other.GetFontSize());
}

int CRZMenuText::getMaxWidth() const {
  return m_maxWidth < 0 ? m_maxWidth : static_cast<int>(m_maxWidth * GetZoom());
}

QFont CRZMenuText::GetFont() const {
  QFont font(m_look.face);
  font.setPixelSize(std::max(GetFontSize(), 1));
  font.setBold(m_look.bold);
  font.setItalic(m_look.italic);
  font.setUnderline(m_look.underline);
  font.setStrikeOut(m_look.strikeout);
  return font;
}

// The first line's own air would push it down, as would letters that the face lacks and that come from a
// taller one.
QPoint CRZMenuText::GetDrawPos() const {
  const QFont font = GetFont();
  const QFontMetrics metrics(font);
  const int push = qRound(BaseLine(m_text, font, getMaxWidth() - 8)) - metrics.ascent();
  return GetElemPos() - QPoint(0, metrics.leading() + push);
}

void CRZMenuText::SpaceLines(QTextDocument& document) const {
  const int height = LeastLineHeight(GetFont());
  if (document.lastBlock().blockFormat().lineHeight() == height) return;
  QTextBlockFormat format;
  format.setLineHeight(height, QTextBlockFormat::MinimumHeight);
  QTextCursor all(&document);
  all.joinPreviousEditBlock();  // or it would be undone in place of what was typed
  all.select(QTextCursor::Document);
  all.mergeBlockFormat(format);
  all.endEditBlock();
}
