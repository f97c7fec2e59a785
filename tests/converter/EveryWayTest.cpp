/*
 * Runs the converter as a separate process in five ways, chosen by profile, and checks how each
 * run ends, with which reason and which files left behind. A test builds a Task and either leaves
 * the run to FailureOf or Finishes, or starts a Worker and steers it through the state in
 * worker.record, which both processes share. The EveryWay tests repeat for each entry of ways,
 * while the Split and Export tests need a profile, timeline or film of their own.
 */
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Worker.h"

using namespace testing;
using namespace AVBased;

namespace {

struct Way {
  const char* name;
  std::string profile;
};

const std::string encoded = "<Video Codec='mpeg4' BitRate='500'/><Audio Codec='aac'/>";
// Later tests pick entries by position, so ways[0], ways[1] and ways[4] must stay Export,
// StreamCopy and MultiStream. FileCopy and MultiStream are also compared by name to skip steps.
const Way ways[] = {
    {"Export", encoded},
    {"StreamCopy", encoded + "<Custom remux='1'/>"},
    {"FileCopy", "<Custom remux='2'/>"},
    {"Trim", encoded + "<Custom remux='3'/>"},
    {"MultiStream",
     "<Custom MultiStream='1'><StreamParams><VideoParam VideoCodecName='mpeg4'/><AudioParam Remux='1'/>"
     "</StreamParams></Custom>"},
};
const std::string split = encoded + "<Custom ExportPerFileSize='1e9'/>";

class EveryWay : public TestWithParam<Way> {
 protected:
  Task MakeTask() { return {CountingFilm("count.mp4"), folder_ / "film.ts", GetParam().profile}; }

