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

  bool HasMadeDisc() const { return !m_finished.isEmpty(); }  // or a folder or an image
  // One of them has the project as it is now. Writes the titles' timelines anew, as the disc has them.
  bool IsDiscUpToDate() const;

 public slots:
  void slot_ActBurnDisc();  // the quick burn

 signals:
  void signal_Quit();  // the computer is about to go off

 private:
  void slot_burnDiscTaskFinished();
  void slot_shutdownAfterComplete();

  CRZOutputMgr& m_output;
  QList<QByteArray> m_finished;  // their fingerprints
  AVBased::IBurnnerMgr* const m_burners;
  CBurnDeviceMonitor m_monitor;
  VRZOutputSettingPageWidget m_page;
  VRZBurnSettingDlg m_quickBurn;
  VRZBurnDiscFinishDlg m_afterBurn;
  VRZOutputCompleteDlg m_complete;
  VRZOutputProgressDlg m_progress;
};
