/*
 * Presses the buttons that make discs and looks at what comes out: files in a folder, messages to
 * the user and signals. The first tests build a burning page around a project with a one-second
 * film, while the last one takes the whole main window and a simulated drive that is nothing but a
 * folder of files. A dialog that asks holds up the click that opened it, so the answers, given as
 * a User or as a function for Person::Uses, have to be ready before the click.
 */
#include "main/CBurning.h"

#include <QComboBox>
#include <QDir>
#include <QEventLoop>
#include <QLineEdit>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QToolButton>

#include "ProjectData/menu/CRZMenuText.h"
#include "main/RZMainWindow.h"
#include "platform/media/import/Clips.h"
#include "src/OutputWidget/User.h"
#include "src/walk/Person.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

// Members go in reverse order of their declaration: the page first, then the project it works on,
// then the services the project was given, and the output folder last.
struct Window : QWidget {
  Window() {
    project.output.SetOutputPath(folder.path());
    project.output.SetEnableISO(false);
    QEventLoop loop;
    // The import ends in its own time, so the loop waits for its signal. The connection has to be
    // there before the import starts, or the signal could pass unheard and exec() would not
    // return.
    QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                     &QEventLoop::quit);
    const std::string film = MakeClip("film.mp4", "-f lavfi -i testsrc2=size=320x240:rate=25:duration=1");
    project.sources.slot_ImportMediaFiles({QString::fromStdString(film)}, -1, -1);
    loop.exec();
    // An optional lets the page wait until here, so that it is built on a project that has its
    // film already.
    burning.emplace(this, services, project);
    show();
    burning->GetPage()->show();
  }
  // The tests read the results right after this, so they count on the click to return only when
  // the job and its dialogs are over.
  void Press() { burning->GetPage()->findChild<QToolButton*>("btnOutput")->click(); }
  // Hidden entries are listed too, so a temporary file left behind would fail the tests that
  // expect nothing but the disc.
  QStringList Made() const {
    return QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
  }

  const QTemporaryDir folder;
  CServices services{QCoreApplication::applicationDirPath()};
  CProject project{services, QCoreApplication::applicationDirPath()};
  std::optional<CBurning> burning;
};

TEST(Burning, OneButtonMakesADisc) {
  Window window;
  User user({User::Buttons::Ok});
  window.Press();
  EXPECT_THAT(user.said, ElementsAre("Output task complete"));
  EXPECT_THAT(window.Made(), ElementsAre("My DVD"));
  EXPECT_TRUE(QFile::exists(window.folder.filePath("My DVD/VIDEO_TS/VTS_01_1.VOB")));
}

TEST(Burning, TheComputerGoesOffAfterwardsIfThatWasTicked) {
  const QTemporaryDir programs;
  // The script comes first in PATH and writes its arguments to a file beside itself: called with
  // "poweroff", it leaves "poweroff\n" in systemctl.asked.
  const QString standIn = programs.filePath("systemctl");
  QFile script(standIn);
  ASSERT_TRUE(script.open(QIODevice::WriteOnly));
  script.write("#!/bin/sh\necho \"$@\" >\"$0.asked\"\n");
  script.close();
  // Without the right to execute, the search in PATH would pass over the script.
  script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
  const QByteArray path = qgetenv("PATH");
  qputenv("PATH", programs.path().toUtf8() + ":" + path);
  // Ends the test here if another systemctl would be found, for the job below would then turn off
  // the computer that runs the tests.
  ASSERT_EQ(QStandardPaths::findExecutable("systemctl"), standIn);

  Window window;
  bool quits = false;
  QObject::connect(&*window.burning, &CBurning::signal_Quit, [&] { quits = true; });
  const User user;
  // The box is ticked while the job's dialog is open, so the choice counts even when it is made
  // after the start.
  Person::Uses<VRZOutputProgressDlg>(
      [&] { window.Press(); },
      [](QDialog* job) { job->findChild<QAbstractButton*>("cbxShutDown")->click(); });
  // Put back before the checks, since the environment belongs to the whole process and a failed
  // ASSERT leaves the test at once.
  qputenv("PATH", path);
  EXPECT_THAT(user.said, IsEmpty()) << "nobody is there";
  EXPECT_THAT(window.Made(), ElementsAre("My DVD"));
  QFile asked(standIn + ".asked");
  ASSERT_TRUE(asked.open(QIODevice::ReadOnly));
  EXPECT_EQ(asked.readAll(), "poweroff\n");
  EXPECT_TRUE(quits);
}

