#include "ProjectData/menu/CRZMenuText.h"

#include <QFontMetrics>
#include <algorithm>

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

QPoint CRZMenuText::GetDrawPos() const { return GetElemPos() - QPoint(0, QFontMetrics(GetFont()).leading()); }
