#pragma once

#include <QElapsedTimer>
#include <QMovie>
#include <QPixmap>
#include <QTimer>
#include <array>
#include <memory>

#include "QtBased/windows/VBaseDialog.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IBurnnerMgr.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

class QLabel;
class Ui_VRZOutputProgressDlg;
class VRichMessageBox;
class CRZBurnDiscInfo;

// The window in which every job runs to its end: the converter's, which makes a disc from a project, or a
// burner's, which writes what there is already. The slots that start a job return when it has ended and the
// window is closed again. The user can cancel until the last stage.
class VRZOutputProgressDlg final : public VBaseDialog {
  Q_OBJECT
  Q_PROPERTY(QPixmap pixmapFinish READ getPixmapFinish WRITE setPixmapFinish)
  Q_PROPERTY(QPixmap pixmapError READ getPixmapError WRITE setPixmapError)
  Q_PROPERTY(QString runStateGIF READ getRunStateGIF WRITE setRunStateGIF)

 public:
  explicit VRZOutputProgressDlg(QWidget* parent = nullptr);
  ~VRZOutputProgressDlg();

  // Once, before the first job. Nothing is owned.
  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }
  void SetBurnerMgr(AVBased::IBurnnerMgr* burners) { m_burners = burners; }
  void SetAVConverter(AVBased::IAVConverter* converter) { m_converter = converter; }
  void SetBurnDiscInfo(const CRZBurnDiscInfo* info) { m_burnDiscInfo = info; }  // of the burner's job

  // For who is told that a burner's job has ended: there is more to burn.
  void KeepComputerOn() { m_shutsDown = false; }
  void lockWhenBurning(bool lock);  // the user can neither cancel nor close; until the next look at the job

  QPixmap getPixmapFinish() const { return m_pixmapFinish; }
  void setPixmapFinish(const QPixmap& sign) { m_pixmapFinish = sign; }
  QPixmap getPixmapError() const { return m_pixmapError; }
  void setPixmapError(const QPixmap& sign) { m_pixmapError = sign; }
  QString getRunStateGIF() const { return m_running.fileName(); }
  void setRunStateGIF(const QString& path) { m_running.setFileName(path); }

 public slots:
  // Both also start the clock, and the look at the job once a second.
  int exec() override;
  void show();
  void slot_StartOutputProject(QString project, IProfile* profile, bool burn, bool makeISO, QString burner);
  void slot_StartBurnDisc(AVBased::IBurnner* burner);  // set up; ours from here on
  void reject() override;                              // asks first
  void done(int result) override;

 signals:
  void signal_burnDiscTaskFinished();   // the window closed after a burner's job, however that ended
  void signal_outputProjectFinished();  // the converter's job has succeeded
  void signal_shutdownAfterComplete();  // after one of these: the user wants the computer off

 protected:
  bool event(QEvent* event) override;

 private slots:
  void slot_update_progress_info();  // once a second

 private:
  enum RZOutputFinishReason { e_Finished, e_Cancelled, e_Failed };
  struct Progress {
    int state, stage, subStage, error;
    double percent;
  };
  struct Stage {
    QWidget* row;
    QLabel *sign, *caption;
  };

  Progress GetProgress() const;
  void StartWatching();
  void ShowProgress(const Progress& progress);
  void ShowStage(const Progress& progress);
  QString Heading(int state) const;
  QString ActionText(const Progress& progress) const;
  void OutputFinished(RZOutputFinishReason reason, int error);
  static QString formatOuputErrorMsg(int error);
  void ClearTasks();
  void closeData();
  void Retranslate();

  const std::unique_ptr<Ui_VRZOutputProgressDlg> m_ui;
  std::array<Stage, 5> m_stages;
  AVBased::IAVManager* m_manager = nullptr;
  AVBased::IBurnnerMgr* m_burners = nullptr;
  AVBased::IAVConverter* m_converter = nullptr;
  const CRZBurnDiscInfo* m_burnDiscInfo = nullptr;

  bool m_isBurnJob = false;  // else the converter's
  Owned<AVBased::IBurnner> m_burner;
  QString m_driveToEject;  // afterwards; empty: none
  bool m_cancelled = false, m_shutsDown = false;
  VRichMessageBox* m_question = nullptr;  // while the user is asked whether to cancel
  QTimer m_poll;
  QElapsedTimer m_clock;
  QMovie m_running;
  QPixmap m_pixmapFinish, m_pixmapError;
};
