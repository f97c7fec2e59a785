/*
 * Runs the progress window through whole jobs, with a converter and a burner whose states the
 * tests set by hand. A test starts a job with Make or Burn, which come back once the window has
 * closed or the job was refused; meanwhile a timer carries out the test's steps inside the
 * window's event loop. Message boxes are answered by a User, whose list of what was said is
 * compared afterwards. Since the converter and the burner's log are shared by the jobs of a test,
 * their state has to be set back where the next job needs it.
 */
#include <gmock/gmock.h>

#include <QProgressBar>
#include <QSignalSpy>
#include <QTemporaryFile>

#include "Components/CRZBurnDiscInfo.h"
#include "EmptyManager.h"
#include "FakeBurners.h"
#include "KavroBased/service/Exception.h"
#include "OutputWidget/VRZOutputProgressDlg.h"
#include "User.h"
#include "platform/IDVDCreator.h"

using namespace AVBased;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Holds one task that answers for all indexes below tasks; it moves only when a test or Abort
// changes it. Release does nothing because the fixture owns the object.
struct FakeConverter final : IAVConverter {
  int AddTask(const char*, const char*, IProfile*, int, int) override { return tasks++; }
  bool Start() override { return starts; }
  const ConvertTaskInfo* GetTaskInfo(int index) override { return index < tasks ? &task : nullptr; }
  const char* GetReason(int) override { return "a <b"; }
  int IsRunning() override { return tasks > 0; }
  bool Abort(int) override {
    // Worked out before the state changes. A task that has finished meanwhile, or has got as far
    // as erasing, is left as it is and the caller is told false.
    const bool can = task.state == tsRunning && task.subStage < dssErasing;
    if (can) task.state = tsCancelled;
    return can;
  }
  void Stop(int) override {}
  void RemoveAllTasks() override { tasks = 0; }
  void SetMaxTasks(int) override {}
  void SetCoreCount(int) override {}
  void Release() override {}

  ConvertTaskInfo task;
  int tasks = 0;
  bool starts = true;
};

class ProgressDialog : public testing::Test {
 protected:
  ProgressDialog() {
    dialog.SetAVManager(&manager);
    dialog.SetBurnerMgr(&burners);
    dialog.SetAVConverter(&converter);
    info.SetBurnerPath("/dev/sr0");
    dialog.SetBurnDiscInfo(&info);
    burners.Add({});
    project.open();
    converter.task.state = tsRunning;
  }

  // Each step is followed by a look at the job; then the window is left to itself.
  void Make(std::vector<std::function<void()>> steps, bool burn = false, bool makeISO = true) {
    Script(std::move(steps));
    const Owned<IProfile> profile(CreateProfile());
    dialog.slot_StartOutputProject(project.fileName(), profile.get(), burn, makeISO, "/dev/sr0");
  }
  void Burn(std::vector<std::function<void()>> steps = {}) {
    Script(std::move(steps));
    dialog.slot_StartBurnDisc(new FakeBurner(burners.burner));
  }
  void Stage(int stage, int subStage, double percent) {
    converter.task.stage = static_cast<uint8_t>(stage);
    converter.task.subStage = static_cast<uint8_t>(subStage);
    converter.task.percent = percent;
  }

  QString Text(const char* label) const { return dialog.findChild<QLabel*>(label)->text(); }
  bool IsShown(const char* row) const { return !dialog.findChild<QFrame*>(row)->isHidden(); }
  bool CanCancel() const { return dialog.findChild<QDialogButtonBox*>("btnBox")->isEnabled(); }

  // Which stage is marked as running, from 1.
  int RunningRow() const {
    int row = 0, running = 0;
    // In the order of the stages, so that the place in the list is the row number; 0 means that
    // none runs.
    for (const char* name : {"lblCreateTitle", "lblCreateMenu", "lblCreateDVD", "label_8", "lbl_2"}) {
      ++row;
      if (dialog.findChild<QLabel*>(name)->property("stage") == "running") running = row;
    }
    return running;
  }

