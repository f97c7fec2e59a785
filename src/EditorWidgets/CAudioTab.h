#pragma once

#include "EditorWidgets/CEditorTab.h"
#include "QtBased/widgets/CSliderWithNumber.h"

// The film's volume, and another file's sound in place of its own. Muted is the same as a volume of 0.
class CAudioTab final : public CEditorTab {
 public:
  explicit CAudioTab(Ui_VRZVideoEditorDlg& form);

 private:
  void Show(const CRZVideoItem& film) override;

  CSliderWithNumber m_volume;
  double m_beforeMute = 1;
};
