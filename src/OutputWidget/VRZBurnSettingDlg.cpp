/*
 * Lets the user choose a DVD folder or an ISO image and starts burning it. GetJob() reads the form
 * anew whenever it is called, so the checks and the size go by what is entered at that moment.
 * on_btnBurn_clicked() takes the source, its size, the disc and the burner in that order and stops
 * at the first that fails. Only then is the job kept in m_started, the dialog closed and the
 * burner sent out by signal.
 */
#include "OutputWidget/VRZBurnSettingDlg.h"

#include <QDir>
#include <QFileDialog>

#include "Components/DiscLabel.h"
#include "Components/FileChoice.h"
#include "Components/disc_burn_utility.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/DevUtils/Paths.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZBurnSettingDlg.h"

using AVBased::IBurnner;
using AVBased::IDevice;

VRZBurnSettingDlg::VRZBurnSettingDlg(QWidget* parent) : QDialog(parent), m_ui(new Ui_VRZBurnSettingDlg) {
  m_ui->setupUi(this);
  setContentsMargins(14, 13, 14, 12);  // with the form's own, as in every dialog
  setWindowFlags((windowFlags() & ~Qt::WindowMaximizeButtonHint) | Qt::CustomizeWindowHint);
  // After setupUi(), which creates the combo box that the list is given.
  m_burners = new CBurnerList(this, m_ui->cbxBurner);
  SetUpDiscLabel(m_ui->edtDiscLabel, m_ui->btnDVDLableTip);
  ReTranslate();
}

VRZBurnSettingDlg::~VRZBurnSettingDlg() = default;

void VRZBurnSettingDlg::showEvent(QShowEvent* event) {
  QDialog::showEvent(event);
  m_burners->Reappear();
}

// ---- The source

void VRZBurnSettingDlg::on_rbtnDVDFloder_clicked() {
  // Choosing a kind of source that has no path yet asks for one at once. If the user cancels that,
  // the button stays checked with an empty path, which WhatIsWrong() reports when burning.
  if (m_ui->edtDVDFloder->text().isEmpty()) on_btnBrowseFloder_clicked();
}

void VRZBurnSettingDlg::on_rbtnISO_clicked() {
  if (m_ui->edtISO->text().isEmpty()) on_btnBrowseISO_clicked();
}

namespace {

// A folder that is remembered from one time to the next.
QString LastFolder(const char* key) {
  return FolderOrHome(CAppVariableInfo::GetInstance()->GetInfoValue(key).toString());
}

void Remember(const char* key, const QString& chosen) {
  // This is the folder that holds the choice: both /films/disc1 and /films/a.iso leave /films, so
  // the next dialog can open where the choice lies.
  CAppVariableInfo::GetInstance()->SetInfoValue(key, QFileInfo(chosen).absolutePath());
}

}  // namespace

void VRZBurnSettingDlg::on_btnBrowseFloder_clicked() {
  const QString folder = QFileDialog::getExistingDirectory(this, tr("Select a DVD Floder", "选择 DVD 文件夹"),
                                                           LastFolder(STR_APPVARINFO_SELECT_DVD_FLODER));
  // Cancelled: the path, the chosen kind and the remembered folder stay as they are.
  if (folder.isEmpty()) return;
  m_ui->edtDVDFloder->setText(folder);
  // setChecked() doesn't emit clicked, so this doesn't ask for a folder a second time.
  m_ui->rbtnDVDFloder->setChecked(true);
  Remember(STR_APPVARINFO_SELECT_DVD_FLODER, folder);
}

void VRZBurnSettingDlg::on_btnBrowseISO_clicked() {
  const QString image = QFileDialog::getOpenFileName(this, tr("Select a ISO File", "选择 ISO 文件"),
                                                     LastFolder(STR_APPVARINFO_SELECT_DVD_ISO),
                                                     InBothCases(tr("ISO file(*.iso)", "ISO 文件(*.iso)")));
  if (image.isEmpty()) return;
  m_ui->edtISO->setText(image);
  m_ui->rbtnISO->setChecked(true);
  Remember(STR_APPVARINFO_SELECT_DVD_ISO, image);
}

// ---- Burning

CRZBurnDiscInfo VRZBurnSettingDlg::GetJob() const {
  // Only the fields of the chosen kind are filled in. A path left in the other field has no effect
  // on the checks or the size.
  CRZBurnDiscInfo job;
  if (m_ui->rbtnISO->isChecked()) {
    job.SetWorkType(CRZBurnDiscInfo::e_BurnISO);
    job.SetISOPath(m_ui->edtISO->text());
  } else {
    job.SetWorkType(CRZBurnDiscInfo::e_BurnDVDFloder);
    job.SetDVDFloderPath(m_ui->edtDVDFloder->text());
    job.SetDVDLabel(m_ui->edtDiscLabel->text());
  }
  return job;
}

