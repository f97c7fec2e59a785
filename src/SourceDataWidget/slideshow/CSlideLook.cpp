/*
 * Writes the caption's style and text and the turn of the chosen picture straight into that
 * picture, then has the view draw it again. Show sets the slideshow and picture that the handlers
 * work on; without a picture they do nothing.
 */
#include "SourceDataWidget/slideshow/CSlideLook.h"

#include "ProjectData/CRZPicGroupItem.h"
#include "ui_VRZSlideShowEditDlg.h"

CSlideLook::CSlideLook(const Ui_VRZSlideShowEditDlg& form)
    : m_form(form),
      m_style({form.cbxFont, form.cbxSize, form.cbxColor, form.btnBold, form.btnItalic, form.btnUnderline,
               form.btnStrikeout},
              {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 30, 32, 36, 40, 44, 48, 54, 60, 66, 72}) {
  // Takes a pointer to one of the picture's setters, so that the style controls and the text box
  // share the check for a picture and the redraw.
  const auto write = [this](auto set, const auto& value) {
    if (!m_picture) return;
    (m_picture->*set)(value);
    m_form.frmPicEditor->updateTextShow();
  };
  // The inner slot holds a copy of write, because the local one is gone by the time a signal
  // comes.
  const auto sets = [&]<class T>(void (CTextStyleControls::*chosen)(T), auto set) {
    connect(&m_style, chosen, this, [=](T value) { write(set, value); });
  };
  sets(&CTextStyleControls::signal_FaceChosen, &CRZPicItem::SetTextWatermarkFaceName);
  sets(&CTextStyleControls::signal_SizeChosen, &CRZPicItem::SetFontSize);
  sets(&CTextStyleControls::signal_ColorChosen, &CRZPicItem::SetFontColor);
  sets(&CTextStyleControls::signal_BoldChosen, &CRZPicItem::SetBold);
  sets(&CTextStyleControls::signal_ItalicChosen, &CRZPicItem::SetItalic);
  sets(&CTextStyleControls::signal_UnderlineChosen, &CRZPicItem::SetUnderline);
  sets(&CTextStyleControls::signal_StrikeoutChosen, &CRZPicItem::SetStrikeline);
  connect(form.edtText, &QTextEdit::textChanged, this,
          [=, this] { write(&CRZPicItem::SetTextWatermarkText, m_form.edtText->toPlainText()); });

  connect(form.btnTextApply, &QAbstractButton::clicked, this, &CSlideLook::ApplyCaptionToAll);
  connect(form.btnAntiClockWise, &QAbstractButton::clicked, this, [this] { Turn(-90); });
  connect(form.btnClockwise, &QAbstractButton::clicked, this, [this] { Turn(90); });
}

void CSlideLook::Show(CRZPicGroupItem* slideshow, CRZPicItem* picture) {
  m_slideshow = slideshow;
  m_picture = picture;
  m_form.frmPicEditor->SetPicItem(picture);
  if (!picture) return;
  m_style.Show({picture->GetTextWatermarkFaceName(), picture->GetFontSize(), picture->GetFontColor(),
                picture->GetBold(), picture->GetItalic(), picture->GetUnderline(), picture->GetStrikeline()});
  // setPlainText emits textChanged, which would write the text back into the picture just shown.
  const QSignalBlocker quiet(m_form.edtText);
  m_form.edtText->setPlainText(picture->GetTextWatermarkText());
}

void CSlideLook::ApplyCaptionToAll() {
  if (!m_picture) return;
  // The view holds the same picture as m_picture, since Show sets both, and it skips that one
  // itself.
  for (CRZPicItem* picture : m_slideshow->GetPicItems()) m_form.frmPicEditor->CopyCaptionTo(*picture);
}

void CSlideLook::Turn(int degrees) {
  if (!m_picture) return;
  // The sum isn't brought into a range here: a left turn from 0 hands -90 to the setter.
  m_picture->SetPicRotationAngle(m_picture->GetPicRotationAngle() + degrees);
  m_form.frmPicEditor->updatePicShow();
  if (m_picture == m_slideshow->GetPicItem(0)) m_slideshow->UpdateThumbnailImgData();
}
