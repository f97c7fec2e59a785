/*
 * Makes discs fail, or be cancelled, in many ways and checks three things: the state and error
 * code, a message that names the reason, and that nothing stays behind. Failures are brought about
 * from outside, by missing files, wrong lengths, replaced tools and a limit on file size. Most of
 * the tests end in ExpectNothingLeft, which looks at the output folder, the working folder and the
 * running processes.
 */
#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/inotify.h>
#include <sys/resource.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "DiscMaker.h"

using namespace AVBased;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
namespace fs = std::filesystem;

class FailedDisc : public CDiscMaker {
 protected:
  void SetUp() override {
    CDiscMaker::SetUp();
    SetProfile("PAL", "16:9");
  }

  static std::vector<std::string> Names(const std::string& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder))
      names.push_back(entry.path().filename().string());
    return names;
  }

  void ExpectNothingLeft() {
    // The output folder may not have been made at all, and iterating over a missing folder would
    // throw.
    const bool made = fs::exists(Output());
    EXPECT_THAT(made ? Names(Output()) : std::vector<std::string>(), testing::IsEmpty());
    for (const std::string& name : Names(folder_)) EXPECT_FALSE(name.ends_with(".menus")) << name;
    // A tool still at work would have the test's folder in its arguments. That folder has a name
    // of its own for each test, so other programs don't match. The arguments in cmdline are
    // separated by null bytes, not line ends, so one getline reads them all.
    for (const auto& process : fs::directory_iterator("/proc")) {
      std::string command;
      std::getline(std::ifstream(process.path() / "cmdline"), command);
      EXPECT_EQ(command.find(folder_), std::string::npos) << command;
    }
  }
};

TEST_F(FailedDisc, SaysWhyBeforeAnythingIsMade) {
  struct Case {
    const char* reason;
    int error;
    std::function<void()> prepare;
    int createType = 0;
  };
  // The film is wrapped in two timelines, so its absence has to be noticed through a timeline
  // within a timeline.
  const std::string film = Film(100, 1, "it's gone.mkv"), title = Timeline(Timeline(film)),
                    other = Timeline(Film(50, 1));
  // Only removed now, because inserting it into a timeline is expected to succeed.
  fs::remove(film);
  // The cases run in the wide profile from SetUp, where 19 buttons are one too many. The last case
  // asks for burning while burner_ is empty.
  const Case cases[] = {
      {"it's gone.mkv is missing", deFilesMissing, [&] { AddTitle(title); }},
      {"no titles", deStructure, [] {}},
      {"100 titles", deStructure,
       [&] {
         for (int i = 0; i < 100; ++i) AddTitle(other);
       }},
      {"19 buttons", deStructure,
       [&] {
         AddPage(setter_->GetVMG()->GetMenuDomain(), 30, std::vector<Button>(19, {2, 1}));
         AddTitle(other);
       }},
      {"There is no drive", deBurn, [&] { AddTitle(other); }, 5},
  };
  for (const Case& c : cases) {
    // Without this the titles and pages of the case before would still be in the project.
    setter_->Reset();
    c.prepare();
    const DiscStatus status = Build("x", c.createType);
    EXPECT_EQ(status.state, tsFailed) << c.reason;
    EXPECT_EQ(status.error, c.error) << c.reason;
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr(c.reason));
    ExpectNothingLeft();
  }
  // The film was deleted above, so this is a project file that doesn't exist.
  EXPECT_FALSE(creator_->Load(film.c_str()));
}

TEST_F(FailedDisc, ATitleThatIsNotAsLongAsItsTimelineSaysIsNoDisc) {
  AddTitle(Timeline(Film(100, 1)));
  // It is told to be longer than it is.
  const std::string timeline = Timeline(Film(100, 1), 3000);
  const Owned<IAVImporter> importer(manager_->CreateImporterByFile(timeline.c_str()));
  auto* line = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  // The film lasts 1000 ms, but the timeline is told 3000. The lie can only come out once the
  // video is made, hence deVideo and not an error before the start.
  const SEItemAVInfo facts{3000, 320, 180, 1, 25, 48000, 1, 0};
  ASSERT_TRUE(line->TellMeItemAVInfo(0, &facts) && line->SaveToFile(timeline.c_str()));
  AddTitle(timeline);
  const DiscStatus status = Build("x");
  EXPECT_EQ(status.state, tsFailed);
  EXPECT_EQ(status.error, deVideo);
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr("Title 2 should last 3000 ms"));
  ExpectNothingLeft();
}

TEST_F(FailedDisc, CancellingEndsItWithinSeconds) {
  // An hour of picture, so that the job can't be finished before it is cancelled.
  const std::string picture = Picture(90, 720, 576);
  AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 1, 1}});
  AddTitle(Timeline(picture, 3600000));
  // Cancels once right after the start and once when the work has visibly begun. The waiting loop
  // also ends if the job stops by itself.
  for (const double percent : {0.0, 0.5}) {
    Start("x", 2);
    while (creator_->GetStatus()->state == tsRunning && creator_->GetStatus()->percent < percent)
      ::usleep(5000);
    // The state is read directly after Cancel, so Cancel may return only when the job has really
    // ended, and within 30 seconds.
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_TRUE(creator_->Cancel());
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
    EXPECT_EQ(creator_->GetStatus()->state, tsFailed);
    ExpectNothingLeft();
  }
}