  Folder folder_;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(, EveryWay, ValuesIn(ways), [](const auto& way) { return way.param.name; });

// The destination is a pipe, so the worker gets nowhere before it is read.
TEST_P(EveryWay, WaitsDuringAPauseAndThenFinishesOrIsCancelled) {
  const Task task = MakeTask();
  ASSERT_EQ(mkfifo(task.dest.c_str(), 0600), 0);
  for (const TaskState next : {tsRunning, tsCancelled}) {
    Worker worker(task);
    worker.Start();
    worker.AskOnceRunning(tsPaused);
    KavroBased::CChildProcess reader;
    // The reader starts only after the pause is asked for. With the pipe being drained, a worker
    // that ignored the pause could run to its end, and Wait would return true.
    reader.Start("/bin/cat", {task.dest});
    EXPECT_FALSE(worker.process.Wait(1000));
    EXPECT_EQ(worker.record->state, tsPaused);
    SharedState(*worker.record) = next;
    EXPECT_EQ(worker.Finish(), next == tsRunning ? tsFinished : tsCancelled) << worker.Reason();
  }
}

TEST_P(EveryWay, FailsOnAFullDiskAndLeavesNothing) {
  Task task = MakeTask();
  // A cap on the file size stands in for the full disk, so the expected reason is the system's
  // text for EFBIG.
  task.largestFile = 12000;
  EXPECT_THAT(FailureOf(task), HasSubstr("File too large"));
  EXPECT_TRUE(folder_.IsEmpty());
}

TEST_P(EveryWay, NeverWritesOverItsSource) {
  Task task = MakeTask();
  const std::string bytes = BytesOf(task.source);
  std::ofstream(task.source = folder_ / "source.mp4") << bytes;
  // A hard link gives one file two names, so comparing paths would not show that source and
  // destination are the same.
  std::filesystem::create_hard_link(task.source, task.dest);
  EXPECT_THAT(FailureOf(task), HasSubstr("its own source"));
  EXPECT_TRUE(BytesOf(task.source) == bytes);
}

TEST_P(EveryWay, FailsOnASourceThatIsMissingOrCutOff) {
  Task task = MakeTask();
  // The sources get a folder of their own, because in folder_ they would break the IsEmpty checks.
  const Folder sources;
  task.source = sources / "film.mp4";
  EXPECT_THAT(FailureOf(task), AnyOf(HasSubstr("No such file"), HasSubstr("Can't Open Importer")));
  if (GetParam().name == std::string("FileCopy")) return;
  // faststart puts the index before the pictures and sound, so half the film still opens and the
  // lack shows only when the missing part is needed.
  const std::string bytes = BytesOf(CountingFilm("fast.mp4", 8, "-movflags faststart"));
  std::ofstream(task.source) << bytes.substr(0, bytes.size() / 2);
  for (const int length : {-1, 7000}) {
    task.lengthMs = length;
    EXPECT_THAT(FailureOf(task), HasSubstr("is incomplete"));
    EXPECT_TRUE(folder_.IsEmpty());
  }
  task.lengthMs = 500;
  EXPECT_TRUE(Finishes(task));
}

TEST_P(EveryWay, KeepsAnOlderFileUntilTheNewOneIsComplete) {
  Task task = MakeTask();
  // The old file gets the unusual rights 0620, which a newly created file would hardly have by
  // default, so the check below shows that they were carried over.
  std::ofstream(task.dest) << "old";
  ::chmod(task.dest.c_str(), 0620);
  task.largestFile = 12000;
  EXPECT_THAT(FailureOf(task), HasSubstr("File too large"));
  EXPECT_EQ(BytesOf(task.dest), "old");
  task.largestFile = 0;
  ASSERT_TRUE(Finishes(task));
  struct stat rights;
  ASSERT_EQ(::stat(task.dest.c_str(), &rights), 0);
  EXPECT_EQ(rights.st_mode & 0777, 0620u);
  EXPECT_EQ(NumbersOf(task.dest).size(), 200u);
  // With the finished film gone, anything still in the folder would be a leftover of either run.
  std::filesystem::remove(task.dest);
  EXPECT_TRUE(folder_.IsEmpty());
}

TEST_P(EveryWay, WritesAWholeFileWhereAnotherIsBeingWritten) {
  const Task task = MakeTask();
  Worker one(task), other(task);
  one.Start();
  // The first worker stops midway while the second completes the same destination. Cancelling the
  // first afterwards must not take the finished film with it.
  one.AskOnceRunning(tsPaused);
  other.Start();
  EXPECT_EQ(other.Finish(), tsFinished);
  SharedState(*one.record) = tsCancelled;
  EXPECT_EQ(one.Finish(), tsCancelled);
  EXPECT_EQ(NumbersOf(task.dest).size(), 200u);
}

TEST_P(EveryWay, GivesUpWhenTheProgramIsGoneAndSaysSo) {
  Worker worker(MakeTask());
  // The child plays the program: it starts the worker and dies. It leaves by _exit, which runs no
  // destructors, so the child's copy of the Worker object cleans nothing up. The parent follows
  // the state through the shared record.
  const pid_t program = ::fork();
  if (program == 0) {
    worker.Start();
    worker.AskOnceRunning(tsPaused);
    ::_exit(0);
  }
  ::waitpid(program, nullptr, 0);
  // Waits at most 3000 times 20 ms, one minute, for the worker to replace the paused state.
  for (int i = 0; i < 3000 && SharedState(*worker.record) == tsPaused; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  EXPECT_EQ(SharedState(*worker.record), tsFailed);
}

TEST_P(EveryWay, TakesAFilmWithoutSoundAndRefusesARangeBeyondItsEnd) {
  Task task = MakeTask();
  task.startMs = 20000;
  if (GetParam().name != std::string("FileCopy")) {
    EXPECT_THAT(FailureOf(task), HasSubstr("The range is empty"));
  }
  if (GetParam().name == std::string("MultiStream")) return;  // which lists a sound
  ASSERT_TRUE(Finishes({CountingFilm("silent.mp4", 8, "-an"), task.dest, task.profile}));
  EXPECT_EQ(NumbersOf(task.dest), Counting(0, 200));
}

TEST_P(EveryWay, DoesNothingWithABrokenTaskFile) {
  void (*const damages[])(ConvertTaskInfo&) = {
      [](ConvertTaskInfo& task) { task.source = 0xFFFFFFF0; }, [](ConvertTaskInfo& task) { task.dest = 0; },
      [](ConvertTaskInfo& task) { task.outStream = 0x1000; }, [](ConvertTaskInfo& task) { task.passes = -1; },
      [](ConvertTaskInfo& task) { task.startMs = -5; }};
  for (const auto damage : damages) {
    Worker worker(MakeTask());
    damage(*worker.record);
    worker.Start();
    const int state = worker.Finish();
    // Two endings are accepted: the worker records tsFailed and exits with 0, or it leaves another
    // state and exits with 255.
    EXPECT_EQ(worker.process.GetExitCode(), state == tsFailed ? 0 : 255);
    EXPECT_THAT(worker.Reason(), HasSubstr("The task"));
    EXPECT_TRUE(folder_.IsEmpty());
  }
}

TEST(Split, FailsOnAFullDiskAndObeysPauseAndCancel) {
  const Folder folder;
  Task task{CountingFilm("count.mp4"), folder / "film.ts", split};
  task.largestFile = 12000;
  EXPECT_THAT(FailureOf(task), HasSubstr("File too large"));

  // Hours of sound, which would take minutes.
  Worker worker({MakeClip("hours.flac", "-f lavfi -i anullsrc=r=1000:cl=mono:d=36000"), task.dest,
                 "<Audio Codec='aac' SampleRate='48000'/><Custom ExportPerFileSize='1e9'/>"});
  worker.Start();
  worker.AskOnceRunning(tsPaused);
  while (folder.IsEmpty() && !worker.process.Wait(10)) continue;
  // By now a file has appeared or the worker has ended. Cancelling earlier could let the IsEmpty
  // check below pass without anything having been removed.
  SharedState(*worker.record) = tsCancelled;
  EXPECT_EQ(worker.Finish(), tsCancelled);
  EXPECT_TRUE(folder.IsEmpty());
}

TEST(Export, RefusesATimelineOnlyWhereItsCutOffClipIsMissed) {
  const Folder folder;
  const std::string whole = CountingFilm("fast.mp4", 8, "-movflags faststart"), bytes = BytesOf(whole);
  const std::string cut = folder / "cut.mp4", timeline = folder / "film.qvl";
  std::ofstream(cut) << bytes.substr(0, bytes.size() / 2);
  const std::string streams = "?movieid=0&vstreamid=0&compress=0&astreamid=1&compress=1";
  for (const std::string& way : {encoded, ways[4].profile}) {
    const std::string list = way == encoded ? "" : streams;
    SaveTimeline(timeline, {{whole + list, 0, 1000}, {cut + list, 0, 7000}, {whole + list, 0, 1000}});
    EXPECT_THAT(FailureOf({timeline, folder / "film.mkv", way}), HasSubstr("cut.mp4 is incomplete"));
    // The first 1500 ms take 1000 from the whole clip and 500 from the start of the cut one, so
    // the missing half is not needed. The full 9000 ms do need it.
    EXPECT_TRUE(Finishes({timeline, folder / "film.mkv", way, 0, 1500}));
  }
}

TEST(Export, FailsWhereNothingDecodesASoundThatIsAskedFor) {
  const Folder folder;
  std::string bytes = BytesOf(CountingFilm("alac.mp4", 8, "-c:a alac"));
  // The replacement is four bytes long too, so the sizes and offsets stored in the film stay right
  // and only the codec's tag becomes unknown.
  for (size_t at = 0; (at = bytes.find("alac", at)) != std::string::npos;) bytes.replace(at, 4, "zzzz");
  std::ofstream(folder / "unknown.mp4") << bytes;
  for (const int way : {0, 1})
    EXPECT_THAT(FailureOf({folder / "unknown.mp4", folder / "film.mkv", ways[way].profile}),
                HasSubstr("Not supported audio codec"));
  EXPECT_TRUE(Finishes({folder / "unknown.mp4", folder / "film.mkv", "<Video Codec='mpeg4'/>"}));
}

TEST(Export, NeverWritesOverAClipOfItsTimeline) {
  const Folder folder;
  const std::string clip = folder / "clip.mp4", timeline = folder / "film.qvl";
  std::filesystem::copy(CountingFilm("count.mp4"), clip);
  // The destination is the second clip, not the task's source, so comparing those two alone would
  // not find the clash.
  SaveTimeline(timeline, {{CountingFilm("count.mp4")}, {clip}});
  EXPECT_THAT(FailureOf({timeline, clip, encoded}), HasSubstr("its own source"));
  EXPECT_TRUE(BytesOf(clip) == BytesOf(CountingFilm("count.mp4")));
}
