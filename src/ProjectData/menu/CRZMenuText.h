#pragma once

#include <QColor>
#include <QFont>

#include "ProjectData/menu/CRZMenuVisibleElem.h"

class QTextDocument;

// A text on a menu page. Its rectangle only tells where it begins: it is as large as its letters need. They
// grow with what it lies on, unless it has a width to fill: then there is more room for them.
class CRZMenuText final : public CRZMenuVisibleElem {
 public:
  CRZMenuText() : CRZMenuVisibleElem(e_Text) {}

  QString GetText() const { return m_text; }
  void SetText(QString text) { m_text = text; }
  // Asks to be typed over. As long as nobody did, the editor alone shows it.
  void SetPrompt(QString prompt) { m_text = m_prompt = prompt; }
  bool IsPrompt() const { return m_text == m_prompt; }
  QString GetFaceName() const { return m_look.face; }
  void SetFaceName(QString face) { m_look.face = face; }
  int GetFontSize() const { return qRound(m_look.size * GetLetterZoom()); }  // in page units
  void SetFontSize(int size) { m_look.size = size / GetLetterZoom(); }
  QColor GetColor() const { return m_look.color; }
  void SetColor(QColor color) { m_look.color = color; }
  bool GetBold() const { return m_look.bold; }
  void SetBold(bool on) { m_look.bold = on; }
  bool GetItalic() const { return m_look.italic; }
  void SetItalic(bool on) { m_look.italic = on; }
  bool GetUnderline() const { return m_look.underline; }
  void SetUnderline(bool on) { m_look.underline = on; }
  bool GetStrikeout() const { return m_look.strikeout; }
  void SetStrikeout(bool on) { m_look.strikeout = on; }
  void SetFontEditable(bool on) { m_fontEditable = on; }
  void SetLook(const DiscPattern::TextFont& font);  // face, size, colour and styles, now and as the default
  void CopyLook(const CRZMenuText& other);          // its own default stays
  void recordDefaultFontInfo() { m_default = m_look; }
  void resetDefaultFont() { m_look = m_default; }

  int getMaxWidth() const;  // where lines break; -1: nowhere
  void setMaxWidth(int width) { m_maxWidth = width; }
  void setMaxHeight(int height) { m_maxHeight = height; }  // what the template has room for

  // Editor and disc draw the text with this font, from this point on, as a QTextDocument: its letters begin
  // 4 units further in.
  QFont GetFont() const;
  QPoint GetDrawPos() const;
  void SpaceLines(QTextDocument& document) const;  // whenever its letters or their font changed

 private:
  struct Look {
    QString face;
    double size = 20;  // before it has grown
    QColor color = Qt::white;
    bool bold = false, italic = false, underline = false, strikeout = false;
  };

  double GetZoom() const { return (Parent() ? Parent() : this)->GetCurZoomRatio(); }
  double GetLetterZoom() const { return m_maxWidth < 0 ? GetZoom() : 1; }

  QString m_text, m_prompt;
  Look m_look, m_default;
  bool m_fontEditable = true;
  int m_maxWidth = -1, m_maxHeight = -1;
};
