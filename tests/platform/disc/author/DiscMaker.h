/*
 * Gives disc tests a fixture that creates media, fills a project and runs the build. Film, Picture
 * and Timeline write files into a folder of the test's own; AddTitle and AddPage put them into the
 * project; Start saves the project, loads it again and starts the job, and Finish waits for its
 * end. SetProfile has to come before AddPage and Start, as it sets the height of the highlight
 * pictures and writes the profile that the settings name. The manager is shared by the tests of a
 * suite, while the creator and the folder are new for each test.
 */
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <QImage>
#include <QPainter>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IDVDCreator.h"
#include "platform/IProfile.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

// Fills a disc project as the program does, from small films and plain pictures, and has it built.
// Each film and page is one shade of grey, so that a player can tell them apart.
class CDiscMaker : public testing::Test {
 protected:
  // With the defaults, {2, 1} is code 2 with title 1, and {2, 1, 1} adds menu 1.
  struct Button {
    int code, title = 0, menu = 0, chapter = 0;
    QRect place = {};  // null: in rows
  };

  static void SetUpTestSuite() { manager_ = CreateAVManager(PROGRAM_DIR, nullptr); }
  static void TearDownTestSuite() { manager_->Release(); }

  void SetUp() override {
    KavroBased::make_dir(folder_.c_str());
    creator_.reset(static_cast<AVBased::IDVDCreator*>(manager_->CreateComponent("IDVDCreator")));
    ASSERT_TRUE(creator_);
    // The project and its setter are reached through the creator and aren't released by the
    // fixture; they are not to be used once creator_ is reset.
    project_ = static_cast<AVBased::IDiscProject*>(creator_->GetInterface("DiscCreatorProject"));
    setter_ = project_->GetProjectSetter();
  }
  void TearDown() override {
    ::setenv("PATH", path_.c_str(), 1);
    // The creator goes first, while the files it may be using are still there.
    creator_.reset();
    KavroBased::delete_dir(folder_.c_str());
  }

  std::string Path(const std::string& name) const { return folder_ + "/" + name; }
  std::string Output() const { return Path("output"); }

  // Returns what the command writes to its standard output. The exit status is not looked at, so
  // use Run where success matters.
  static std::string Read(const std::string& command) {
    std::string text;
    std::FILE* pipe = ::popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    ::pclose(pipe);
    return text;
  }
  // The assertion leaves only this function: the test is marked as failed, but the caller goes on.
  static void Run(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }

  // A script that is called instead of that program, until the test ends.
  void Replace(const std::string& program, const std::string& script) {
    const std::string file = Path("tools/" + program);
    KavroBased::make_dir(Path("tools").c_str());
    std::ofstream(file) << "#!/bin/sh\n" << script << '\n';
    // The script is called by name like a program, so it must be executable.
    std::filesystem::permissions(file, std::filesystem::perms::owner_all);
    ::setenv("PATH", (Path("tools") + ":" + path_).c_str(), 1);
  }

  // A timeline that plays a file, or `ms` of a picture, some times over.
  std::string Timeline(const std::string& source, unsigned ms = AVBased::toTheEnd, double rate = 25,
                       int times = 1) {
    // Items are appended one after the other, and InsertItem must return their positions, 0, 1, 2
    // and so on. The timeline is reached through the importer, which therefore has to live until
    // the file is saved.
    const Owned<AVBased::IAVImporter> importer(manager_->CreateImporterByName("Tesselin"));
    EXPECT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
    auto* timeline =
        static_cast<AVBased::ISimpleEditTimeLine*>(importer->GetInterface(AVBased::ISimpleEditTimeLineName));
    // Pictures are told from films by the ending of the name alone, so a picture must be called
    // .png here.
    const char* kind = source.ends_with(".png") ? "ImageImporter" : "";
    for (int i = 0; i < times; ++i)
      EXPECT_EQ(timeline->InsertItem(-1, source.c_str(), kind, 0, ms, 0, 0), i)
          << GetKavroException()->GetExceptionMsg();
    timeline->SetFrameRate(rate);
    // The counter is shared by the helpers that number their files, so names don't repeat within a
    // test.
    const std::string path = Path("timeline" + std::to_string(++files_) + ".qvl");
    EXPECT_TRUE(timeline->SaveToFile(path.c_str()));
    return path;
  }

  std::string Film(int light, double seconds, const std::string& name = "") {
    const std::string path = Path("film" + std::to_string(++files_) + ".mkv");
    // Three times two hex digits and the final null: a light of 100 gives "646464". This holds for
    // lights from 0 to 255.
    char grey[8];
    std::snprintf(grey, sizeof grey, "%02x%02x%02x", light, light, light);
    Run("ffmpeg -v error -f lavfi -i color=0x" + std::string(grey) + ":s=320x180:r=25:d=" +
        std::to_string(seconds) + " -f lavfi -i sine=r=48000:d=" + std::to_string(seconds) +
        " -c:v libx264 -preset ultrafast -c:a pcm_s16le " + path);
    if (name.empty()) return path;
    // The command passes through a shell, so ffmpeg writes to a plain name first. A name with
    // quotes or dollar signs is only given afterwards, by a rename that no shell sees.
    std::filesystem::rename(path, Path(name));
    return Path(name);
  }

  // Chapters are given in milliseconds; by default there is one, at the start.
  AVBased::ISetDiscTitle* AddTitle(const std::string& timeline, const std::vector<double>& chapters = {0}) {
    AVBased::ISetDiscTitle* title = setter_->AddTitle();
    title->GetTitlePGC()->SetQvlFile(timeline.c_str());
    for (const double ms : chapters) title->GetTitlePGC()->AddChapter(ms);
    return title;
  }

