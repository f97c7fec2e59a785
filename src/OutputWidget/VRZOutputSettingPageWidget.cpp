/*
 * Ties the page's controls to the output manager and decides whether a job may start. Ticks and
 * radio choices reach the manager as soon as they change; the disc label is stored only when the
 * output button is pressed. That press runs the checks in order: folder, file size limit, free
 * space, then drive and disc. Only when they pass does a signal carry the job out. The size checks
 * use an estimate based on durations, which are asked for by signal just before. SetOutputMgr()
 * has to come before any of this, as the checks use the manager without testing it.
 */
#include "OutputWidget/VRZOutputSettingPageWidget.h"

#include <QDir>
#include <QFileDialog>
#include <QScrollBar>

#include "Components/CRZBurnDiscInfo.h"
#include "Components/DiscLabel.h"
#include "Components/disc_burn_utility.h"
#include "KavroBased/service/Guard.h"
#include "OutputWidget/CDiscEstimate.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/DevUtils/Paths.h"
#include "QtBased/widgets/CWheelFilter.h"
#include "QtBased/windows/MessageBoxes.h"
#include "ui_VRZOutputSettingPageWidget.h"

using Buttons = QDialogButtonBox;

VRZOutputSettingPageWidget::VRZOutputSettingPageWidget(QWidget* parent)
    : QWidget(parent), m_ui(new Ui_VRZOutputSettingPageWidget) {
  // A subclass of QWidget doesn't paint a style sheet's background unless this is set.
  setAttribute(Qt::WA_StyledBackground);
  // Also connects the on_..._ slots by object name, so renaming a widget in the form or a slot
  // here cuts the link without a compile error.
  m_ui->setupUi(this);
  m_ui->frameEstimate->setFixedWidth(721);
  m_burners = new CBurnerList(this, m_ui->cbxBurner);
  // This only greys the box and leaves its tick alone, which is why UpdateOutputInfo() looks at
  // both.
  connect(m_burners, &CBurnerList::signal_Changed, this,
          [this] { m_ui->cbxDisc->setEnabled(!m_burners->IsEmpty()); });
  m_estimate = new CDiscEstimate(
      {m_ui->cbxOutputQuality, m_ui->lblOutputSize, m_ui->frameEstimate, m_ui->btnD5, m_ui->btnD9}, 14, this);
  SetUpDiscLabel(m_ui->edtDiscLabel, m_ui->btnDVDLableTip);
  new CWheelFilter(m_ui->scrSettings, {m_ui->cbxBurner, m_ui->cbxOutputQuality});
}

VRZOutputSettingPageWidget::~VRZOutputSettingPageWidget() = default;

void VRZOutputSettingPageWidget::SetOutputMgr(CRZOutputMgr* output) {
  m_output = output;
  m_estimate->SetOutputMgr(output);
  m_ui->edtOutputPath->setText(output->GetOutputPath());

  // The state is set before the connection is made, so showing the manager's present value doesn't
  // write it back. A second call would connect every button twice.
  const auto offer = [this](QAbstractButton* button, bool chosen, auto set) {
    button->setChecked(chosen);
    connect(button, &QAbstractButton::toggled, this, set);
  };
  // Changing a radio choice toggles two buttons, and only the one switched on may write. From
  // stereo to six channels, rbtnStereo reports false and is ignored, then rbtnFive reports true
  // and stores 6. The lambda copies what it needs because it outlives this call.
  const auto offerOne = [&](QAbstractButton* button, auto value, auto current, auto set) {
    offer(button, value == current, [=](bool chosen) {
      if (chosen) (output->*set)(value);
    });
  };
  const RZDVDOutputStandard standard = output->GetDVDOutputStandard();
  offerOne(m_ui->rbtnPAL, e_PAL, standard, &CRZOutputMgr::SetDVDOutputStandard);
  offerOne(m_ui->rbtnNTSC, e_NTSC, standard, &CRZOutputMgr::SetDVDOutputStandard);
  const int channels = output->GetAudioChannels();
  offerOne(m_ui->rbtnMono, 1, channels, &CRZOutputMgr::SetAudioChannel);
  offerOne(m_ui->rbtnStereo, 2, channels, &CRZOutputMgr::SetAudioChannel);
  offerOne(m_ui->rbtnFive, 6, channels, &CRZOutputMgr::SetAudioChannel);

  // Unlike a radio button, a check box has to store being switched off as well.
  const auto offerTarget = [&](QCheckBox* target, bool chosen, auto set) {
    offer(target, chosen, [=, this](bool on) {
      (output->*set)(on);
      enableOutput();
    });
  };
  offerTarget(m_ui->cbxDisc, output->GetEnableDisc(), &CRZOutputMgr::SetEnableDisc);
  offerTarget(m_ui->cbxISO, output->GetEnableISO(), &CRZOutputMgr::SetEnableISO);
  offerTarget(m_ui->cbxFloder, output->GetEnableDVDFloder(), &CRZOutputMgr::SetEnableDVDFloder);
  // The ticks set above came before their connections, so the button's state has to be worked out
  // once by hand.
  enableOutput();
}

