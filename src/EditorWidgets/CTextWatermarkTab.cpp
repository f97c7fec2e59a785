/*
 * Edits the text over the film. Most controls write into the film through OnEdit, and Show reads
 * place and opacity back. Text and style go into their controls by ShowText alone, which runs when
 * a film is prepared, on a reset and when the text is switched on. The film stores the opacity as
 * the alpha of its font colour, so m_percent remembers the percentage that the user chose.
 */
#include "EditorWidgets/CTextWatermarkTab.h"

#include "ui_VRZVideoEditorDlg.h"

namespace {

// Both divisions round down: 50 percent becomes alpha 127, and that comes back as 49. The ends, 0
// and 100, survive the round trip.
int ToAlpha(int percent) { return percent * 255 / 100; }
int ToPercent(int alpha) { return alpha * 100 / 255; }

// Reads the colour, changes its alpha and writes it back whole, so that red, green and blue stay.
void SetAlpha(CRZVideoItem& film, int alpha) {
  QColor color = film.GetFontColor();
  color.setAlpha(alpha);
  film.SetFontColor(color);
}

}  // namespace

CTextWatermarkTab::CTextWatermarkTab(Ui_VRZVideoEditorDlg& form)
    : CEditorTab(form),
      m_style({form.cbbxTxtWatermarkFont, form.cbbxTxtWatermarkSize, form.cbbxTxtWatermarkColor,
               form.btnTxtWatermarkBold, form.btnTxtWatermarkItalic, form.btnTxtWatermarkUdrLine,
               form.btnTxtWatermarkStrikeout},
              {6, 7, 8, 9, 10, 11, 12, 14, 16, 18, 20, 22, 26, 28, 32, 36, 48, 72}),
      m_x(form.sldTxtWatermarkHorPos, form.edtTxtWatermarkHorPos),
      m_y(form.sldTxtWatermarkVerPos, form.edtTxtWatermarkVerPos),
      m_opacity(form.sldTxtWatermarkAlpha, form.edtTxtWatermarkAlpha) {
  m_opacity.SetRange(0, 100);
  // While the text is off, the field may show the default although the film still holds the user's
  // text, so switching on has to fill the field from the film.
  OnEdit(form.cbxTxtWatermarkEnable, &QCheckBox::toggled, [this](CRZVideoItem& film, bool on) {
    film.SetEnableTextWatermark(on);
    if (on) ShowText(film.GetEdits());
  });
  // textChanged carries no text, so the field is read. Qt emits it for setPlainText too, hence the
  // Quietly in ShowText.
  connect(form.edtTxtWaterMarkAdd, &QTextEdit::textChanged, this, [this] {
    Edit([this](CRZVideoItem& film) { film.SetTextWatermarkText(m_ui.edtTxtWaterMarkAdd->toPlainText()); });
  });
  OnEdit(&m_style, &CTextStyleControls::signal_FaceChosen, &CRZVideoItem::SetTextWatermarkFaceName);
  OnEdit(&m_style, &CTextStyleControls::signal_SizeChosen, &CRZVideoItem::SetFontSize);
  OnEdit(&m_style, &CTextStyleControls::signal_ColorChosen, &CRZVideoItem::SetFontColor);
  OnEdit(&m_style, &CTextStyleControls::signal_BoldChosen, &CRZVideoItem::SetBold);
  OnEdit(&m_style, &CTextStyleControls::signal_ItalicChosen, &CRZVideoItem::SetItalic);
  OnEdit(&m_style, &CTextStyleControls::signal_UnderlineChosen, &CRZVideoItem::SetUnderline);
  OnEdit(&m_style, &CTextStyleControls::signal_StrikeoutChosen, &CRZVideoItem::SetStrikeline);
  OnEdit(&m_x, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetTextWatermarkX);
  OnEdit(&m_y, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetTextWatermarkY);
  // Only a changed percentage reaches the film. An alpha of 128 is shown as 50, and writing 50
  // back would turn it into 127. Storing the new percentage also lets the next Show find that it
  // matches the film.
  OnEdit(&m_opacity, &CSliderWithNumber::signal_Edited, [this](CRZVideoItem& film, int percent) {
    if (percent != std::exchange(m_percent, percent)) SetAlpha(film, ToAlpha(percent));
  });
  OnClick(form.btnResetTxtWatermark, [this](CRZVideoItem& film) { Reset(film); });
}

void CTextWatermarkTab::Reset(CRZVideoItem& film) {
  const RZVideoEdits fresh;
  // A text that is switched off is kept for when it is switched on again.
  if (film.IsEnableTextWatermark()) {
    film.SetTextWatermarkText(fresh.text);
    film.SetTextWatermarkFaceName(fresh.face);
    film.SetFontColor(fresh.fontColor);
    film.SetBold(fresh.bold);
    film.SetItalic(fresh.italic);
    film.SetUnderline(fresh.underline);
    film.SetStrikeline(fresh.strikeline);
  }
  film.SetFontSize(fresh.fontSize);
  film.SetTextWatermarkX(fresh.textX);
  film.SetTextWatermarkY(fresh.textY);
  // Outside the condition on purpose: a text that is off keeps its colour, but its opacity is
  // reset all the same.
  SetAlpha(film, fresh.fontColor.alpha());
  // Must follow the test above, which needs to know whether the text was on before the reset.
  film.SetEnableTextWatermark(false);
  // Show leaves text and style alone, so they are filled in here. For a text that was off, the
  // fields then show defaults while the film keeps its own.
  ShowText(fresh);
}

void CTextWatermarkTab::Prepare(CRZVideoItem& film) {
  m_x.SetRange(0, film.GetPixelWidth());
  m_y.SetRange(0, film.GetPixelHeight());
  m_x.AcceptTyped(0, 1920);
  m_y.AcceptTyped(0, 1080);
  // This is a copy: the default text put into it changes what the field shows, not the film.
  RZVideoEdits edits = film.GetEdits();
  if (!edits.textOn) edits.text = RZVideoEdits().text;
  ShowText(edits);
}

void CTextWatermarkTab::ShowText(const RZVideoEdits& edits) {
  Quietly([&] { m_ui.edtTxtWaterMarkAdd->setPlainText(edits.text); });
  m_style.Show({edits.face, edits.fontSize, edits.fontColor, edits.bold, edits.italic, edits.underline,
                edits.strikeline});
}

void CTextWatermarkTab::Show(const CRZVideoItem& film) {
  const bool on = film.IsEnableTextWatermark();
  m_ui.cbxTxtWatermarkEnable->setChecked(on);
  m_ui.edtTxtWaterMarkAdd->setEnabled(on);
  m_style.SetEnabled(on);
  for (CSliderWithNumber* control : {&m_x, &m_y, &m_opacity}) control->SetEnabled(on);
  m_x.Show(film.GetTextWatermarkX());
  m_y.Show(film.GetTextWatermarkY());
  // There and back, 50 becomes 49: a slider that followed that could never be stepped up.
  if (const int alpha = film.GetFontColor().alpha(); alpha != ToAlpha(m_percent))
    m_percent = ToPercent(alpha);
  m_opacity.Show(m_percent);
}
