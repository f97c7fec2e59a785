/*
 * Drives the converter through whole jobs and checks state, stage, error, log and what is left on
 * disk. Begin writes a script as the project file, queues it as task 0 and starts it; the disc
 * creator follows the script and appends what became of it, while Reaches and FinalState poll the
 * task from here. A task must be looked at before RemoveAllTasks, after which GetTaskInfo gives
 * null and the same converter can take the next script.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Logger.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

// Real workers beside this program, with a disc creator that does as its project says: see standin.
using namespace AVBased;
using KavroBased::KavroBased_GetTicks;
using KavroBased::KavroBased_Sleep;
namespace fs = std::filesystem;

namespace {

std::string Read(const std::string& path) {
  std::stringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

// Signal 0 is not delivered, it just asks whether the process exists. A dead process that nobody
// has waited for still counts as living.
bool Lives(pid_t process) { return ::kill(process, 0) == 0; }

template <class Condition>
bool Soon(Condition condition, unsigned ms = 8000) {
  for (const uint64_t end = KavroBased_GetTicks() + ms; !condition(); KavroBased_Sleep(20))
    if (KavroBased_GetTicks() > end) return false;
  return true;
}

}  // namespace

class Converter : public testing::Test {
 protected:
  Converter() {
    // TMPDIR leads temporary files of the converter and its workers into a folder of their own, so
    // the destructor can tell whether any stayed behind.
    KavroBased::make_dir(folder.c_str());
    ::setenv("TMPDIR", folder.c_str(), 1);
    std::ofstream(folder + "/profile") << "<Profile><Format/><Custom remux='4' DiscType='1'/></Profile>";
    profile->Load((folder + "/profile").c_str());
    fs::remove(folder + "/profile");
    GetKavroLogger()->Open(log.c_str(), 0);
  }

  ~Converter() {
    converter.reset();
    ::setenv("TMPDIR", fs::path(folder).parent_path().c_str(), 1);
    EXPECT_TRUE(fs::is_empty(folder)) << "left behind: " << fs::directory_iterator(folder)->path();
    KavroBased::delete_dir(folder.c_str());
    KavroBased::delete_dir(project.c_str());
    KavroBased::delete_dir(log.c_str());
  }

  void Begin(const std::string& script) {
    std::ofstream(project) << script << '\n';
    ASSERT_EQ(converter->AddTask(project.c_str(), "", profile.get(), 0, 0), 0);
    ASSERT_TRUE(converter->Start());
  }

  ConvertTaskInfo Task() { return *converter->GetTaskInfo(0); }
  bool Reaches(int stage, int subStage = 0) {
    return Soon([&] { return Task().stage == stage && Task().subStage == subStage; });
  }
  int FinalState(unsigned ms = 8000) {
    EXPECT_TRUE(Soon([&] { return !converter->IsRunning(); }, ms));
    return Task().state;
  }

  const std::string folder = KavroBased::CTmpFile("", " a b").GetFilePathName();
  // Spaces, quotes, a $(c) and a non-ASCII letter show whether the path reaches the worker
  // unchanged, without a shell splitting or expanding it.
  const std::string project = KavroBased::CTmpFile("", "  a \"b\" $(c) ü.xml").GetFilePathName();
  const std::string log = KavroBased::CTmpFile("", ".log").GetFilePathName();
  const Owned<IAVManager> manager{CreateAVManager("", nullptr)};
  const Owned<IProfile> profile{CreateProfile()};
  Owned<IAVConverter> converter{CreateAVConverter(manager.get())};
};

TEST_F(Converter, TellsHowFarADiscIsAndRunsTheNextAtOnce) {
  Begin("stage 1 0 40 300 stage 4 1 70.5 300 finish");
  EXPECT_TRUE(converter->IsRunning());
  EXPECT_TRUE(Reaches(dsTitles));
  EXPECT_EQ(Task().state, tsRunning);
  EXPECT_TRUE(Reaches(dsImage, dssIso));
  EXPECT_EQ(+Task().percent, 70.5);
  EXPECT_EQ(FinalState(), tsFinished);
  // The script leaves the percentage at 70.5, so the 100 of a finished task has to be set outside
  // the disc creator.
  EXPECT_EQ(+Task().percent, 100);
  EXPECT_FALSE(converter->Abort(0)) << "it has ended";

  converter->Stop(1);
  converter->RemoveAllTasks();
  EXPECT_EQ(converter->GetTaskInfo(0), nullptr);
  // The script reports the number of processors it may use as its percentage, so 1 shows that the
  // limit reached the worker.
  converter->SetCoreCount(1);
  Begin("stage 2 0 0 0 cores 500 finish");
  EXPECT_TRUE(Soon([&] { return Task().percent == 1; })) << "one processor";
  EXPECT_EQ(FinalState(), tsFinished);
}

TEST_F(Converter, GivesEveryFailureATrueEnd) {
  // The word fail passes on its own number, whereas after a crash the error must be derived from
  // the last stage and sub-stage.
  const struct {
    const char* script;
    int error;
  } cases[] = {
      {"stage 1 0 40 50 fail 2", deFilesMissing},
      {"stage 2 0 40 200 crash", deMenu},
      {"stage 4 1 40 200 crash", deIso},
      {"stage 4 4 40 200 crash", deBurn},
  };
  for (const auto& c : cases) {
    Begin(c.script);
    EXPECT_EQ(FinalState(), tsFailed) << c.script;
    EXPECT_EQ(Task().error, c.error) << c.script;
    converter->RemoveAllTasks();
  }
}

TEST_F(Converter, SaysWhyAWorkerCannotStart) {
  // One more descriptor than now is too many.
  rlimit before;
  ::getrlimit(RLIMIT_NOFILE, &before);
  std::ofstream(project) << "finish";
  converter->AddTask(project.c_str(), "", profile.get(), 0, 0);
  // A limit of 3 leaves room for just descriptors 0 to 2, so nothing new can be opened. The hard
  // limit stays as it was, so that the old soft limit can be set again.
  const rlimit none{3, before.rlim_max};
  ::setrlimit(RLIMIT_NOFILE, &none);
  EXPECT_TRUE(converter->Start());
  ::setrlimit(RLIMIT_NOFILE, &before);
  EXPECT_EQ(FinalState(), tsFailed);
  EXPECT_EQ(Task().error, deFilesMissing);
  EXPECT_THAT(Read(log), testing::HasSubstr("Can't start"));
  converter->RemoveAllTasks();

  ::setenv("STANDIN_BROKEN", "1", 1);
  // A worker inherits the environment when it is launched, so the variable is set just around the
  // start.
  Begin("finish");
  ::unsetenv("STANDIN_BROKEN");
  EXPECT_EQ(FinalState(), tsFailed);
  EXPECT_EQ(Task().error, deFilesMissing);
  EXPECT_THAT(Read(log), testing::HasSubstr("The library is broken"));
  EXPECT_THAT(Read(log), testing::HasSubstr("ended with exit code 255 in stage 0"));
}

TEST_F(Converter, CancelsADiscAtAnyMoment) {
  for (const char* script : {"stage 1 0 0 60000", "stage 4 1 40 60000", ""}) {
    Begin(script);
    // With the empty script Abort comes at once, while the worker may still be starting; the
    // others get time to enter a stage that lasts a minute.
    KavroBased_Sleep(*script ? 300 : 0);
    ASSERT_TRUE(converter->Abort(0));
    EXPECT_EQ(FinalState(), tsCancelled) << script;
    converter->RemoveAllTasks();
  }
}

TEST_F(Converter, NeverInterruptsADiscThatIsBeingWritten) {
  Begin("stage 4 4 40 4000 finish");
  ASSERT_TRUE(Reaches(dsImage, dssBurning));
  EXPECT_FALSE(converter->Abort(0));
  converter->Stop(1);
  // Read without waiting, so Stop must not have returned before the burning was over.
  EXPECT_EQ(Task().state, tsFinished);
}

TEST_F(Converter, AnAbortThatComesTooLateLeavesTheDiscItsTrueEnd) {
  const std::string aborted = log + ".aborted";
  // The first is burned for longer than a worker gets to answer.
  for (const auto& [rest, state] :
       {std::pair{"stage 4 4 0 11000 finish", tsFinished}, {"stage 4 3 0 300 fail 7", tsFailed}}) {
    // The disc creator refuses to cancel although the stage still lets Abort through, and it waits
    // for the file so that its end surely comes after the request.
    Begin("committed stage 4 2 0 0 await " + aborted + " " + rest);
    ASSERT_TRUE(Reaches(dsImage, dssAllocating));
    EXPECT_TRUE(converter->Abort(0));
    // Creates the empty file the script waits for. With round brackets this would declare a
    // variable instead.
    std::ofstream{aborted};
    EXPECT_EQ(FinalState(60000), state) << rest;
    EXPECT_THAT(Read(project), testing::EndsWith("released\n")) << "killed";
    converter->RemoveAllTasks();
    fs::remove(aborted);
  }
}

TEST_F(Converter, KillsAWorkerThatDoesNotAnswer) {
  Begin("stage 1 0 0 100 deaf stage 2 0 0 60000");
  ASSERT_TRUE(Reaches(dsMenus));
  ASSERT_TRUE(converter->Abort(0));
  EXPECT_EQ(FinalState(15000), tsCancelled);
}

TEST_F(Converter, AKilledWorkerLeavesNothingRunning) {
  const std::string numbers = log + ".pid";
  Begin("helper " + numbers + " stage 1 0 0 60000");
  ASSERT_TRUE(Reaches(dsTitles));
  pid_t worker = 0, helper = 0;
  ASSERT_TRUE(Soon([&] { return static_cast<bool>(std::ifstream(numbers) >> worker >> helper); }));
  fs::remove(numbers);
  ::kill(worker, SIGKILL);
  EXPECT_EQ(FinalState(), tsFailed);
  EXPECT_EQ(Task().error, deVideo);
  EXPECT_FALSE(Lives(worker));
  EXPECT_TRUE(Soon([&] { return !Lives(helper); }));
}

TEST_F(Converter, AWorkerEndsWhenTheProgramIsGone) {
  const pid_t program = ::fork();
  // The forked child plays the program. Because _exit skips the destructors, nothing shuts the
  // converter down, and the worker has to notice by itself that its parent is gone.
  if (program == 0) {
    Begin("stage 1 0 0 60000");
    Reaches(dsTitles);
    ::_exit(0);
  }
  ::waitpid(program, nullptr, 0);
  EXPECT_TRUE(Soon([&] { return Read(project).ends_with("cancelled\nreleased\n"); }));

  // Also when it was only just starting.
  const pid_t hasty = ::fork();
  if (hasty == 0) {
    Begin("stage 1 0 0 60000");
    ::_exit(0);
  }
  ::waitpid(hasty, nullptr, 0);
  EXPECT_TRUE(Soon([&] {
    // A worker is recognised by the log path in its command line.
    for (const auto& process : fs::directory_iterator("/proc"))
      if (Read(process.path() / "cmdline").find(log) != std::string::npos) return false;
    return true;
  }));
  // Nobody was left to delete what it hadn't read yet.
  for (const auto& file : fs::directory_iterator(folder)) fs::remove(file);
}
