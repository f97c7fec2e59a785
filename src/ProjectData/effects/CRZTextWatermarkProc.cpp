/*
 * Has a text rendered as HTML in a clip of a compositor, which lays it over the frame. The
 * constructor sets up compositor, clip and renderer once; the setters only store values, and
 * ProcFrame passes them on with each picture that it doesn't let through.
 */
#include "ProjectData/effects/CRZTextWatermarkProc.h"

#include "QtBased/DevUtils/Formatting.h"
#include "platform/IAVManager.h"

// The manager must not be null. If a link of the chain is missing, m_renderer stays null, so
// testing that alone covers the compositor and its interface too.
CRZTextWatermarkProc::CRZTextWatermarkProc(AVBased::IAVManager* manager)
    : m_compositor(manager->CreateVideoFilter("VideoComposite")) {
  if (!m_compositor) return;
  m_composite = static_cast<AVBased::IAVComposite*>(m_compositor->GetInterface("IAVComposite"));
  if (!m_composite) return;
  AVBased::tagClipInfo clip;
  clip.zIndex = 1;
  m_clip = m_composite->AddClip("SimpleHTMLTextImporter://", &clip);
  if (AVBased::IAVSource* source = m_composite->GetClipSource(m_clip))
    m_renderer = static_cast<AVBased::ISimpleHTMLRender*>(source->GetInterface("ISimpleHTMLRender"));
}

void CRZTextWatermarkProc::setEdits(const IRZVideoEditInfo& film) {
  const RZVideoEdits edits = film.GetEdits();
  const rect_t crop = film.GetShownCrop();
  SetEnableTextWatermark(edits.textOn);
  SetTextWatermarkText(edits.text);
  SetTextWatermarkFaceName(edits.face);
  // From the corner of the shown crop to that of the frame: x 20 with a crop starting at 8 gives
  // 28.
  SetTextWatermarkX(edits.textX + static_cast<int>(crop.left));
  SetTextWatermarkY(edits.textY + static_cast<int>(crop.top));
  SetFontSize(edits.fontSize);
  SetColor(edits.fontColor);
  SetItalic(edits.italic);
  SetBold(edits.bold);
  SetUnderline(edits.underline);
  SetStrikeline(edits.strikeline);
}

// Only the values go back; compositor and clip are kept for the next text.
void CRZTextWatermarkProc::resetTextWatermarkInfo() {
  m_origin = {};
  m_x = m_y = 0;
  m_size = 32;
  m_text = "Text";
  m_face = "Times New Roman";
  m_color = Qt::green;
  m_italic = m_bold = m_underline = m_strikeline = m_on = false;
}

void CRZTextWatermarkProc::SetOrigin(const int& x, const int& y) {
  m_origin.x = static_cast<short>(x);
  m_origin.y = static_cast<short>(y);
}

void CRZTextWatermarkProc::ProcFrame(AVBased::IRawVideoFrame*& frame) {
  if (!m_on || m_text.isEmpty() || !m_renderer) return;
  AVBased::tagClipInfo clip;
  // Read before writing, so that the clip keeps its zIndex and whatever else isn't set here.
  m_composite->GetClipInfo(m_clip, &clip);
  clip.x = static_cast<short>(m_x);
  clip.y = static_cast<short>(m_y);
  m_composite->SetClipInfo(m_clip, &clip);
  // The HTML is a temporary string: its pointer is good only until this statement ends.
  m_renderer->SetHTMLText(
      makeRenderHTML(m_size, m_color, m_face, m_italic, m_bold, m_underline, m_strikeline, m_text).c_str());
  m_composite->RefreshClip(m_clip);
  if (auto* result = m_compositor->ProcessFrame(&m_origin, AVBased::noVideoTime, frame)) frame = result;
}
