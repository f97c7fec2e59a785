/*
 * Lets the user switch on a picture or film over the film, choose its file and set the box it
 * fills. The controls write straight into the film; Show reads all of it back. Prepare must have
 * set the sliders' ranges from the film's pixel size before their values mean anything.
 */
#include "EditorWidgets/CImageWatermarkTab.h"

#include "EditorWidgets/AddedFiles.h"
#include "ui_VRZVideoEditorDlg.h"

CImageWatermarkTab::CImageWatermarkTab(Ui_VRZVideoEditorDlg& form)
    : CEditorTab(form),
      m_left(form.sldImgWatermarkLeft, form.edtImgWatermarkLeftShow),
      m_top(form.sldImgWatermarkTop, form.edtImgWatermarkTopShow),
      m_width(form.sldImgWatermarkWidth, form.edtImgWatermarkWidthShow),
      m_height(form.sldImgWatermarkHeight, form.edtImgWatermarkHeightShow) {
  OnEdit(form.cbxImgWatermarkEnable, &QCheckBox::toggled, &CRZVideoItem::SetEnableImgWatermark);
  OnEdit(&m_left, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetImgWatermarkX);
  OnEdit(&m_top, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetImgWatermarkY);
  OnEdit(&m_width, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetImgWatermarkWidth);
  OnEdit(&m_height, &CSliderWithNumber::signal_Edited, &CRZVideoItem::SetImgWatermarkHeight);
  OnClick(form.btnImgWatermarkBrowse, [this](CRZVideoItem& film) {
    film.SetImgWatermarkFullPath(ChooseWatermark(m_ui.pageImgWatermark->window(), film));
  });
  OnClick(form.btnResetImgWatermark, [](CRZVideoItem& film) {
    // A default-constructed RZVideoEdits supplies the values, so the defaults are not repeated
    // here.
    const RZVideoEdits fresh;
    film.SetEnableImgWatermark(fresh.imageOn);
    film.SetImgWatermarkFullPath(fresh.imagePath);
    film.SetImgWatermarkX(fresh.imageX);
    film.SetImgWatermarkY(fresh.imageY);
    film.SetImgWatermarkWidth(fresh.imageWidth);
    film.SetImgWatermarkHeight(fresh.imageHeight);
  });
}

void CImageWatermarkTab::Prepare(CRZVideoItem& film) {
  constexpr int smallest = 64;
  const int width = film.GetPixelWidth(), height = film.GetPixelHeight();
  // The far ends leave room for the smallest box: in a film of 1280 by 720, left runs from 0 to
  // 1216 and top from 0 to 656, while the width runs from 64 to 1280.
  m_left.SetRange(0, width - smallest);
  m_top.SetRange(0, height - smallest);
  m_width.SetRange(smallest, width);
  m_height.SetRange(smallest, height);
  // Typed numbers get bounds of their own, which are the same for films of every size, unlike the
  // ranges above.
  for (CSliderWithNumber* across : {&m_left, &m_width}) across->AcceptTyped(0, 1920);
  for (CSliderWithNumber* down : {&m_top, &m_height}) down->AcceptTyped(0, 1080);
}

void CImageWatermarkTab::Show(const CRZVideoItem& film) {
  // The check box is not disabled with the rest, as it is the way to switch the watermark on
  // again. The others still show the values that the film keeps.
  const bool on = film.IsEnableImgWatermark();
  m_ui.cbxImgWatermarkEnable->setChecked(on);
  m_ui.edtImgWatermarkPath->setEnabled(on);
  m_ui.btnImgWatermarkBrowse->setEnabled(on);
  for (CSliderWithNumber* control : {&m_left, &m_top, &m_width, &m_height}) control->SetEnabled(on);
  ShowPath(m_ui.edtImgWatermarkPath, film.GetImgWatermarkFullPath());
  m_left.Show(film.GetImgWatermarkX());
  m_top.Show(film.GetImgWatermarkY());
  m_width.Show(film.GetImgWatermarkWidth());
  m_height.Show(film.GetImgWatermarkHeight());
}