QString VRZBurnSettingDlg::WhatIsWrong(const CRZBurnDiscInfo& job) const {
  // Returns the first thing that is wrong, as a text for the user, or an empty string when the
  // source can be used. An image needs no label, so that is asked for a folder only.
  if (job.GetWorkType() == CRZBurnDiscInfo::e_BurnISO) {
    if (!QFile::exists(job.GetISOPath()))
      return tr("Please select a valid ISO File", "请选择有效的 ISO 文件");
  } else {
    // The empty path is tested on its own because QDir takes it for the current directory, which
    // exists.
    if (job.GetDVDFloderPath().isEmpty() || !QDir(job.GetDVDFloderPath()).exists())
      return tr("Please select a valid DVD floder", "请选择有效的 DVD 文件夹");
    if (job.GetDVDLabel().isEmpty()) return tr("DVD label can not be empty", "DVD 卷标不能为空");
  }
  return {};
}

qint64 VRZBurnSettingDlg::calcBurnFileSize() const {
  const CRZBurnDiscInfo job = GetJob();
  return job.GetISOPath().isEmpty() && job.GetDVDFloderPath().isEmpty() ? -1 : job.calcBurnFileSize();
}

bool VRZBurnSettingDlg::checkBurnFileSize() {
  const qint64 size = calcBurnFileSize();
  // With no source named the size is -1, and the answer is false without a message. A size equal
  // to the limit still passes.
  if (size <= CRZBurnDiscInfo::largestDisc) return size >= 0;
  ExecWarningMessageBox(this, tr("Invalid %1\n%1 size:%2,larger than DVD 9 standard.",
                                 "无效的%1\n%1大小：%2，超出 DVD 9 标准。")
                                  .arg(GetJob().KindText(), FormatBytesToStr2(size)));
  return false;
}

QString VRZBurnSettingDlg::getcurrentBurnerPath() const { return m_ui->cbxBurner->currentData().toString(); }

void VRZBurnSettingDlg::on_btnBurn_clicked() {
  // The returns below leave only the lambda, not the method.
  Guard([&] {
    CRZBurnDiscInfo job = GetJob();
    if (const QString wrong = WhatIsWrong(job); !wrong.isEmpty()) {
      ExecWarningMessageBox(this, wrong);
      return;
    }
    if (!checkBurnFileSize()) return;
    // checkDiscAvailable() gets the size check as a callback. Without a drive the attempt ends
    // here and the dialog stays open.
    const Owned<IDevice> drive =
        m_burners->checkDiscAvailable([this](IDevice* disc) { return checkBurnDiscSize(disc); });
    if (!drive) return;
    job.SetBurnerPath(QString::fromUtf8(drive->GetPath()));
    // The form has no choice of erase mode, record mode or speed, so the drive's defaults are
    // taken.
    job.SetEraseMode(AVBased::device_defalut_earse_mode(drive.get()));
    job.SetRecordMode(AVBased::device_defalut_record_mode(drive.get()));
    job.SetBurnSpeed(AVBased::device_default_speed(drive.get()));

    Owned<IBurnner> burner = job.CreateBurnner(m_burners->GetBurnerMgr());
    // The source passed the checks above but yields no burner, so the message names the source by
    // its kind.
    if (!burner) {
      ExecWarningMessageBox(this, job.GetWorkType() == CRZBurnDiscInfo::e_BurnISO
                                      ? tr("Invalid ISO file.", "无效的 ISO 文件。")
                                      : tr("Invalid DVD folder.", "无效的 DVD 文件夹。"));
      return;
    }
    // GetBurnDiskInfo() hands out a pointer to this member, so the job has to be in it before a
    // receiver of the signal looks. An attempt that fails earlier leaves the previous job there.
    m_started = job;
    accept();
    // Emitted after accept(), so the dialog is already closed when the receiver runs. The receiver
    // takes over the burner.
    emit signal_StartBurnDisc(burner.release());
  });
}

// ---- Texts

bool VRZBurnSettingDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return QDialog::event(event);
}

void VRZBurnSettingDlg::ReTranslate() {
  m_ui->retranslateUi(this);
  setWindowTitle(tr("Quick Burn", "快速刻录"));
}
