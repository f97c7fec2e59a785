#pragma once

#include <QDialog>
#include <memory>

#include "Components/CBurnerList.h"
#include "Components/CRZBurnDiscInfo.h"

class Ui_VRZBurnSettingDlg;

// Burns a DVD folder or an ISO image that is there already.
class VRZBurnSettingDlg final : public QDialog {
  Q_OBJECT

 public:
  explicit VRZBurnSettingDlg(QWidget* parent = nullptr);
  ~VRZBurnSettingDlg();

  // Before it is shown. Not owned.
  void SetBurnerMgr(AVBased::IBurnnerMgr* manager) { m_burners->SetBurnerMgr(manager); }
  const CRZBurnDiscInfo* GetBurnDiskInfo() const { return &m_started; }  // the last job that was started

  void refreshBurner() { m_burners->refreshBurner(); }
  QString getcurrentBurnerPath() const;  // empty without drives
  bool checkBurnFileSize();              // tells the user when no DVD holds the source
  bool checkBurnDiscSize(AVBased::IDevice* device) { return GetJob().checkBurnDiscSize(device, this); }
  qint64 calcBurnFileSize() const;  // bytes; -1: no source is named
  void ReTranslate();

 signals:
  void signal_StartBurnDisc(AVBased::IBurnner* burner);  // set up; the receiver's

 public slots:
  void slot_BurnDeviceChanged(AVBased::IDevice* device, AVBased::DeviceChangeType change) {
    m_burners->slot_BurnDeviceChanged(device, change);
  }

 protected:
  bool event(QEvent* event) override;
  void showEvent(QShowEvent* event) override;

 private slots:
  void on_rbtnDVDFloder_clicked();
  void on_rbtnISO_clicked();
  void on_btnBrowseFloder_clicked();
  void on_btnBrowseISO_clicked();
  void on_btnRefreshBurner_clicked() { refreshBurner(); }
  void on_btnEject_clicked() { m_burners->Eject(); }
  void on_btnBurn_clicked();
  void on_btnHide_clicked() { accept(); }

 private:
  CRZBurnDiscInfo GetJob() const;
  QString WhatIsWrong(const CRZBurnDiscInfo& job) const;

  const std::unique_ptr<Ui_VRZBurnSettingDlg> m_ui;
  CBurnerList* m_burners;
  CRZBurnDiscInfo m_started;
};
