/*
 * Tests the page where the user chooses what to make and where, with fake burners, a temporary
 * folder and a disc size set by the test. The page asks for durations by signal, and the fixture
 * answers so that the estimate comes to the size in bytes. Pressing the output button runs the
 * checks; as the output manager has no project, a press that passes them all ends in a "Bad
 * pointer" message instead of a disc. Hears() removes that message, so an empty list means that no
 * check objected.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QRadioButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QToolButton>
#include <QWheelEvent>
#include <cerrno>
#include <limits>

#include "FakeBurners.h"
#include "OrdinaryRights.h"
#include "OutputWidget/VRZOutputSettingPageWidget.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "QtBased/DevUtils/Paths.h"
#include "User.h"
#include "src/Browser.h"
#include "src/walk/Person.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// The largest position lseek() below accepts. It starts at the highest value, so other tests
// aren't affected.
off_t largestFile = std::numeric_limits<off_t>::max();

}  // namespace

// As on a disk whose files have a limit.
extern "C" off_t lseek(int file, off_t to, int from) noexcept {
  // This definition takes the place of the C library's for the test program. Just absolute
  // positions beyond the limit fail, the way a file system reports them; the rest goes straight to
  // the kernel, because calling lseek() here would call this function again.
  if (from != SEEK_SET || to <= largestFile) return ::syscall(SYS_lseek, file, to, from);
  errno = EINVAL;
  return -1;
}

namespace {

constexpr auto Yes = User::Buttons::Yes, No = User::Buttons::No, Ok = User::Buttons::Ok;

class BurnPage : public testing::Test {
 protected:
  BurnPage() {
    // The choices are made before the page gets the manager, so that it has them to show.
    output.SetOutputPath(folder.path());
    output.SetOutputBitRate(8000);
    output.SetEnableDisc(false);
    output.SetEnableISO(false);
    output.SetEnableDVDFloder(true);
    page.SetBurnerMgr(&burners);
    page.SetOutputMgr(&output);
    // 8000 kbit/s is 1e6 bytes a second, so bytes / 1e6 is the duration wanted. Films take three
    // quarters and menus one: 8.5e9 bytes become 6375 s and 2125 s. Another bit rate would need
    // another divisor.
    QObject::connect(&page, &VRZOutputSettingPageWidget::signal_QuerySourceDuration,
                     [this](CBaseTime& time) { time = bytes * 0.75 / 1e6; });
    QObject::connect(&page, &VRZOutputSettingPageWidget::signal_QueryMenuDuration,
                     [this](CBaseTime& time) { time = bytes * 0.25 / 1e6; });
    page.show();
  }

  template <class T>
  T* Control(const char* name) {
    return page.findChild<T*>(name);
  }
  void Press() { Control<QToolButton>("btnOutput")->click(); }

  // Once all checks are passed, the output manager complains that it has no project. Until then this is what
  // the user hears.
  std::vector<std::string> Hears(QList<User::Buttons::StandardButton> answers = {}) {
    // The added Ok closes the last message, be it a refusal or the "Bad pointer" after all checks.
    // The answers passed in are for the questions before it.
    User user(answers << Ok);
    Press();
    std::vector<std::string> texts;
    for (const QString& text : user.said)
      if (text != "Bad pointer") texts.push_back(text.toStdString());
    return texts;
  }

  const QTemporaryDir folder;
  FakeBurners burners;
  CRZOutputMgr output;
  VRZOutputSettingPageWidget page;
  double bytes = 1e6;  // how large the disc will be
};

TEST_F(BurnPage, ShowsAndKeepsTheChoices) {
  EXPECT_TRUE(Control<QCheckBox>("cbxFloder")->isChecked());
  EXPECT_EQ(Control<QComboBox>("cbxOutputQuality")->currentText(), "8 Mbps");
  Control<QRadioButton>("rbtnNTSC")->setChecked(true);
  Control<QRadioButton>("rbtnFive")->setChecked(true);
  Control<QCheckBox>("cbxFloder")->setChecked(false);
  EXPECT_EQ(output.GetDVDOutputStandard(), e_NTSC);
  // "Five" stands for 5.1 sound, which has six channels.
  EXPECT_EQ(output.GetAudioChannels(), 6);
  // Disc, image and folder are all off now.
  EXPECT_FALSE(Control<QToolButton>("btnOutput")->isEnabled()) << "there is nothing to make";
  Control<QCheckBox>("cbxISO")->setChecked(true);
  EXPECT_EQ(output.GetDVDCreateType(), e_CreateISO);
  EXPECT_TRUE(Control<QToolButton>("btnOutput")->isEnabled());
}

TEST_F(BurnPage, WritesWhereBrowseLedAndShowsThatFolder) {
  const QString chosen = folder.filePath("Discs");
  QDir().mkdir(chosen);
  Person::Uses<QFileDialog>([&] { Person::Clicks(&page, "btnBrowse"); },
                            [&](QFileDialog* folders) {
                              Person::Clicks(folders, "fileNameEdit");
                              // The line break confirms the file dialog, as Enter would.
                              Person::Types(chosen + "\n");
                            });
  EXPECT_EQ(output.GetOutputPath(), chosen);
  EXPECT_EQ(Control<QLineEdit>("edtOutputPath")->text(), chosen);
  Browser browser;
  Person::Clicks(&page, "btnOpenPath");
  EXPECT_THAT(browser.pages, ElementsAre(QUrl::fromLocalFile(chosen)));
}

TEST_F(BurnPage, BeginsOnlyWhereThereIsRoom) {
  const auto tooLarge = StartsWith("Estimate output size larger than the DVD9 standard");
  EXPECT_THAT(Hears(), ElementsAre());
  // Exactly 8.5e9 bytes still pass without a question; the first size tried beyond that asks.
  bytes = 8'500'000'000;
  EXPECT_THAT(Hears(), ElementsAre());
  bytes += 2;
  {
    // After No there must be one message and no more. A "Bad pointer" as the second would show
    // that the output had gone on.
    User user({No});
    Press();
    EXPECT_EQ(user.said.size(), 1);
  }
  EXPECT_THAT(Hears({Yes}), ElementsAre(tooLarge));

  // A folder fits, an image beside it doesn't.
  bytes = 0.8 * static_cast<double>(getPathDiskFreeSpace(folder.path().toUtf8()));
  // On a disk with much free space, 80% of it is more than a DVD9 holds, so that question comes
  // too and needs a Yes. The number of answers follows from this, and so does the number of
  // messages expected.
  const QList<User::Buttons::StandardButton> agrees(bytes > 8.5e9 ? 1 : 0, Yes);
  EXPECT_EQ(Hears(agrees).size(), static_cast<size_t>(agrees.size()));
  // Folder and image together need 160% of the free space.
  Control<QCheckBox>("cbxISO")->setChecked(true);
  EXPECT_THAT(Hears(agrees).back(), StartsWith("The remaining space of the disk is not enough"));

  output.SetOutputPath(folder.filePath("gone"));
  EXPECT_THAT(Hears(), ElementsAre("Output Path provided does not exist."));
}

TEST_F(BurnPage, AsksBeforeAnImageThatIsTooLargeForOneFile) {
  // The limit is global, so it is put back when the test ends, however it ends.
  const auto limited = qScopeGuard([before = largestFile] { largestFile = before; });
  largestFile = 2'000'000;
  bytes = 2'000'001;
  EXPECT_THAT(Hears(), ElementsAre()) << "the folder has many files";
  Control<QCheckBox>("cbxISO")->setChecked(true);
  // The image is one byte over the limit. A megabyte is a million bytes here, hence 2.00 MB; the
  // exact limit passes below.
  EXPECT_THAT(Hears({Yes}), ElementsAre(HasSubstr("can't be larger than 2.00 MB")));
  bytes = 2'000'000;
  EXPECT_THAT(Hears(), ElementsAre());
}

TEST_F(BurnPage, RefusesAFolderWhoseFilesCannotBeChanged) {
  // Root may write files whatever their mode, so the refusal can't be seen with root's rights.
  const OrdinaryRights asAUser;
  // Takes the write permission from new files: 0666 becomes 0444. A file can still be created and
  // filled, but not opened again for writing. The mask belongs to the whole process, so it is put
  // back right after the check.
  const mode_t before = ::umask(0222);  // whoever makes a file there may write it once
  EXPECT_THAT(Hears(), ElementsAre(HasSubstr("choose a folder on this computer")));
  ::umask(before);
  EXPECT_THAT(Hears(), ElementsAre());
  // Neither the refused check nor the passed one may leave a trial file behind, not even a hidden
  // one.
  EXPECT_TRUE(QDir(folder.path()).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
}

TEST_F(BurnPage, TakesTheDriveWhoseDiscWasChecked) {
  auto* target = Control<QCheckBox>("cbxDisc");
  target->setChecked(true);
  EXPECT_FALSE(target->isEnabled());
  Hears();
  // The box is ticked but disabled, so the wish for a disc is dropped.
  EXPECT_FALSE(output.GetEnableDisc()) << "without a drive a folder is made";

  burners.Add({.path = "/dev/sr0"});
  const Drive& second = burners.Add({.path = "/dev/sr1", .capacity = 1e6});
  Person::Clicks(&page, "btnRefresh");
  EXPECT_TRUE(target->isEnabled());
  Control<QComboBox>("cbxBurner")->setCurrentIndex(1);
  Person::Clicks(&page, "btnEject");
  EXPECT_EQ(second.ejected, 1);
  ComesBackFromTheTaskBar(&page);
  page.hide();  // for another look at the preview
  page.show();
  // The disc holds exactly what the estimate needs, so both print as 1000.00 KB, and the user is
  // still asked. Reaching this drive also proves that the choice outlived the return from the task
  // bar and the hiding.
  EXPECT_THAT(Hears({Yes}), ElementsAre(HasSubstr("output size:1000.00 KB,disc size:1000.00 KB")));
  EXPECT_TRUE(output.GetEnableDisc());
  EXPECT_EQ(output.GetCDRomPath(), "/dev/sr1");

  // The chosen drive is unplugged while the page is hidden; on showing, the choice falls to the
  // one that is left.
  page.hide();
  burners.drives.pop_back();
  page.show();
  EXPECT_EQ(Control<QComboBox>("cbxBurner")->currentText(), "/dev/sr0");
}

TEST_F(BurnPage, KeepsTheDriveWhileItsDiscIsChecked) {
  burners.Add({.path = "/dev/sr0"});
  burners.Add({.path = "/dev/sr1", .type = AVBased::dtDVDRW, .blank = false});
  // Showing the page again makes it list the drives added since the constructor showed it.
  page.hide();
  page.show();
  Control<QCheckBox>("cbxDisc")->setChecked(true);
  Control<QComboBox>("cbxBurner")->setCurrentIndex(1);
  // The window was minimised, and comes back while the drive is waited for.
  burners.onRefresh = [&] {
    // Blocks the calling thread until the page's thread has done this, so the refresh must run in
    // another thread and the page must go on handling events meanwhile. On the same thread it
    // would be a deadlock.
    QMetaObject::invokeMethod(
        &page, [&] { page.hide(), page.show(); }, Qt::BlockingQueuedConnection);
  };
  EXPECT_THAT(Hears({Yes}), ElementsAre(HasSubstr("erase?")));
  EXPECT_EQ(output.GetCDRomPath(), "/dev/sr1");
  EXPECT_EQ(Control<QComboBox>("cbxBurner")->itemData(0), "/dev/sr0");
  // Hiding and showing fills the list anew in the middle of the check; the second drive must still
  // be the chosen one.
  EXPECT_EQ(Control<QComboBox>("cbxBurner")->currentIndex(), 1);
}

TEST_F(BurnPage, ScrollsWithoutChoosingAnotherDrive) {
  burners.Add({.path = "/dev/sr0"});
  burners.Add({.path = "/dev/sr1"});
  page.hide();
  // Too low for all settings, so there is something to scroll. The layout follows through the
  // event loop, hence the wait for the bar's range.
  page.resize(page.width(), 300);
  page.show();
  const QScrollBar* bar = Control<QScrollArea>("scrSettings")->verticalScrollBar();
  EXPECT_TRUE(Person::Sees([=] { return bar->maximum() > 0; }));
  auto* box = Control<QComboBox>("cbxBurner");
  const QPoint place = box->rect().center();
  // An angle of -120 is one notch of the wheel downwards. Over a list with two drives it could
  // also choose the second.
  QWheelEvent turn(place, box->mapToGlobal(place), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
  QSpontaneKeyEvent::setSpontaneous(&turn);  // else it goes to the list alone
  qApp->notify(box, &turn);
  EXPECT_EQ(box->currentIndex(), 0);
  EXPECT_GT(bar->value(), 0);
}

TEST_F(BurnPage, AProjectThatCannotBeHandedOverStartsNothing) {
  // Watches the signal that announces the output. It must not come once the manager has refused
  // the project.
  QSignalSpy started(&page, &VRZOutputSettingPageWidget::signal_StartOutputProject);
  User user({Ok});
  Press();
  EXPECT_THAT(user.said, ElementsAre("Bad pointer"));
  EXPECT_EQ(started.count(), 0);
}

}  // namespace
