/*
 * Runs one job at a time, either a disc project in the converter or a burner handed over, and
 * shows its progress until it ends. The start slots set the job going and call exec(); from then
 * on a timer polls its state through GetProgress(), which ShowProgress() puts on the screen. A
 * final state leads to OutputFinished(), which tells the user, clears the job and closes the
 * dialog, or leaves it open after a failure. done() then resets everything for the next job and
 * emits the signals.
 */
#include "OutputWidget/VRZOutputProgressDlg.h"

#include <QFile>
#include <QUrl>

#include "Components/CRZBurnDiscInfo.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/windows/Skin.h"
#include "QtBased/windows/VRichMessageBox.h"
#include "platform/IDVDCreator.h"
#include "ui_VRZOutputProgressDlg.h"

using namespace std::chrono_literals;

VRZOutputProgressDlg::VRZOutputProgressDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VRZOutputProgressDlg) {
  m_ui->setupUi(getContentWidget());
  // In the order of the converter's stages, for ShowStage() and ActionText() use stage - 1 as the
  // index. The last two rows share the stage dsImage.
  m_stages = {{{m_ui->frameCreateTitle, m_ui->lblStateTitle, m_ui->lblCreateTitle},
               {m_ui->frameCreateMenu, m_ui->lblStateMenu, m_ui->lblCreateMenu},
               {m_ui->frameCreateDVD, m_ui->lblStateDVD, m_ui->lblCreateDVD},
               {m_ui->frameISO, m_ui->lblStateISO, m_ui->label_8},
               {m_ui->frameBurn, m_ui->lblStateBurn, m_ui->lbl_2}}};
  setModal(true);
  setFixedSizeWidget(true);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &VRZOutputProgressDlg::reject);
  connect(&m_poll, &QTimer::timeout, this, &VRZOutputProgressDlg::slot_update_progress_info);
  Retranslate();
}

VRZOutputProgressDlg::~VRZOutputProgressDlg() = default;

// ---- Starting

void VRZOutputProgressDlg::slot_StartOutputProject(QString project, IProfile* profile, bool burn,
                                                   bool makeISO, QString burner) {
  Guard([&] {
    m_isBurnJob = false;
    if (!QFile::exists(project)) Throw(e_FileOperation, "There is no disc project");
    if (m_converter->AddTask(project.toUtf8(), "", NotNull(profile), 0, 0) < 0 || !m_converter->Start()) {
      // A task that was added but didn't start would otherwise stay, and the next job is expected
      // to be task 0.
      m_converter->RemoveAllTasks();
      ThrowPending("The converter refuses the disc project");
    }
    m_ui->frameBurn->setVisible(burn);
    // An image made on the way to a disc gets no row of its own; the burn row stands for that
    // stage.
    m_ui->frameISO->setVisible(makeISO && !burn);
    if (burn) m_driveToEject = burner;
    exec();
  });
}

void VRZOutputProgressDlg::slot_StartBurnDisc(AVBased::IBurnner* burner) {
  Guard([&] {
    m_isBurnJob = true;
    // From here on the dialog owns the burner. While it is set, GetProgress() asks it instead of
    // the converter, so it is dropped again if it doesn't start.
    m_burner.reset(NotNull(burner));
    if (!m_burner->Start()) {
      m_burner.reset();
      Throw(e_FileOperation, "fail to start burner");
    }
    // Hides the converter's stages, which a mere burn doesn't have. closeData() shows them again.
    for (const Stage& stage : m_stages) stage.row->setVisible(stage.row == m_ui->frameBurn);
    m_driveToEject = m_burnDiscInfo->GetBurnerPath();
    exec();
  });
}

int VRZOutputProgressDlg::exec() {
  StartWatching();
  return VBaseDialog::exec();
}

void VRZOutputProgressDlg::show() {
  StartWatching();
  VBaseDialog::show();
}

void VRZOutputProgressDlg::StartWatching() {
  ensurePolished();  // which brings the animation
  m_running.start();
  m_clock.start();
  m_poll.start(1s);
  // Shows the state at once rather than after the first second. A job that has ended already is
  // only handled by the first tick, when the dialog is running.
  ShowProgress(GetProgress());
  FitContent();  // the last job had other stages
  getContentWidget()->setFocus();
}