void VRZOutputSettingPageWidget::enableOutput() {
  m_ui->btnOutput->setEnabled(m_ui->cbxDisc->isChecked() || m_ui->cbxISO->isChecked() ||
                              m_ui->cbxFloder->isChecked());
}

void VRZOutputSettingPageWidget::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  // The drives, the project and its durations may have changed while the page was hidden, so
  // everything shown is renewed, the estimate by way of Retranslate().
  m_burners->Reappear();
  m_estimate->ShowQuality();
  Retranslate();
  // In a low window the settings scroll, but never sideways.
  m_ui->scrSettings->setMinimumWidth(m_ui->frmSettingBG->minimumSizeHint().width() +
                                     m_ui->scrSettings->verticalScrollBar()->sizeHint().width());
}

// ---- Where to

void VRZOutputSettingPageWidget::on_btnBrowse_clicked() {
  const QString folder = QFileDialog::getExistingDirectory(this, tr("Select a DVD Floder", "选择 DVD 文件夹"),
                                                           FolderOrHome(m_output->GetOutputPath()));
  // Empty means that the user cancelled; the old folder stays.
  if (folder.isEmpty()) return;
  m_output->SetOutputPath(folder);
  m_ui->edtOutputPath->setText(folder);
}

void VRZOutputSettingPageWidget::on_btnOpenPath_clicked() {
  OpenFloderWithShell(m_output->GetOutputPath(), "");
}

void VRZOutputSettingPageWidget::on_cbxBurner_currentIndexChanged(int index) {
  // The index is -1 when nothing is selected, as in an emptied list; the last drive's path is then
  // kept.
  if (index >= 0) m_output->SetCDRomPath(m_ui->cbxBurner->itemData(index).toString());
}

// ---- Making it

void VRZOutputSettingPageWidget::on_btnOutput_clicked() {
  if (!UpdateOutputInfo()) return;
  // The lambda gives true only if the manager's update ran to its end. The false passed to Guard
  // marks a failure, whose text is then fetched from GetKavroException().
  const bool handedOver = Guard(false, [this] {
    m_output->UpdateOutputInfo();
    return true;
  });
  if (!handedOver) {
    ExecWarningMessageBox(this, QString::fromUtf8(GetKavroException()->GetExceptionMsg()));
    return;
  }
  // Read back from the manager rather than from the controls, because the checks may have turned
  // the disc off or put another drive's path there.
  emit signal_StartOutputProject(m_output->GetOutputConfigFilePath(), m_profile, m_output->GetEnableDisc(),
                                 m_output->GetEnableISO(), m_output->GetCDRomPath());
}

