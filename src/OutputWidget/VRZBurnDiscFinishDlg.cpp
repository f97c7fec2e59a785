/*
 * Offers the next step after a burn and reports the choice by signals. Burning again first looks
 * for a fitting disc in the last drive, then closes the dialog and prepares the burner from a copy
 * of the last job a moment later. The other choices close the dialog and, except for a plain
 * return, emit their signal after that. Frames and a label around the buttons pass their clicks on
 * through the event filter.
 */
#include "OutputWidget/VRZBurnDiscFinishDlg.h"

#include <QMouseEvent>
#include <QTimer>

#include "Components/disc_burn_utility.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZBurnDiscFinishDlg.h"

using namespace std::chrono_literals;
using AVBased::IDevice;

VRZBurnDiscFinishDlg::VRZBurnDiscFinishDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VRZBurnDiscFinishDlg), m_burners(new CBurnerList(this)) {
  m_ui->setupUi(getContentWidget());
  // The form is set up on the content widget, but the on_..._clicked slots belong to the dialog,
  // so they are connected from here.
  QMetaObject::connectSlotsByName(this);
  setOnlyCloseButton(true);
  m_wholes = {{m_ui->frm1, m_ui->btnBurnAgain},
              {m_ui->frm2, m_ui->btnBurnAnother},
              {m_ui->frm3, m_ui->btnReturn},
              {m_ui->lblExit, m_ui->btnExit}};
  for (QWidget* whole : m_wholes.keys()) whole->installEventFilter(this);
  Retranslate();
}

VRZBurnDiscFinishDlg::~VRZBurnDiscFinishDlg() = default;

void VRZBurnDiscFinishDlg::on_btnBurnAgain_clicked() {
  // The timer belongs to this dialog, which therefore has to outlive its closing by 100 ms, or the
  // burn doesn't begin.
  refreshBurner();
  const auto fits = [this](IDevice* disc) { return checkBurnDiscSize(disc); };
  if (!m_burners->checkDiscAvailable(fits, m_last->GetBurnerPath())) return;
  accept();
  // The window of the last burn has to close first.
  QTimer::singleShot(100ms, this, &VRZBurnDiscFinishDlg::slot_BurnAgain);
}

// As before, where the drive still offers that.
void VRZBurnDiscFinishDlg::slot_BurnAgain() {
  Guard([&] {
    AVBased::IBurnnerMgr* manager = m_burners->GetBurnerMgr();
    IDevice* drive = NotNull(manager->GetDeviceByPath(m_last->GetBurnerPath().toUtf8()));
    // A copy, since the last job is const and belongs to someone else. A setting the drive doesn't
    // support is replaced by the drive's default; the others stay as they were.
    CRZBurnDiscInfo job = *m_last;
    if (!AVBased::device_support_erasemode(drive, job.GetEraseMode()))
      job.SetEraseMode(AVBased::device_defalut_earse_mode(drive));
    if (!AVBased::device_support_recordmode(drive, job.GetRecordMode()))
      job.SetRecordMode(AVBased::device_defalut_record_mode(drive));
    if (!AVBased::device_support_speed(drive, job.GetBurnSpeed()))
      job.SetBurnSpeed(AVBased::device_default_speed(drive));
    // Without a burner nothing is emitted. Otherwise release() gives it to the receiver of the
    // signal.
    if (Owned<AVBased::IBurnner> burner = job.CreateBurnner(manager))
      emit signal_StartBurnDisc(burner.release());
  });
}

void VRZBurnDiscFinishDlg::on_btnBurnAnother_clicked() {
  accept();
  emit signal_BurnAnotherProject();
}

void VRZBurnDiscFinishDlg::on_btnExit_clicked() {
  if (!ExecWarningMessageBox(this, tr("Are you sure you want to exit?", "确定要退出吗？"),
                             QDialogButtonBox::Yes | QDialogButtonBox::No, QDialogButtonBox::No))
    return;
  reject();
  emit signal_Exit();
}

bool VRZBurnDiscFinishDlg::eventFilter(QObject* watched, QEvent* event) {
  auto* whole = static_cast<QWidget*>(watched);
  // Null for a widget that is not in the table; its events go to the base class.
  QToolButton* button = m_wholes.value(whole);
  if (button && event->type() == QEvent::MouseButtonRelease) {
    const auto* mouse = static_cast<QMouseEvent*>(event);
    // As with a real button, a press that is dragged outside before the release does nothing. The
    // release is swallowed in either case.
    if (mouse->button() == Qt::LeftButton && whole->rect().contains(mouse->pos())) button->click();
    return true;
  }
  return VBaseDialog::eventFilter(watched, event);
}

bool VRZBurnDiscFinishDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return VBaseDialog::event(event);
}

void VRZBurnDiscFinishDlg::Retranslate() {
  m_ui->retranslateUi(getContentWidget());
  setWindowTitle(tr("Disc burning finished", "光盘刻录完成"));
}
