/*
 * Ties the sliders, the effect list, the deinterlacing box and three buttons to the film's
 * setters. An edit runs from a control through OnEdit or OnClick into the film, and Show brings
 * the film's values back to the controls. No film is kept here: each handler is given the one to
 * change.
 */
#include "EditorWidgets/CEffectTab.h"

#include "ui_VRZVideoEditorDlg.h"

CEffectTab::CEffectTab(Ui_VRZVideoEditorDlg& form)
    : CEditorTab(form),
      m_brightness(form.sldEffectBrightness, form.edtEffectBrightnessShow),
      m_contrast(form.sldEffectContrast, form.edtEffectContrastShow),
      m_saturation(form.sldEffectSaturation, form.edtEffectSaturationShow) {
  for (CSliderWithNumber* control : {&m_brightness, &m_contrast, &m_saturation}) control->SetRange(-100, 100);
  OnEdit(&m_brightness, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetBrightness);
  OnEdit(&m_contrast, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetContrast);
  OnEdit(&m_saturation, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetSaturation);
  // The row number is taken as the EffectType, and Show selects the row by the same number, so the
  // rows must keep the order of the enum.
  OnEdit(form.cbbxEffectSelect, &QComboBox::currentIndexChanged,
         [](CRZVideoItem& film, int index) { film.SetEffectType(static_cast<EffectType>(index)); });
  OnEdit(form.cbxEffectDeinterace, &QCheckBox::toggled, &CRZVideoItem::SetEnableDeinterlace);
  // The flip is read from the film at each click and written back inverted, so a second click
  // undoes the first.
  OnClick(form.btnMirrow, [](CRZVideoItem& film) { film.SetMirror(!film.IsMirror()); });
  OnClick(form.btnVerReverse, [](CRZVideoItem& film) { film.SetVerReverse(!film.IsVerReverse()); });
  OnClick(form.btnResetEffect, [](CRZVideoItem& film) {  // the flips stay
    film.SetBrightness(0);
    film.SetContrast(0);
    film.SetSaturation(0);
    film.SetEffectType(e_NoEffect);
    film.SetEnableDeinterlace(false);
  });
}

void CEffectTab::Show(const CRZVideoItem& film) {
  m_brightness.Show(film.GetBrightness());
  m_contrast.Show(film.GetContrast());
  m_saturation.Show(film.GetSaturation());
  m_ui.cbbxEffectSelect->setCurrentIndex(film.GetEffectType());
  m_ui.cbxEffectDeinterace->setChecked(film.IsEnableDeinterlace());
}
