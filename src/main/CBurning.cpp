/*
 * Leads from the output page, the quick burn and the dialog after a burn to one progress dialog,
 * which gets the start signals of all three. When a project has been put out, its fingerprint
 * joins a list, and IsDiscUpToDate() looks there for the project's present one. The end of a burn
 * opens the follow-up dialog, which can lead back to the quick burn or close the window.
 */
#include "main/CBurning.h"

#include <QProcess>
#include <QTimer>

#include "KavroBased/service/Guard.h"

using namespace std::chrono_literals;

CBurning::CBurning(QWidget* window, const CServices& services, CProject& project)
    : m_output(project.output),
      m_burners(services.burners),
      m_page(window),
      m_quickBurn(window),
      m_afterBurn(window),
      m_complete(window),
      m_progress(window) {
  m_burners->SetDeviceMonitor(&m_monitor);
  // The slot is looked up in the class of the object handed in, which decltype yields.
  const auto offersDrives = [this](auto& offering) {
    offering.SetBurnerMgr(m_burners);
    connect(&m_monitor, &CBurnDeviceMonitor::signal_BurnDeviceChanged, &offering,
            &std::remove_reference_t<decltype(offering)>::slot_BurnDeviceChanged);
  };
  offersDrives(m_page);
  offersDrives(m_quickBurn);
  offersDrives(m_afterBurn);

  m_page.SetOutputMgr(&project.output);
  m_page.SetProfile(services.profile.get());
  connect(&m_page, &VRZOutputSettingPageWidget::signal_QuerySourceDuration, &project.sources,
          &CRZMediaSrcMgr::slot_QuerySourceDuration);
  connect(&m_page, &VRZOutputSettingPageWidget::signal_QueryMenuDuration, &project.menus,
          &CRZMenuMgr::slot_QueryMenuDuration);

  m_quickBurn.setWindowModality(Qt::WindowModal);
  m_afterBurn.SetBurnDiskInfo(m_quickBurn.GetBurnDiskInfo());

  m_progress.SetAVManager(services.media.get());
  m_progress.SetBurnerMgr(m_burners);
  m_progress.SetAVConverter(services.converter.get());
  m_progress.SetBurnDiscInfo(m_quickBurn.GetBurnDiskInfo());
  connect(&m_page, &VRZOutputSettingPageWidget::signal_StartOutputProject, &m_progress,
          &VRZOutputProgressDlg::slot_StartOutputProject);
  connect(&m_quickBurn, &VRZBurnSettingDlg::signal_StartBurnDisc, &m_progress,
          &VRZOutputProgressDlg::slot_StartBurnDisc);
  connect(&m_afterBurn, &VRZBurnDiscFinishDlg::signal_StartBurnDisc, &m_progress,
          &VRZOutputProgressDlg::slot_StartBurnDisc);
  connect(&m_afterBurn, &VRZBurnDiscFinishDlg::signal_BurnAnotherProject, this, &CBurning::slot_ActBurnDisc);
  connect(&m_afterBurn, &VRZBurnDiscFinishDlg::signal_Exit, window, &QWidget::close);
  connect(&m_progress, &VRZOutputProgressDlg::signal_burnDiscTaskFinished, this,
          &CBurning::slot_burnDiscTaskFinished);
  connect(&m_progress, &VRZOutputProgressDlg::signal_outputProjectFinished, this,
          [this] { Guard([this] { m_finished.append(m_output.GetDiscFingerprint()); }); });
  connect(&m_progress, &VRZOutputProgressDlg::signal_shutdownAfterComplete, this,
          &CBurning::slot_shutdownAfterComplete);
}

// The monitor goes only after this body, while the burner manager lives on, so the manager has to
// let go of it first.
CBurning::~CBurning() { m_burners->SetDeviceMonitor(nullptr); }

// Every finished output counts, not just the last: after outputs A and B, a project brought back
// to the state of A is up to date.
bool CBurning::IsDiscUpToDate() const {
  return Guard(false, [this] { return m_finished.contains(m_output.GetDiscFingerprint()); });
}

// Later, so that the window from which it is called has closed.
void CBurning::slot_ActBurnDisc() { QTimer::singleShot(100ms, &m_quickBurn, &QWidget::show); }

// exec() holds this slot until the dialog is closed.
void CBurning::slot_burnDiscTaskFinished() {
  if (m_afterBurn.exec() == QDialog::Accepted) m_progress.KeepComputerOn();
}

void CBurning::slot_shutdownAfterComplete() {
  QProcess command;
  command.start("systemctl", {"poweroff"});
  // Waits 5 seconds at most, as the end of the local QProcess would kill a command that still
  // runs. The signal follows whatever came of it.
  command.waitForFinished(5000);
  emit signal_Quit();
}
