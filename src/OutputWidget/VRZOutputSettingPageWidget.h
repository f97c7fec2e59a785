#pragma once

#include <QWidget>
#include <memory>

#include "Components/CBurnerList.h"
#include "QtBased/DevUtils/CBaseTime.h"
#include "platform/IProfile.h"

class CDiscEstimate;
class CRZOutputMgr;
class Ui_VRZOutputSettingPageWidget;

// The Burn page: what to make of the project, where, and the button that makes it. Every choice is kept in
// the output manager. Before a job starts, the page sees that there is room for it.
class VRZOutputSettingPageWidget final : public QWidget {
  Q_OBJECT

 public:
  explicit VRZOutputSettingPageWidget(QWidget* parent = nullptr);
  ~VRZOutputSettingPageWidget();

  // Once, before it is shown. Nothing is owned.
  void SetBurnerMgr(AVBased::IBurnnerMgr* manager) { m_burners->SetBurnerMgr(manager); }
  void SetOutputMgr(CRZOutputMgr* output);
  void SetProfile(IProfile* profile) { m_profile = profile; }  // passed on with the job

  void refreshBurner() { m_burners->refreshBurner(); }
  void updateEstimateSize();  // asks for the durations
  void Retranslate();

  // Whether the job can start; if not, the user knows why. The first runs the others, and hands the page's
  // choices to the output manager.
  bool UpdateOutputInfo();
  bool checkOutputFileSize();
  bool checkBurnDiscSize(AVBased::IDevice* device);

 signals:
  void signal_StartOutputProject(QString project, IProfile* profile, bool burn, bool makeISO, QString burner);
  void signal_QuerySourceDuration(CBaseTime& duration);  // answered at once, so connect directly
  void signal_QueryMenuDuration(CBaseTime& duration);

 public slots:
  void slot_BurnDeviceChanged(AVBased::IDevice* device, AVBased::DeviceChangeType change) {
    m_burners->slot_BurnDeviceChanged(device, change);
  }

 protected:
  bool event(QEvent* event) override;
  void showEvent(QShowEvent* event) override;

 private slots:
  void on_btnBrowse_clicked();
  void on_btnOpenPath_clicked();
  void on_btnRefresh_clicked() { refreshBurner(); }
  void on_btnEject_clicked() { m_burners->Eject(); }
  void on_cbxBurner_currentIndexChanged(int);
  void on_btnOutput_clicked();

 private:
  void enableOutput();

  const std::unique_ptr<Ui_VRZOutputSettingPageWidget> m_ui;
  CBurnerList* m_burners;
  CDiscEstimate* m_estimate;
  CRZOutputMgr* m_output = nullptr;
  IProfile* m_profile = nullptr;
};