// ---- Running

VRZOutputProgressDlg::Progress VRZOutputProgressDlg::GetProgress() const {
  if (m_burner) {
    const AVBased::BurnState* burner = m_burner->GetState();
    // A burner knows no converter stages, so it is reported as being at dsImage throughout.
    return {burner->state, AVBased::dsImage, burner->subStage, burner->error, burner->percent};
  }
  const AVBased::ConvertTaskInfo* task = m_converter->GetTaskInfo(0);
  // A missing task counts as failed, so that the polling comes to an end.
  if (!task) return {AVBased::tsFailed, AVBased::dsStart, 0, 0, 0};
  return {task->state, task->stage, task->subStage, task->error, task->percent};
}

void VRZOutputProgressDlg::slot_update_progress_info() {
  // A copy of the values, which stays valid when OutputFinished() removes the task or the burner
  // they came from.
  const Progress progress = GetProgress();
  ShowProgress(progress);
  if (progress.state == AVBased::tsCancelled) OutputFinished(e_Cancelled, 0);
  if (progress.state == AVBased::tsFailed) OutputFinished(e_Failed, progress.error);
  if (progress.state == AVBased::tsFinished) OutputFinished(e_Finished, 0);
}

void VRZOutputProgressDlg::ShowProgress(const Progress& progress) {
  const bool runs = progress.state < AVBased::tsCancelled;
  // Locked when the job is over, until OutputFinished() has dealt with it, while a cancellation is
  // under way, and while the image or disc is written.
  lockWhenBurning(!runs || m_cancelled || progress.stage == AVBased::dsImage);
  ShowStage(progress);
  m_ui->lblTitle->setText(Heading(progress.state));
  m_ui->lblProcessInfo->setText(ActionText(progress));
  m_ui->pbProgress->setValue(static_cast<int>(progress.percent));
  m_ui->lblElapsedTime->setText(
      QString::fromStdString(CBaseTimeFormat::BaseTimeToStrHH_MM_SS(m_clock.elapsed() / 1000.0)));
}

// What comes before the current stage is done. The last one is whichever of the last two rows there is.
void VRZOutputProgressDlg::ShowStage(const Progress& progress) {
  const bool isDone = progress.state == AVBased::tsFinished;
  const int stages = static_cast<int>(m_stages.size()), iso = AVBased::dsImage - 1;
  int current = progress.stage - 1;
  // isHidden() and not !isVisible(): the first call comes before the dialog is shown, when no row
  // is visible yet.
  if (current == iso && m_ui->frameISO->isHidden()) ++current;
  // Behind the last row, so all of them get the finished sign.
  if (isDone) current = stages;
  for (int i = 0; i < stages; ++i) {
    const auto& [row, sign, caption] = m_stages[static_cast<size_t>(i)];
    // Setting a pixmap also takes the animation off a row that was running. The current row gets
    // the shared animation only once, not at every poll.
    if (i != current)
      sign->setPixmap(i < current ? m_pixmapFinish : QPixmap());
    else if (progress.state == AVBased::tsFailed)
      sign->setPixmap(m_pixmapError);
    else if (!sign->movie())
      sign->setMovie(&m_running);
    caption->setProperty("stage", i < current ? "" : i == current ? "running" : "coming");
    // A style sheet doesn't follow a changed property by itself.
    Repolish(caption);
  }
}

QString VRZOutputProgressDlg::Heading(int state) const {
  switch (state) {
    case AVBased::tsCancelled:
      return m_isBurnJob ? tr("Disc burning aborted!", "光盘刻录已中止！")
                         : tr("DVD creating aborted!", "DVD 创建已中止！");
    case AVBased::tsFailed:
      return m_isBurnJob ? tr("Disc burning failed!", "光盘刻录失败！")
                         : tr("DVD creating failed!", "DVD 创建失败！");
    case AVBased::tsFinished:
      return m_isBurnJob ? tr("Disc burning success.", "光盘刻录成功。")
                         : tr("DVD created successfully.", "DVD 创建成功。");
    default:
      return m_isBurnJob ? tr("Burning disc...", "正在刻录光盘...")
                         : tr("Creating DVD...", "正在创建 DVD...");
  }
}

