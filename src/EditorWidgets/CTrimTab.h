#pragma once

#include "EditorWidgets/CEditorTab.h"

class QLineEdit;

// What is kept of the film: set by the handles of the trim bar, at the play position, or by typing.
class CTrimTab final : public CEditorTab {
  Q_OBJECT

 public:
  CTrimTab(Ui_VRZVideoEditorDlg& form, const std::function<CBaseTime()>& playPosition);

 signals:
  void signal_PointTyped(CBaseTime time);  // the user wants to see what is there

 private:
  enum Point : bool { e_Start, e_End };

  void Prepare(CRZVideoItem& film) override;
  void Show(const CRZVideoItem& film) override;
  void Set(CRZVideoItem& film, Point point, const CBaseTime& time);  // instead of what is typed there
  void TakeTyped(Point point);
  QLineEdit* Field(Point point) const;
};
