#pragma once

#include <QColor>
#include <QString>

#include "ProjectData/IRZVideoEditInfo.h"
#include "platform/IAVComposite.h"
#include "platform/Owned.h"

// Writes a text over pictures of a film. Positions count in pixels of the frame.
// Used by one thread at a time. Off, without text or without a compositor, frames pass untouched.
class CRZTextWatermarkProc {
 public:
  explicit CRZTextWatermarkProc(AVBased::IAVManager* manager);

  void setEdits(const IRZVideoEditInfo& film);  // all that follows, from one film
  void resetTextWatermarkInfo();
  void SetEnableTextWatermark(const bool& on) { m_on = on; }
  void SetTextWatermarkText(QString text) { m_text = text; }
  void SetTextWatermarkFaceName(QString face) { m_face = face; }
  void SetTextWatermarkX(const int& x) { m_x = x; }
  void SetTextWatermarkY(const int& y) { m_y = y; }
  void SetFontSize(const int& size) { m_size = size; }
  void SetColor(const QColor& color) { m_color = color; }
  void SetItalic(const bool& on) { m_italic = on; }
  void SetBold(const bool& on) { m_bold = on; }
  void SetUnderline(const bool& on) { m_underline = on; }
  void SetStrikeline(const bool& on) { m_strikeline = on; }
  void SetOrigin(const int& x, const int& y);
  int GetTextWidth() const { return 0; }  // only the compositor lays the text out, and it doesn't tell
  int GetTextHeight() const { return 0; }

  void ProcFrame(AVBased::IRawVideoFrame*& frame);  // frame is then the compositor's, until its next call

 private:
  Owned<AVBased::IVideoFilter> m_compositor;
  AVBased::IAVComposite* m_composite = nullptr;
  AVBased::ISimpleHTMLRender* m_renderer = nullptr;
  int m_clip = -1;
  AVBased::Placement m_origin;
  int m_x = 0, m_y = 0, m_size = 32;
  QString m_text = "Text", m_face = "Times New Roman";
  QColor m_color = Qt::green;
  bool m_italic = false, m_bold = false, m_underline = false, m_strikeline = false, m_on = false;
};