QString VRZOutputProgressDlg::ActionText(const Progress& progress) const {
  // Before the first stage and beyond the last there is nothing to name. Earlier stages use the
  // caption of their row; dsImage is told apart by its substage.
  if (progress.stage == AVBased::dsStart || progress.stage > AVBased::dsImage) return {};
  if (progress.stage < AVBased::dsImage)
    return m_stages[static_cast<size_t>(progress.stage) - 1].caption->text();
  switch (progress.subStage) {
    case AVBased::dssIso:
      return tr("Creating ISO", "正在创建 ISO");
    case AVBased::dssAllocating:
      return tr("Allocating resources", "正在分配资源");
    case AVBased::dssErasing:
      return tr("Erasing disc", "正在擦除光盘");
    case AVBased::dssBurning:
      return tr("Burning disc", "正在刻录光盘");
    default:
      return {};
  }
}

// A disc that is being written would be lost. A question that can't be answered any more goes.
void VRZOutputProgressDlg::lockWhenBurning(bool lock) {
  // The focus would go to what switches the computer off.
  if (lock && m_ui->btnBox->isEnabled()) getContentWidget()->setFocus();
  // The state of the button box is also the lock itself: reject() tests it.
  m_ui->btnBox->setDisabled(lock);
  setEnableCloseButton(!lock);
  // Rejecting the question makes its exec() return as if the answer were No, so reject() doesn't
  // abort.
  if (lock && m_question) m_question->reject();
}

// ---- Ending

void VRZOutputProgressDlg::reject() {
  // Escape ends up here too, hence the test. A running burn job is at dsImage and so locked, which
  // is why only the converter has to be aborted below.
  if (!m_ui->btnBox->isEnabled()) return;
  // Without polling no job is running, as after a failure, and the dialog closes without a
  // question.
  if (!m_poll.isActive()) return VBaseDialog::reject();

  VRichMessageBox question(this, QDialogButtonBox::Yes | QDialogButtonBox::No, QMessageBox::Warning);
  question.SetDefaultButton(QDialogButtonBox::No);
  question.SetCaption(tr("Do you want to cancel output?", "您要取消输出吗？"));
  // The timer goes on while the question is open, and lockWhenBurning() may have to dismiss it.
  // The pointer is cleared at once, since the question lives only in this call.
  m_question = &question;
  const bool yes = question.exec();
  m_question = nullptr;
  // Too late: then the job goes on, or has just ended, and the next look at it tells.
  if (!yes || !m_converter->Abort(0)) return;
  // Keeps ShowProgress() from unlocking the buttons until the job reports its end, and lets
  // OutputFinished() close the dialog afterwards.
  m_cancelled = true;
  lockWhenBurning(true);
  // Faster than the usual second, so the end of the job is noticed soon.
  m_poll.start(100ms);
}

