#pragma once

#include "EditorWidgets/CEditorTab.h"
#include "QtBased/widgets/CSliderWithNumber.h"

// Colours, effect and deinterlacing; also the two flips, whose buttons stand under the views.
class CEffectTab final : public CEditorTab {
 public:
  explicit CEffectTab(Ui_VRZVideoEditorDlg& form);

 private:
  void Show(const CRZVideoItem& film) override;

  CSliderWithNumber m_brightness, m_contrast, m_saturation;
};