  std::string Picture(int light, int width, int height) {
    const std::string path = Path("picture" + std::to_string(++files_) + ".png");
    QImage picture(width, height, QImage::Format_ARGB32);
    picture.fill(QColor(light, light, light));
    EXPECT_TRUE(picture.save(QString::fromStdString(path)));
    return path;
  }

  AVBased::ISetDiscMenuPGC* AddPage(AVBased::ISetDiscMenu* menu, int light,
                                    const std::vector<Button>& buttons, int introLight = -1) {
    AVBased::ISetDiscMenuPGC* page = menu->AddMenuPGC();
    // A negative light means no intro. Otherwise the intro lasts 600 ms, half as long as the loop
    // of 1200, and has its own grey.
    const std::string intro = introLight < 0 ? "" : Timeline(Picture(introLight, 720, 540), 600);
    page->SetMenuVideos(intro.c_str(), Timeline(Picture(light, 720, 540), 1200).c_str());
    // The menu videos are drawn at 720x540, but the highlights have the height of the standard,
    // 576 or 480, and the button places are in these lines.
    QImage hover(720, height_, QImage::Format_ARGB32), down(hover.size(), hover.format());
    hover.fill(Qt::transparent);
    down.fill(Qt::transparent);
    QPainter frames(&hover), marks(&down);
    int number = 0;
    for (const Button& button : buttons) {
      // Six to a row: the eighth button has number 7 and lies at 150, 110.
      const QRect place =
          button.place.isNull() ? QRect(40 + number % 6 * 110, 40 + number / 6 * 70, 100, 60) : button.place;
      frames.setPen(QPen(QColor(255, 200, 0), 4));
      // Hover draws a frame near the edge and down a block in the middle, 40x20 for a button of
      // 100x60, so that the two states differ in place as well as in shape.
      frames.drawRect(place.adjusted(4, 4, -4, -4));
      marks.fillRect(place.adjusted(30, 20, -30, -20), QColor(255, 200, 0));
      AVBased::ISetDiscButton* to = page->AddButton();
      // Right and bottom are left plus width and top plus height, one more than QRect's own
      // right() and bottom() would give.
      to->SetRect(place.left(), place.top(), place.left() + place.width(), place.top() + place.height());
      to->SetAction(button.code, button.title, button.menu != 0, 0, button.menu, button.chapter);
      ++number;
    }
    const std::string over = Path("over" + std::to_string(++files_) + ".png"), pressed = over + ".down.png";
    EXPECT_TRUE(hover.save(QString::fromStdString(over)) && down.save(QString::fromStdString(pressed)));
    page->SetHighlightPictures("", over.c_str(), pressed.c_str(), 0, 0, -1);
    return page;
  }

  // "PAL" or "NTSC"
  void SetProfile(const std::string& standard, const std::string& aspect, int channels = 2) {
    const Owned<IProfile> profile(CreateProfile());
    ASSERT_TRUE(profile->Load((PROGRAM_DIR "/Profile/" + standard + ".xml").c_str()));
    // Starts from the program's own profile and changes just the aspect and the channels, so the
    // rest is what the program would use.
    profile->GetVideoParam()->SetAspect(aspect.c_str());
    profile->GetAudioParam()->SetChannels(channels);
    ASSERT_TRUE(profile->Save(Path("profile.xml").c_str()));
    height_ = standard == "PAL" ? 576 : 480;
  }

  // createType: 0 folder, 1 ISO image, 2 both; 3 to 6 burn as well. Returns the final state.
  AVBased::DiscStatus Build(const std::string& label, int createType = 0, int playback = 0) {
    Start(label, createType, playback);
    return Finish();
  }
  void Start(const std::string& label, int createType, int playback = 0) {
    setter_->GetSettings()->SetSettings(2, createType, playback, 0, 1, 8, 2, Output().c_str(),
                                        Path("profile.xml").c_str(), label.c_str(), burner_.c_str());
    // The job is built from the saved file and not from the objects in memory, so each build also
    // tests writing and reading the project. If a step fails, the later ones are skipped.
    ASSERT_TRUE(project_->SaveProjectFile(Path("project.xml").c_str()))
        << GetKavroException()->GetExceptionMsg();
    ASSERT_TRUE(creator_->Load(Path("project.xml").c_str())) << GetKavroException()->GetExceptionMsg();
    ASSERT_TRUE(creator_->Start());
  }
  AVBased::DiscStatus Finish() {
    // The status is copied on each round, so the caller keeps the final state even after the
    // creator is gone. There is no time limit: a job that never ends holds up the test.
    AVBased::DiscStatus status;
    while ((status = *creator_->GetStatus()).state == AVBased::tsRunning) ::usleep(20000);
    return status;
  }

  static inline AVBased::IAVManager* manager_ = nullptr;
  const std::string folder_ = KavroBased::CTmpFile("", "").GetFilePathName();
  // Taken before a test can change PATH. Replace puts the tools folder before this value, not
  // before the current one, so several replacements still add a single entry, and a script that
  // drops the first entry finds the real programs.
  const std::string path_ = std::getenv("PATH");
  // Empty unless a test names a drive, and handed to the settings in either case.
  std::string burner_;
  int files_ = 0, height_ = 576;
  Owned<AVBased::IDVDCreator> creator_;
  AVBased::IDiscProject* project_ = nullptr;
  AVBased::ISetDiscProject* setter_ = nullptr;
};