TEST_F(FailedDisc, OneThatIsCancelledInItsLastMomentIsGoneToo) {
  AddTitle(Timeline(Film(100, 1)));
  // The job has already finished here. Cancel must still succeed and take away both the folder and
  // the image.
  ASSERT_EQ(Build("x", 2).state, tsFinished) << GetKavroException()->GetExceptionMsg();
  EXPECT_TRUE(creator_->Cancel());
  ExpectNothingLeft();
}

TEST_F(FailedDisc, LeftoversGoWhereNoOpenFileCanBeDeleted) {
  const std::string dead = Output() + "/.dead.part";
  fs::create_directories(dead);
  std::ofstream(dead + "/disc-in-progress.lock") << "";
  // The watch begins after the lock file has been written and closed, so the test's own closing is
  // not among the events. Without blocking, a read with no events fails at once instead of
  // hanging.
  const int watch = ::inotify_init1(IN_NONBLOCK);
  ::inotify_add_watch(watch, dead.c_str(), IN_CLOSE_WRITE | IN_DELETE);
  // The project has no title, so this build makes no disc, but leftovers must be cleared all the
  // same.
  Build("x");
  inotify_event events[16];
  ASSERT_GT(::read(watch, events, sizeof events), 0);
  ::close(watch);
  // The lock file has to be opened for writing and closed before anything is deleted: the first
  // event must be that closing, not a deletion.
  EXPECT_EQ(events[0].mask, IN_CLOSE_WRITE);
  ExpectNothingLeft();
}

TEST_F(FailedDisc, AButtonThatNoArrowReachesIsNoticed) {
  // The script's empty loop leaves the last argument, the control file, in its variable, and sed
  // turns each arrow in it to "1". Button 2 can then not be reached from button 1. The real spumux
  // runs afterwards, so only the arrows are wrong.
  AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 1, 1}, {2, 1, 1}});
  AddTitle(Timeline(Film(100, 1)));
  // A tool that leads all arrows to the first button.
  Replace("spumux", R"(for control; do :; done
sed -i -E 's/ (up|down|left|right)="[0-9]+"/ \1="1"/g' "$control"
PATH="${PATH#*:}" exec spumux "$@")");
  const DiscStatus status = Build("x");
  EXPECT_EQ(status.state, tsFailed);
  EXPECT_EQ(status.error, deStructure);
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr("can't be reached with the arrows"));
  ExpectNothingLeft();
}

// A limit on the size of files stands in for a full disk.
TEST_F(FailedDisc, AFullDiskIsNamedAndLeavesNothingBehind) {
  // Twenty seconds of film go well over the limit set below. The signal for that limit would end a
  // process, so it is ignored, which started programs inherit; their writes then fail with an
  // error, as on a full disk.
  const std::string film = Timeline(Film(100, 20)), mark = Picture(200, 720, 576);
  ::signal(SIGXFSZ, SIG_IGN);
  for (const bool inMenu : {false, true}) {
    setter_->Reset();
    ISetDiscTitle* title = AddTitle(film);
    if (inMenu) {
      // The menu takes the same long film as its video, so the limit strikes in spumux already,
      // before dvdauthor has its turn.
      ISetDiscMenuPGC* page = title->GetMenuDomain()->AddMenuPGC();
      page->SetMenuVideos("", film.c_str());
      page->SetHighlightPictures("", mark.c_str(), "", 0, 0, -1);
      page->AddButton()->SetRect(40, 40, 140, 100);
    }
    rlimit before;
    ::getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit is lowered. The hard one stays, so that the old value can be put back
    // after the build.
    const rlimit small{200000, before.rlim_max};
    ::setrlimit(RLIMIT_FSIZE, &small);
    const DiscStatus status = Build("x", 2);
    ::setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(status.state, tsFailed);
    EXPECT_EQ(status.error, inMenu ? deMenu : deStructure);
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(),
                HasSubstr(inMenu ? "spumux failed" : "dvdauthor failed"));
    ExpectNothingLeft();
  }
}

TEST_F(FailedDisc, NamesExecuteNothingAndReplaceNothing) {
  AddTitle(Timeline(Film(100, 1, "a 'b' \"c\" $(touch pwned) &amp; ü.mkv")));
  const std::string label = "../.$(touch pwned) `id` <\"Ü\"> 中文 and much more than 32 bytes";
  // What must become of the label: the leading "../." is gone, and so are the angle brackets and
  // double quotes, while the shell signs stay as plain characters.
  const std::string name = "$(touch pwned) `id` Ü 中文 and much more than 32 bytes";
  fs::create_directories(Output() + "/.mine.part/disc");  // the user's own
  fs::create_directories(Output() + "/.dead.part/disc");  // of a job that was killed
  // The lock file is what marks a folder as left over by a job. The folder above has none and must
  // be left alone.
  std::ofstream(Output() + "/.dead.part/disc-in-progress.lock") << "";
  std::ofstream(Output() + "/" + name + " (2).iso") << "kept";
  for (int i = 0; i < 2; ++i)
    ASSERT_EQ(Build(label, 2).state, tsFinished) << GetKavroException()->GetExceptionMsg();
  // The first build takes the plain name. For the second, " (2)" is out because an image of that
  // name exists, though no folder does, so both folder and image become " (3)".
  EXPECT_THAT(Names(Output()), UnorderedElementsAre(".mine.part", name, name + ".iso", name + " (2).iso",
                                                    name + " (3)", name + " (3).iso"));
  // Four bytes are the word "kept", so the user's file was not written over.
  EXPECT_EQ(fs::file_size(Output() + "/" + name + " (2).iso"), 4u);
  EXPECT_FALSE(fs::exists("pwned") || fs::exists(Path("pwned")) || fs::exists(Output() + "/pwned"));
}
