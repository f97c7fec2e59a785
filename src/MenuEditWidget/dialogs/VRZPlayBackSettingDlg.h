#pragma once

#include <QButtonGroup>
#include <memory>

#include "QtBased/windows/VBaseDialog.h"

class CRZOutputMgr;
class Ui_VRZPlayBackSettingDlg;

// How the finished disc plays: what comes first, and how its titles follow each other. The settings are the
// output manager's; they are read at every opening and written by OK.
class VRZPlayBackSettingDlg final : public VBaseDialog {
  Q_OBJECT

 public:
  explicit VRZPlayBackSettingDlg(QWidget* parent);
  ~VRZPlayBackSettingDlg();

  void SetOutputMgr(CRZOutputMgr* output) { m_output = output; }  // before it is shown; not owned

 public slots:
  void accept() override;

 protected:
  void showEvent(QShowEvent* event) override;
  void changeEvent(QEvent* event) override;

 private:
  void ReTranslate();

  const std::unique_ptr<Ui_VRZPlayBackSettingDlg> m_ui;
  QButtonGroup m_firstPlay, m_playback;  // a button's id is its setting
  CRZOutputMgr* m_output = nullptr;
};
