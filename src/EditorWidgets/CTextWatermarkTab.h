#pragma once

#include "EditorWidgets/CEditorTab.h"
#include "QtBased/widgets/CSliderWithNumber.h"
#include "QtBased/widgets/CTextStyleControls.h"

// A text over the film: its style, its place and how opaque it is.
class CTextWatermarkTab final : public CEditorTab {
 public:
  explicit CTextWatermarkTab(Ui_VRZVideoEditorDlg& form);

 private:
  void Prepare(CRZVideoItem& film) override;
  void Show(const CRZVideoItem& film) override;
  void ShowText(const RZVideoEdits& edits);  // and its style: not with every poll, the user is at work there
  void Reset(CRZVideoItem& film);

  CTextStyleControls m_style;
  CSliderWithNumber m_x, m_y, m_opacity;
  int m_percent = 100;  // of the opacity, as the user chose it
};
