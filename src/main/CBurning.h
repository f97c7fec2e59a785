#pragma once

#include <QObject>

#include "OutputWidget/VRZBurnDiscFinishDlg.h"
#include "OutputWidget/VRZBurnSettingDlg.h"
#include "OutputWidget/VRZOutputCompleteDlg.h"
#include "OutputWidget/VRZOutputProgressDlg.h"
#include "OutputWidget/VRZOutputSettingPageWidget.h"
#include "ProjectMgr/CBurnDeviceMonitor.h"
#include "main/CProject.h"

// The windows that lead to a finished disc, connected with each other: the Burn page, and the quick burn of
// what is there already. Services and project must outlive it.
class CBurning final : public QObject {
  Q_OBJECT

 public:
  CBurning(QWidget* window, const CServices& services, CProject& project);
  ~CBurning();

  QWidget* GetPage() { return &m_page; }

 public slots:
  void slot_ActBurnDisc();  // the quick burn

 private:
  void slot_burnDiscTaskFinished();
  void slot_shutdownAfterComplete();

  QWidget* const m_window;
  AVBased::IBurnnerMgr* const m_burners;
  CBurnDeviceMonitor m_monitor;
  VRZOutputSettingPageWidget m_page;
  VRZBurnSettingDlg m_quickBurn;
  VRZBurnDiscFinishDlg m_afterBurn;
  VRZOutputCompleteDlg m_complete;
  VRZOutputProgressDlg m_progress;
};
