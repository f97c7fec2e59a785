/*
 * Makes discs through the whole chain, cancels or kills the worker or lets the image program fail,
 * and checks the task's end and what stays in the output folder. Begin saves the settings with the
 * project and starts task 0, WaitForTitles holds until the titles are surely under way, and End
 * waits, copies the result and clears the list for the next round. These waits have no time limit.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "KavroBased/System.h"
#include "KavroBased/service/Logger.h"
#include "platform/disc/author/DiscMaker.h"

// The whole way of a disc below the program: converter, worker, disc creator.
using namespace AVBased;
namespace fs = std::filesystem;

namespace {

// Our one child, whatever its name.
pid_t Worker() {
  // Lists children of the main thread. Without one the result stays 0, and kill would then signal
  // our own process group, so a worker must be known to run.
  const std::string self = std::to_string(::getpid());
  pid_t worker = 0;
  std::ifstream("/proc/self/task/" + self + "/children") >> worker;
  return worker;
}

}  // namespace

class DiscJob : public CDiscMaker {
 protected:
  void SetUp() override {
    CDiscMaker::SetUp();
    GetKavroLogger()->Open(Path("log").c_str(), 0);
    SetProfile("PAL", "16:9");
    converter_.reset(CreateAVConverter(manager_));
    job_.reset(CreateProfile());
    ASSERT_TRUE(job_->Load(PROGRAM_DIR "/Profile/Profile.xml"));
  }
  void TearDown() override {
    // The converter was made with manager_, so it has to go before the base class tears down.
    converter_.reset();
    CDiscMaker::TearDown();
  }

  void Begin(const std::string& label) {
    setter_->GetSettings()->SetSettings(2, 2, 0, 0, 1, 8, 2, Output().c_str(), Path("profile.xml").c_str(),
                                        label.c_str(), "");
    ASSERT_TRUE(project_->SaveProjectFile(Path("project.xml").c_str()));
    ASSERT_EQ(converter_->AddTask(Path("project.xml").c_str(), "", job_.get(), 0, 0), 0);
    ASSERT_TRUE(converter_->Start());
  }

  ConvertTaskInfo End() {
    while (converter_->IsRunning()) KavroBased::KavroBased_Sleep(20);
    // Copied before the list is cleared, after which the pointer must not be used.
    const ConvertTaskInfo task = *converter_->GetTaskInfo(0);
    converter_->RemoveAllTasks();
    return task;
  }

  void WaitForTitles() {
    while (converter_->GetTaskInfo(0)->percent < 1) KavroBased::KavroBased_Sleep(10);
    ASSERT_EQ(converter_->GetTaskInfo(0)->stage, dsTitles);
  }

  Owned<IAVConverter> converter_;
  Owned<IProfile> job_;
};

TEST_F(DiscJob, LeavesADiscOrNothing) {
  AddTitle(Timeline(Film(100, 20)));
  AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{0, 1, 1}});
  const auto left = [&] {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(Output())) names.push_back(entry.path().filename());
    // Folders next to the output count too, so that working directories can't stay unnoticed.
    // Sorting makes the order independent of the file system.
    for (const auto& entry : fs::directory_iterator(folder_))
      if (entry.is_directory() && entry.path() != Output()) names.push_back(entry.path().filename());
    std::sort(names.begin(), names.end());
    return names;
  };

  Begin("Not even begun");
  EXPECT_TRUE(converter_->Abort(0));
  const uint64_t start = KavroBased::KavroBased_GetTicks();
  EXPECT_EQ(End().state, tsCancelled);
  EXPECT_LT(KavroBased::KavroBased_GetTicks() - start, 10000u) << "it had to be killed";

  Begin("Cancelled");
  WaitForTitles();
  EXPECT_TRUE(converter_->Abort(0));
  EXPECT_EQ(End().state, tsCancelled);
  EXPECT_EQ(left(), std::vector<std::string>());

  Begin("Killed");
  WaitForTitles();
  ::kill(Worker(), SIGKILL);
  // SIGKILL gives the worker no chance to clean up, so the empty listing below shows that this is
  // done for it.
  const ConvertTaskInfo killed = End();
  EXPECT_EQ(killed.state, tsFailed);
  EXPECT_EQ(killed.error, deVideo);
  EXPECT_EQ(left(), std::vector<std::string>());

  // A shell would replace $(film); the folder and the image must carry the label unchanged.
  Begin("My $(film)");
  EXPECT_EQ(End().state, tsFinished) << std::ifstream(Path("log")).rdbuf();
  EXPECT_EQ(left(), (std::vector<std::string>{"My $(film)", "My $(film).iso"}));
}

TEST_F(DiscJob, KeepsTheFolderWhenItsImageFails) {
  AddTitle(Timeline(Film(100, 1)));
  // One script in place of genisoimage complains and exits, the other dies of a signal. The reason
  // must hold the error output or the signal's name.
  const struct {
    const char *end, *reason;
  } cases[] = {{"echo 'No room' >&2; exit 1", "No room"}, {"kill -XFSZ $$", ::strsignal(SIGXFSZ)}};
  for (const auto& c : cases) {
    Replace("genisoimage", c.end);
    Begin("Film");
    while (converter_->IsRunning()) KavroBased::KavroBased_Sleep(20);
    // Asked before End, which removes the task.
    EXPECT_THAT(converter_->GetReason(0), testing::HasSubstr(c.reason));
    EXPECT_EQ(End().error, deIso);
    EXPECT_TRUE(fs::exists(Output() + "/Film/VIDEO_TS/VTS_01_1.VOB"));
    // The one entry is the Film folder, with no half-made image beside it.
    EXPECT_EQ(std::distance(fs::directory_iterator(Output()), {}), 1);
    fs::remove_all(Output());
  }
}