void VRZOutputProgressDlg::OutputFinished(RZOutputFinishReason reason, int error) {
  // Has to come first: the message box below runs an event loop, in which another tick would
  // finish the same job again.
  m_poll.stop();
  m_running.stop();
  // Read before accept(), because closeData() unticks the box. This way out shows no message and
  // ejects no disc.
  m_shutsDown = reason == e_Finished && m_ui->cbxShutDown->isChecked();
  if (m_shutsDown) {
    ClearTasks();
    accept();
    // Tested again because accept() runs done() and the receivers of its signals; if the flag is
    // cleared meanwhile, the signal is not sent.
    if (m_shutsDown) emit signal_shutdownAfterComplete();
    return;
  }

  VRichMessageBox box(this);
  if (reason == e_Failed) {
    auto* settings = CAppVariableInfo::GetInstance();
    const QString path = settings->GetAppLogPath();
    const QString log =
        QString("<a href=\"%1\" style=\"color:#%2\">%3</a>")
            .arg(QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded),
                 settings->GetInfoValue(VARIABLE_INFO_URL_COLOR).toString(), path.toHtmlEscaped());
    box.setIcon(QMessageBox::Critical);
    box.setControlElements(VRichMessageBox::e_RichText);
    QString what = formatOuputErrorMsg(error);
    // The user can help that: with another place, or with the folder alone.
    const QString why = error == AVBased::deIso ? QString::fromUtf8(m_converter->GetReason(0)) : "";
    // The reason is plain text and goes into rich text, so it has to be escaped. It was fetched
    // before ClearTasks() removes the task.
    if (!why.isEmpty()) what += ": " + why.toHtmlEscaped();
    box.SetRichText(what + "<br>" +
                    tr("Output task failed,please send the following log file to us<br><br> %1",
                       "输出任务失败，请将以下日志文件发送给我们<br><br> %1")
                        .arg(log));
  } else if (reason == e_Cancelled) {
    box.setIcon(QMessageBox::Warning);
    box.SetCaption(tr("Output task canceled", "输出任务已取消"));
  } else {
    box.SetCaption(tr("Output task complete", "输出任务完成"));
  }
  // The stages stay in sight: they say how far the job came.
  box.SetTopCentre({geometry().center().x(), m_ui->lblProcessInfo->mapToGlobal(QPoint()).y() - 4});
  box.exec();

  // Set only for jobs that burn. The disc comes out after a failure or a cancellation as well,
  // once the message is closed.
  if (!m_driveToEject.isEmpty())
    if (AVBased::IDevice* drive = m_burners->GetDeviceByPath(m_driveToEject.toUtf8())) drive->Eject();
  ClearTasks();
  // The last ShowProgress() locked the buttons because the job was over. After a failure that
  // wasn't preceded by a cancellation the dialog stays open, and the user closes it.
  lockWhenBurning(false);
  if (reason == e_Finished) return accept();
  if (m_cancelled) VBaseDialog::reject();
}

QString VRZOutputProgressDlg::formatOuputErrorMsg(int error) {
  switch (error) {
    case AVBased::deFilesMissing:
      return tr("Some files are missing, please reinstall the program", "某些文件丢失，请重新安装程序");
    case AVBased::deVideo:
      return tr("Video Convertion error", "视频转换错误");
    case AVBased::deMenu:
      return tr("Create Menu error", "创建菜单错误");
    case AVBased::deStructure:
      return tr("Create DVD structure error", "创建 DVD 结构错误");
    case AVBased::deIso:
      return tr("Create ISO error", "创建 ISO 错误");
    case AVBased::deErase:
      return tr("Erase disc error", "擦除光盘错误");
    case AVBased::deBurn:
      return tr("Burn disc error", "刻录光盘错误");
    default:
      return tr("err no%1", "错误号%1").arg(error);
  }
}

void VRZOutputProgressDlg::ClearTasks() {
  // The burner is stopped before it is destroyed. A burn job put no task into the converter, so
  // nothing is removed there.
  if (m_burner) m_burner->Stop();
  m_burner.reset();
  if (!m_isBurnJob) m_converter->RemoveAllTasks();
}

void VRZOutputProgressDlg::done(int result) {
  VBaseDialog::done(result);
  // Reset before the signals go out, so their receivers find the dialog ready. It leaves
  // m_isBurnJob alone, which is still needed below.
  closeData();
  // The end of a burn is reported whatever its result, that of an output only on success. The
  // manager is told in both cases, last of all.
  if (m_isBurnJob)
    emit signal_burnDiscTaskFinished();
  else if (result == Accepted)
    emit signal_outputProjectFinished();
  m_manager->NotifyJobEnded();
}

// Ready for the next job.
void VRZOutputProgressDlg::closeData() {
  m_driveToEject.clear();
  m_cancelled = false;
  for (const Stage& stage : m_stages) {
    stage.row->show();
    // Also removes the animation, so that ShowStage() sets it anew for the next job.
    stage.sign->clear();
  }
  m_ui->pbProgress->setValue(0);
  m_ui->cbxShutDown->setChecked(false);
  lockWhenBurning(false);
}

// ---- Texts

bool VRZOutputProgressDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return VBaseDialog::event(event);
}

void VRZOutputProgressDlg::Retranslate() {
  m_ui->retranslateUi(getContentWidget());
  setWindowTitle(tr("Output/Burn", "输出/刻录"));
}
