/*
 * Edits the crop rectangle through four sliders and the disc's proportions through a list. Each
 * slider changes one property of the rectangle that the film holds, and Show then reads back what
 * the film made of it. Prepare sets the sliders' ranges from the film's size before the first
 * Show.
 */
#include "EditorWidgets/CCropTab.h"

#include "Preview/PictureLayout.h"
#include "ui_VRZVideoEditorDlg.h"

namespace {

// The list box's index is used as an index here in both directions, so the order must match its
// entries.
const QList<RZFrameCropZoomType> zoomTypes{e_ZoomKeep, e_Zoom4x3, e_Zoom16x9, e_ZoomFull};  // as listed

}  // namespace

CCropTab::CCropTab(Ui_VRZVideoEditorDlg& form)
    : CEditorTab(form),
      m_left(form.sldCropLeft, form.edtCropLeftShow),
      m_top(form.sldCropTop, form.edtCropTopShow),
      m_width(form.sldCropWidth, form.edtCropWidthShow),
      m_height(form.sldCropHeight, form.edtCropHeightShow) {
  // The QRect method decides what stays: moving keeps the size, while setting the width or height
  // keeps the left or top edge.
  const auto changes = [this](CSliderWithNumber& control, void (QRect::*change)(int)) {
    OnEdit(&control, &CSliderWithNumber::signal_Edited, [change](CRZVideoItem& film, int value) {
      QRect crop = InWholePixels(film.GetCrop());
      (crop.*change)(value);
      // The film takes edges, not sizes. QRect::right() is one less than x + width, so the sum is
      // used: x 100 and width 600 give 700, not 699.
      film.SetCrop(crop.x(), crop.y(), crop.x() + crop.width(), crop.y() + crop.height());
    });
  };
  changes(m_left, &QRect::moveLeft);
  changes(m_top, &QRect::moveTop);
  changes(m_width, &QRect::setWidth);
  changes(m_height, &QRect::setHeight);

  OnEdit(form.cbbxCropZoom, &QComboBox::currentIndexChanged,
         [](CRZVideoItem& film, int index) { film.SetFrameZoomType(zoomTypes.value(index, e_ZoomKeep)); });
  OnClick(form.btnResetCrop, [](CRZVideoItem& film) {
    film.SetCrop(0, 0, film.GetPixelWidth(), film.GetPixelHeight());
    film.SetFrameZoomType(e_ZoomKeep);
  });
}

void CCropTab::Prepare(CRZVideoItem& film) {
  constexpr int smallest = CRZVideoItem::SmallestCrop;
  const int width = film.GetPixelWidth(), height = film.GetPixelHeight();
  // Leaves room for the smallest crop even at the far right.
  m_left.SetRange(0, width - smallest);
  m_top.SetRange(0, height - smallest);
  m_width.SetRange(smallest, width);
  m_height.SetRange(smallest, height);
}

void CCropTab::Show(const CRZVideoItem& film) {
  const QRect crop = InWholePixels(film.GetCrop());
  m_left.Show(crop.x());
  m_top.Show(crop.y());
  m_width.Show(crop.width());
  m_height.Show(crop.height());
  // A type that isn't listed gives -1 and shows as the first entry.
  m_ui.cbbxCropZoom->setCurrentIndex(std::max<int>(zoomTypes.indexOf(film.GetFrameZoomType()), 0));
}
