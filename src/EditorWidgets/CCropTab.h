#pragma once

#include "EditorWidgets/CEditorTab.h"
#include "QtBased/widgets/CSliderWithNumber.h"

// The part of the picture that is kept, and the proportions that it gets on the disc.
class CCropTab final : public CEditorTab {
 public:
  explicit CCropTab(Ui_VRZVideoEditorDlg& form);

 private:
  void Prepare(CRZVideoItem& film) override;
  void Show(const CRZVideoItem& film) override;

  CSliderWithNumber m_left, m_top, m_width, m_height;
};