// Choices stored on the way stay stored even if a later check refuses the job.
bool VRZOutputSettingPageWidget::UpdateOutputInfo() {
  const QString folder = m_output->GetOutputPath();
  const auto refuse = [this](const QString& reason) {
    ExecWarningMessageBox(this, reason);
    return false;
  };
  // The test for empty is needed: QDir takes an empty path as the working directory, which exists.
  if (folder.isEmpty() || !QDir(folder).exists())
    return refuse(tr("Output Path provided does not exist.", "提供的输出路径不存在。"));
  if (!is_dir_can_write(folder.toUtf8()))
    return refuse(tr("Output Path provided is not writable.", "提供的输出路径不可写。"));

  // A box that is ticked but greyed for want of a burner counts as no disc, so the job can still
  // make the other targets.
  m_output->SetEnableDisc(m_ui->cbxDisc->isEnabled() && m_ui->cbxDisc->isChecked());
  m_output->SetDVDLable(m_ui->edtDiscLabel->text());
  if (!checkOutputFileSize()) return false;
  if (!m_output->GetEnableDisc()) return true;

  // The list calls back with a disc for its size to be judged. Null means that no drive was
  // accepted. The drive is held only until this function returns.
  const Owned<AVBased::IDevice> drive =
      m_burners->checkDiscAvailable([this](AVBased::IDevice* disc) { return checkBurnDiscSize(disc); });
  if (!drive) return false;
  m_output->SetBurnSpeed(AVBased::device_default_speed(drive.get()));
  // Replaces the path chosen in the list with that of the drive that passed the check.
  m_output->SetCDRomPath(QString::fromUtf8(drive->GetPath()));
  return true;
}

bool VRZOutputSettingPageWidget::checkOutputFileSize() {
  // The most bytes one file may have in this folder; 0 marks a folder in which no disc can be
  // made.
  const quint64 largest = getLargestFileSize(m_output->GetOutputPath().toUtf8());
  if (largest == 0) {
    ExecWarningMessageBox(
        this, tr("A disc can't be made in this folder. Like some network shares, it lets no file be changed "
                 "once it is written.\n"
                 "Please choose a folder on this computer, and copy the disc from there.",
                 "无法在此文件夹中制作光盘。与某些网络共享一样，其中的文件写入后无法再修改。\n"
                 "请选择本机上的文件夹，完成后再把光盘文件复制过去。"));
    return false;
  }

  // Has to come before the size is read, or the estimate would rest on older durations.
  updateEstimateSize();
  const qint64 size = m_estimate->GetEstimateSize();
  // Only a question, with No as the default: the user may go on with an estimate that is too
  // large.
  if (size > CRZBurnDiscInfo::largestDisc &&
      !ExecWarningMessageBox(
          this,
          tr("Estimate output size larger than the DVD9 standard ,may result in output "
             "invalid DVD structure or burn disc failure.\nAre you sure to continue?",
             "预计输出大小超出 DVD9 标准，可能导致 DVD 结构无效或刻录失败。\n确定要继续吗？"),
          Buttons::Yes | Buttons::No, Buttons::No))
    return false;

  // The create type can call for an image even when the ISO choice is off.
  const bool makesImage = m_output->GetEnableISO() || m_output->GetDVDCreateType() == e_CreateISOAndFolder;
  // The limit matters to an image because it is a single file. With a limit of 4 GB, an estimate
  // of 6 GB brings up the question if an image is made, and none if not.
  if (makesImage && static_cast<quint64>(size) > largest &&
      !ExecWarningMessageBox(
          this,
          tr("The ISO image will be about %1, but a file in this folder can't be larger than %2.\n"
             "Please make the DVD folder alone, or change output path.\nAre you sure to continue?",
             "ISO 镜像大约为 %1，但此文件夹中的单个文件不能超过 %2。\n"
             "请只生成 DVD 文件夹，或更改输出路径。\n确定要继续吗？")
              .arg(FormatBytesToStr2(static_cast<quint64>(size)), FormatBytesToStr2(largest)),
          Buttons::Yes | Buttons::No, Buttons::No))
    return false;

  // An image counts the size a second time. An estimate of 4 GB then needs 8 GB; with 7 GB free
  // the job is refused and the message asks for 1 GB more, while without an image it would pass.
  const qint64 need = makesImage ? 2 * size : size;
  const auto room = static_cast<qint64>(getPathDiskFreeSpace(m_output->GetOutputPath().toUtf8()));
  // The room must be greater than the need, not equal to it. Unlike the questions above, this one
  // can't be overridden.
  if (room > need) return true;
  ExecWarningMessageBox(this,
                        tr("The remaining space of the disk is not enough, you need %1 more freespace to "
                           "complete the output.\nPlease clean the disk or change output path.",
                           "磁盘剩余空间不足，还需要 %1 可用空间才能完成输出。\n请清理磁盘或更改输出路径。")
                            .arg(FormatBytesToStr2(static_cast<quint64>(need - room))));
  return false;
}

