#pragma once

#include "EditorWidgets/CEditorTab.h"
#include "QtBased/widgets/CSliderWithNumber.h"

// A picture or another film over the film, and the box that it fills.
class CImageWatermarkTab final : public CEditorTab {
 public:
  explicit CImageWatermarkTab(Ui_VRZVideoEditorDlg& form);

 private:
  void Prepare(CRZVideoItem& film) override;
  void Show(const CRZVideoItem& film) override;

  CSliderWithNumber m_left, m_top, m_width, m_height;
};
