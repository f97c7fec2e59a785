#pragma once

#include <QHash>
#include <memory>

#include "Components/CBurnerList.h"
#include "Components/CRZBurnDiscInfo.h"
#include "QtBased/windows/VBaseDialog.h"

class QToolButton;
class Ui_VRZBurnDiscFinishDlg;

// What next, after a quick burn? exec() returns Accepted when there is more to burn: that begins by a signal,
// once the event loop is back.
class VRZBurnDiscFinishDlg final : public VBaseDialog {
  Q_OBJECT

 public:
  explicit VRZBurnDiscFinishDlg(QWidget* parent = nullptr);
  ~VRZBurnDiscFinishDlg();

  // Once, before it is shown. Nothing is owned.
  void SetBurnerMgr(AVBased::IBurnnerMgr* manager) { m_burners->SetBurnerMgr(manager); }
  void SetBurnDiskInfo(const CRZBurnDiscInfo* last) { m_last = last; }

  void refreshBurner() { m_burners->refreshBurner(); }
  qint64 calcBurnFileSize() const { return m_last->calcBurnFileSize(); }
  bool checkBurnDiscSize(AVBased::IDevice* device) { return m_last->checkBurnDiscSize(device, this); }
  void Retranslate();

 signals:
  void signal_StartBurnDisc(AVBased::IBurnner* burner);  // the same again, set up; the receiver's
  void signal_BurnAnotherProject();
  void signal_Exit();

 public slots:
  void slot_BurnDeviceChanged(AVBased::IDevice* device, AVBased::DeviceChangeType change) {
    m_burners->slot_BurnDeviceChanged(device, change);
  }

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

 private slots:
  void on_btnBurnAgain_clicked();
  void on_btnBurnAnother_clicked();
  void on_btnReturn_clicked() { reject(); }
  void on_btnExit_clicked();

 private:
  void slot_BurnAgain();

  const std::unique_ptr<Ui_VRZBurnDiscFinishDlg> m_ui;
  QHash<QWidget*, QToolButton*> m_wholes;  // what takes a click for its button
  CBurnerList* m_burners;
  const CRZBurnDiscInfo* m_last = nullptr;
};
