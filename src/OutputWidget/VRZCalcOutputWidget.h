#pragma once

#include <QFrame>
#include <memory>

#include "QtBased/DevUtils/CBaseTime.h"

class CDiscEstimate;
class CRZOutputMgr;
class Ui_VRZCalcOutputWidget;

// The strip below the Source and the Menu page: how full the disc will be, and in which quality.
class VRZCalcOutputWidget final : public QFrame {
  Q_OBJECT

 public:
  explicit VRZCalcOutputWidget(QWidget* parent = nullptr);
  ~VRZCalcOutputWidget();

  void SetOutputMgr(CRZOutputMgr* output);  // not owned; before it is shown
  void setRatio(double ratio);              // gigabytes from one number of the ruler to the next: 0.5 or 1
  void updateEstimateSize();
  void initDVDQualityInfo();  // fills the list of qualities anew, with the lowest chosen
  void Retranslate();

 public slots:
  void slot_SourceDurationChanged(CBaseTime titles);
  void slot_MenuDurationChanged(CBaseTime menus);

 protected:
  bool event(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void showEvent(QShowEvent* event) override;

 private:
  const std::unique_ptr<Ui_VRZCalcOutputWidget> m_ui;
  CDiscEstimate* m_estimate;
  CBaseTime m_titles, m_menus;
};