// Every change is made and then taken back. The disc has to be out of date after the first step
// and current again after the second, so what counts is the content and not whether something was
// touched.
TEST(Burning, KnowsWhetherTheDiscHasTheProjectAsItIsNow) {
  Window window;
  const CBurning& burning = *window.burning;
  CProject& project = window.project;
  EXPECT_FALSE(burning.HasMadeDisc());
  {
    const User user({User::Buttons::Ok});
    window.Press();
  }
  ASSERT_TRUE(burning.HasMadeDisc());
  // Neither the form nor the place of the next disc is part of what the project shows, so the
  // finished one stays current.
  project.output.SetEnableISO(true);
  project.output.SetOutputPath("/");
  EXPECT_TRUE(burning.IsDiscUpToDate()) << "wherever the next one goes";

  CRZTitleItem* title = project.data.GetTitleItemByIndex(0);
  auto* film = dynamic_cast<CRZVideoItem*>(title->Child(0));
  auto* heading = dynamic_cast<CRZMenuText*>(
      project.menus.GetMainMenu()->GetVisibleElems(CRZMenuVisibleElem::e_Text).at(0));
  const QString words = heading->GetText();
  struct Case {
    const char* what;
    std::function<void(bool)> change;  // or back
  };
  for (const Case& c : std::initializer_list<Case>{
           {"a film",
            [&](bool on) {
              // The film itself is left alone here; the slot gets it together with a changed
              // clone, which is freed when the function ends.
              const std::unique_ptr<CRZVideoItem> edited(film->Clone());
              edited->SetMirror(on);
              project.sources.slot_videoEditDlg_accepted(film, edited.get());
            }},
           {"a text", [&](bool on) { heading->SetText(on ? "Summer" : words); }},
           {"the chapters",
            [&](bool on) {
              CRZChapterItem first, second;
              second.SetStartPoint(0.5);
              project.sources.slot_setTitleChapters(
                  title, on ? CRZChapterItemList_t{&first, &second} : CRZChapterItemList_t{&first});
            }},
           {"the standard", [&](bool on) { project.output.SetDVDOutputStandard(on ? e_NTSC : e_PAL); }},
           {"the shape", [&](bool on) { project.menus.slot_ChangeDVDRatio(on ? e_Ratio4x3 : e_Ratio16x9); }},
       }) {
    c.change(true);
    EXPECT_FALSE(burning.IsDiscUpToDate()) << c.what;
    c.change(false);
    EXPECT_TRUE(burning.IsDiscUpToDate()) << c.what;
  }
}

// A simulated drive with an empty DVD-RW.
class Writer {
 public:
  void PlugIn() const {
    ASSERT_TRUE(QDir().mkpath(path_));
    Write("disc.ini", "type=5\ncapacity=4707319808\n");
    Write("drive.ini", "name=Writer\ncapabilities=258048\nspeeds=4\n");
  }
  // Takes the tray's state and the written image along, so a drive that is plugged in again starts
  // empty.
  void Unplug() const { EXPECT_TRUE(QDir(path_).removeRecursively()); }
  // A file that isn't there counts as closed, so this can be asked before the first eject.
  bool IsOpen() const {
    QFile tray(path_ + "/tray");
    return tray.open(QIODevice::ReadOnly) && tray.readAll() == "open";
  }
  qint64 Written() const { return QFileInfo(path_ + "/disc.img").size(); }

 private:
  void Write(const char* name, const char* text) const {
    QFile file(path_ + "/" + name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
  }
  // Read when the object is made; the test environment sets the variable in its SetUp, which runs
  // before the tests.
  const QString path_ = qEnvironmentVariable("KAVRO_SIM_DRIVES") + "/writer";
};

TEST(Burning, AQuickBurnGoesOnAsTheUserWants) {
  using namespace Person;
  const QTemporaryDir folder;
  const QString image = folder.filePath("disc.iso");
  // With -f the tool follows links, so the image gets the file's content even if the folder holds
  // just a link to it.
  ASSERT_EQ(QProcess::execute("genisoimage", {"-quiet", "-f", "-o", image,
                                              QCoreApplication::applicationDirPath() + "/DefaultInfo.xml"}),
            0);

  RZMainWindow window{CreateProductPlatform()};
  window.run();
  Clicks(&window, "btnQucikburn");
  auto* quickBurn = Finds<VRZBurnSettingDlg>(&window, {});
  const auto* drives = quickBurn->findChild<QComboBox*>("cbxBurner");
  const Writer writer;
  writer.PlugIn();
  // The list of drives follows the folder with some delay, so each change is waited for.
  EXPECT_TRUE(Sees([=] { return drives->currentText() == "Writer"; }));
  writer.Unplug();
  EXPECT_TRUE(Sees([=] { return drives->count() == 0; }));
  writer.PlugIn();
  EXPECT_TRUE(Sees([=] { return drives->currentText() == "Writer"; }));
  Clicks(quickBurn, "btnEject");
  EXPECT_TRUE(Sees([&] { return writer.IsOpen(); }));

  quickBurn->findChild<QLineEdit*>("edtISO")->setText(image);
  quickBurn->findChild<QAbstractButton*>("rbtnISO")->setChecked(true);
  constexpr auto Ok = User::Buttons::Ok, Yes = User::Buttons::Yes, No = User::Buttons::No;
  // The size is compared after each burn, so the second one has to write the whole image again as
  // well.
  const auto burnAndThen = [&](const std::function<void(QDialog*)>& choose) {
    Uses<VRZBurnDiscFinishDlg>([&] { Clicks(quickBurn, "btnBurn"); }, choose);
    EXPECT_EQ(writer.Written(), QFileInfo(image).size());
  };
  // In the order of the questions: Ok for the first burn, Yes to erasing what it left on the disc,
  // Ok for the second burn, then No and Yes to leaving the program.
  User user({Ok, Yes, Ok, No, Yes});
  burnAndThen([](QDialog* next) { Clicks(next, "btnBurnAnother"); });
  EXPECT_TRUE(Sees([=] { return quickBurn->isVisible(); }));
  // The first click is answered with No, so the window and this dialog have to stay for the
  // second.
  burnAndThen([&](QDialog* next) {
    Clicks(next, "btnExit");
    EXPECT_TRUE(window.isVisible());
    Clicks(next, "btnExit");
  });
  EXPECT_FALSE(window.isVisible());
  const QString question = "Are you sure you want to exit?";
  EXPECT_THAT(user.said, ElementsAre("Output task complete", "there's old data in the disc,erase?",
                                     "Output task complete", question, question));
}

}  // namespace