bool VRZOutputSettingPageWidget::checkBurnDiscSize(AVBased::IDevice* device) {
  if (!device) return false;
  updateEstimateSize();
  const qint64 size = m_estimate->GetEstimateSize(), room = static_cast<qint64>(device->GetCapacity());
  // The user is asked only if the estimate reaches or exceeds the disc's capacity, and the answer
  // becomes the result. Here Yes is the default.
  return size < room ||
         ExecWarningMessageBox(
             this,
             tr("Insufficient disc space.\nEstimated output size:%1,disc size:%2\nAre you sure to continue?",
                "光盘空间不足。\n预计输出大小：%1，光盘大小：%2\n确定要继续吗？")
                 .arg(FormatBytesToStr2(static_cast<quint64>(size)),
                      FormatBytesToStr2(static_cast<quint64>(room))),
             Buttons::Yes | Buttons::No, Buttons::Yes);
}

void VRZOutputSettingPageWidget::updateEstimateSize() {
  CBaseTime titles, menus;
  // The receivers fill these variables through the reference while emit runs, so the sum below is
  // right only if they answer before it returns.
  emit signal_QuerySourceDuration(titles);
  emit signal_QueryMenuDuration(menus);
  m_estimate->SetDuration(titles + menus);
}

// ---- Texts

bool VRZOutputSettingPageWidget::event(QEvent* event) {
  // Texts set from code aren't renewed by Qt, so they are set again here.
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return QWidget::event(event);
}

void VRZOutputSettingPageWidget::Retranslate() {
  // Comes first, since it resets the form's own texts and would overwrite labels filled in below.
  m_ui->retranslateUi(this);
  m_estimate->Retranslate();
  m_estimate->SetSizePrefix(tr("Estimated size: ", "预计大小："));
  updateEstimateSize();
  // A language change can arrive before SetOutputMgr(); the texts above don't depend on the
  // manager.
  if (!m_output) return;

  m_ui->lblRatioInfo->setText(tr("DVD Screen Ratio", "DVD 画面比例") + ":  " +
                              (m_output->GetDVDOuputFrameRatio() == e_Ratio4x3 ? "4:3" : "16:9"));
  m_ui->lblPlayBackStart->setText(tr("Playback Start from: %1", "播放起始位置：%1")
                                      .arg(m_output->GetFirstNavMode() == e_StartWithMenu
                                               ? tr("Main Menu", "主菜单")
                                               : tr("First title", "第一个标题")));
  QString playback;
  // There is no default: for another mode the label would show its prefix alone.
  switch (m_output->GetPlayBackMode()) {
    case e_PlaySingleTitle:
      playback = tr("Play single title", "播放单个标题");
      break;
    case e_PlayAllTitles:
      playback = tr("Play all titles sequentially", "顺序播放所有标题");
      break;
    case e_LoopAllTitles:
      playback = tr("Play all titles in a continuous loop", "循环播放所有标题");
      break;
    case e_LoopSingleTitle:
      playback = tr("PlayBack and loop single title", "循环播放单个标题");
      break;
  }
  m_ui->lblPlayBackMode->setText(tr("Playback Mode: ", "播放模式：") + playback);
}