  // The window is declared after the objects it is given pointers to and is therefore destroyed
  // before them.
  EmptyManager manager;
  FakeBurners burners;
  FakeConverter converter;
  CRZBurnDiscInfo info;
  VRZOutputProgressDlg dialog;
  QTemporaryFile project;

 private:
  void Script(std::vector<std::function<void()>> steps) {
    auto* timer = new QTimer(&dialog);
    QObject::connect(timer, &QTimer::timeout, &dialog,
                     [=, this, steps = std::move(steps), at = 0u]() mutable {
                       // While a message box is on top the script pauses, so no step starts under
                       // an open question.
                       if (QApplication::activeModalWidget() != &dialog) return;
                       // A script whose window closes early keeps its timer until the window is
                       // modal again, so steps left over would run in the next job.
                       if (at == steps.size()) return timer->deleteLater();
                       steps[at++]();
                       if (dialog.isVisible())
                         QMetaObject::invokeMethod(&dialog, "slot_update_progress_info");
                     });
    timer->start(20);
  }
};

// No script runs here, so the window must look by itself. Setting tasks to 1 makes IsRunning true,
// and the bar then has to move to 40 without a job having been started through the window.
TEST_F(ProgressDialog, FollowsARunningJobWhenItIsOnlyShown) {
  converter.tasks = 1;
  dialog.show();
  Stage(dsImage, dssIso, 40);
  QSignalSpy moved(dialog.findChild<QProgressBar*>(), &QProgressBar::valueChanged);
  ASSERT_TRUE(moved.wait(30'000));
  EXPECT_EQ(moved[0][0], 40);
}

TEST_F(ProgressDialog, ShowsHowFarTheDiscIs) {
  QSignalSpy finished(&dialog, &VRZOutputProgressDlg::signal_outputProjectFinished);
  User user({User::Buttons::Ok});
  Make({
      [&] { Stage(dsTitles, 0, 99.9); },
      [&] {
        EXPECT_EQ(Text("lblTitle"), "Creating DVD...");
        EXPECT_EQ(Text("lblProcessInfo"), "Creating Titles");
        // 99.9 is cut to 99, not rounded up to 100.
        EXPECT_EQ(dialog.findChild<QProgressBar*>()->value(), 99);
        EXPECT_EQ(RunningRow(), 1);
        EXPECT_TRUE(CanCancel());
        EXPECT_TRUE(IsShown("frameISO"));
        EXPECT_FALSE(IsShown("frameBurn"));
        Stage(dsImage, dssIso, 10);
      },
      [&] {
        EXPECT_EQ(Text("lblProcessInfo"), "Creating ISO");
        EXPECT_EQ(RunningRow(), 4);
        EXPECT_FALSE(CanCancel());
        dialog.reject();
        EXPECT_TRUE(dialog.isVisible());
        converter.task.state = tsFinished;
      },
  });
  EXPECT_THAT(user.said, ElementsAre("Output task complete"));
  EXPECT_EQ(finished.count(), 1);
  EXPECT_EQ(converter.tasks, 0);
  EXPECT_EQ(burners.drives[0]->ejected, 0);
}

TEST_F(ProgressDialog, CancelsOnlyWhatStillRuns) {
  constexpr auto Yes = User::Buttons::Yes, No = User::Buttons::No, Ok = User::Buttons::Ok;
  const char* const question = "Do you want to cancel output?";
  QSignalSpy finished(&dialog, &VRZOutputProgressDlg::signal_outputProjectFinished);
  {
    User user({No, Yes, Ok});
    // No lets the job go on and the second step asks again; Yes reaches Abort, which turns the
    // task to tsCancelled. With burn set, the drive is opened even after cancelling.
    Make({[&] { dialog.reject(); }, [&] { dialog.reject(); }}, true);
    EXPECT_THAT(user.said, ElementsAre(question, question, "Output task canceled"));
    EXPECT_EQ(finished.count(), 0);
    EXPECT_EQ(burners.drives[0]->ejected, 1);
  }
  converter.task.state = tsRunning;
  User user({Yes, Ok});
  Make({[&] {
    QTimer::singleShot(0, [&] { converter.task.state = tsFinished; });  // before the answer
    // By the time of the Yes the task is finished, so Abort would return false and the job counts
    // as complete.
    dialog.reject();
  }});
  EXPECT_THAT(user.said, ElementsAre(question, "Output task complete"));
  EXPECT_EQ(finished.count(), 1);
}

TEST_F(ProgressDialog, TakesTheQuestionBackWhenItIsTooLate) {
  // Stays empty until the question is gone; a user made earlier would answer it.
  std::unique_ptr<User> user;
  QSignalSpy finished(&dialog, &VRZOutputProgressDlg::signal_outputProjectFinished);
  QTimer::singleShot(100, &dialog, [&] { dialog.reject(); });  // nobody answers
  QTimer::singleShot(200, &dialog, [&] {
    ASSERT_TRUE(qobject_cast<VRichMessageBox*>(QApplication::activeModalWidget()));
    Stage(dsImage, dssBurning, 1);
    // This look finds the disc being burned, and so the question must vanish without an answer.
    QMetaObject::invokeMethod(&dialog, "slot_update_progress_info");
    EXPECT_EQ(QApplication::activeModalWidget(), &dialog);
    converter.task.state = tsFinished;
    user = std::make_unique<User>(QList{User::Buttons::Ok});
  });
  Make({}, true);
  EXPECT_THAT(user->said, ElementsAre("Output task complete"));
  EXPECT_EQ(finished.count(), 1);
}

TEST_F(ProgressDialog, TellsWhatFailedAndStaysUntilItIsClosed) {
  QSignalSpy finished(&dialog, &VRZOutputProgressDlg::signal_outputProjectFinished);
  User user({User::Buttons::Ok});
  Make({
      [&] {
        Stage(dsStructure, 0, 50);
        converter.task.state = tsFailed;
        converter.task.error = deStructure;
      },
      [&] {
        EXPECT_EQ(Text("lblTitle"), "DVD creating failed!");
        EXPECT_TRUE(CanCancel());
        const QPixmap sign = dialog.findChild<QLabel*>("lblStateDVD")->pixmap();
        EXPECT_EQ(sign.cacheKey(), dialog.getPixmapError().cacheKey()) << "still to be seen";
        dialog.reject();
      },
  });
  ASSERT_EQ(user.said.size(), 1);
  EXPECT_THAT(user.said[0].toStdString(), HasSubstr("Create DVD structure error\nOutput task failed"));
  EXPECT_THAT(user.said[0].toStdString(), HasSubstr(".log"));
  EXPECT_EQ(finished.count(), 0);
}

TEST_F(ProgressDialog, TellsWhyThereIsNoImage) {
  User user({User::Buttons::Ok});
  Make({
      [&] {
        Stage(dsImage, dssIso, 50);
        converter.task.state = tsFailed;
        converter.task.error = deIso;
      },
      [&] { dialog.reject(); },
  });
  // The reason holds a "<", which rich text could take for the start of a tag; it must arrive
  // unchanged.
  EXPECT_THAT(user.said.join("").toStdString(), HasSubstr("Create ISO error: a <b\nOutput task failed"));
}

TEST_F(ProgressDialog, HasRoomForExactlyItsStages) {
  std::vector<int> heights;
  const auto measure = [&] { heights.push_back(dialog.height()); };
  const auto finish = [&] { converter.task.state = tsFinished; };
  User user({User::Buttons::Ok, User::Buttons::Ok, User::Buttons::Ok});
  Make({measure, finish});
  burners.burner.states = {{tsRunning, dssBurning, 0, 0}, {tsFinished, dssBurning, 100, 0}};
  Burn({measure});
  converter.task.state = tsRunning;
  Make({measure, finish});
  // The burn-only window drops the rows for creating, and the full job after it gets its old
  // height back.
  EXPECT_LT(heights[1], heights[0]);
  EXPECT_EQ(heights[2], heights[0]);
}

TEST_F(ProgressDialog, ABurnerIsNeverLeftAlone) {
  QSignalSpy finished(&dialog, &VRZOutputProgressDlg::signal_burnDiscTaskFinished);
  // Each look takes the next state: erasing is there before the first step, burning after it, and
  // the finished state after the second. 45.7 percent shows as 45.
  burners.burner.states = {
      {tsRunning, dssErasing, 0, 0}, {tsRunning, dssBurning, 45.7, 0}, {tsFinished, dssBurning, 100, 0}};
  User user({User::Buttons::Ok});
  Burn({
      [&] {
        EXPECT_FALSE(CanCancel()) << "from the first moment";
        dialog.close();
        EXPECT_TRUE(dialog.isVisible());
        EXPECT_EQ(Text("lblProcessInfo"), "Erasing disc");
        EXPECT_FALSE(IsShown("frameCreateTitle"));
      },
      [&] {
        EXPECT_EQ(Text("lblProcessInfo"), "Burning disc");
        EXPECT_EQ(dialog.findChild<QProgressBar*>()->value(), 45);
      },
  });
  EXPECT_THAT(user.said, ElementsAre("Output task complete"));
  EXPECT_EQ(finished.count(), 1);
  EXPECT_EQ(burners.drives[0]->ejected, 1);
  EXPECT_EQ(burners.burner.alive, 0);

  burners.burner.starts = false;
  // Start now returns false, so the burner must be released all the same and the finished signal
  // must not be sent again.
  Burn();
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "fail to start burner");
  EXPECT_EQ(burners.burner.alive, 0);
  EXPECT_EQ(finished.count(), 1);
  EXPECT_TRUE(IsShown("frameCreateTitle")) << "the next job has all its stages";
}

// Whether the converter doesn't start or the project file is gone, no task may stay in the list,
// or IsRunning would go on reporting a job.
TEST_F(ProgressDialog, ARefusedJobLeavesNothingBehind) {
  converter.starts = false;
  Make({});
  EXPECT_EQ(converter.tasks, 0);
  project.remove();
  Make({});
  EXPECT_EQ(converter.tasks, 0);
  EXPECT_FALSE(dialog.isVisible());
}

TEST_F(ProgressDialog, SwitchesTheComputerOffOnlyAfterSuccess) {
  QStringList order;
  QObject::connect(&dialog, &VRZOutputProgressDlg::signal_outputProjectFinished,
                   [&] { order << "finished"; });
  QObject::connect(&dialog, &VRZOutputProgressDlg::signal_shutdownAfterComplete, [&] { order << "off"; });
  User user({User::Buttons::Ok});
  const auto tick = [&] { dialog.findChild<QCheckBox*>("cbxShutDown")->setChecked(true); };
  Make({tick, [&] { converter.task.state = tsFailed; }, [&] { dialog.reject(); }});
  EXPECT_THAT(order, IsEmpty());

  converter.task.state = tsRunning;
  Make({tick, [&] { converter.task.state = tsFinished; }});
  EXPECT_THAT(order, ElementsAre("finished", "off"));

  // This adds the third entry, "off" alone, because nothing notes the end of a burn.
  Burn({tick});
  EXPECT_EQ(order.size(), 3);
  QObject::connect(&dialog, &VRZOutputProgressDlg::signal_burnDiscTaskFinished,
                   [&] { dialog.KeepComputerOn(); });
  // The finished signal comes before the decision to switch off, so its receiver can still call
  // KeepComputerOn; the count stays at 3.
  Burn({tick});
  EXPECT_EQ(order.size(), 3) << "the next disc is waiting";
  EXPECT_EQ(user.said.size(), 1) << "nobody is there to press OK";
}

}  // namespace
