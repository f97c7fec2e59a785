/*
 * Tests burning a folder or an image straight to a disc, from the settings window through the
 * finish window to the list of drives. The fixture starts with an image of 3,000,000 bytes chosen;
 * Burn presses the button, the window checks source and drive, and a burner sent by its signal
 * lands in started. That burner belongs to the fixture, whose destructor checks that none is left.
 * Drives can be changed from the refresh hook, which is called while the disc is being checked.
 */
#include <gmock/gmock.h>

#include <QComboBox>
#include <QFile>
#include <QFileDialog>
#include <QLineEdit>
#include <QRadioButton>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>

#include "FakeBurners.h"
#include "KavroBased/service/Guard.h"
#include "OutputWidget/VRZBurnDiscFinishDlg.h"
#include "OutputWidget/VRZBurnSettingDlg.h"
#include "ProjectMgr/CBurnDeviceMonitor.h"
#include "User.h"
#include "src/walk/Person.h"

using namespace AVBased;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

constexpr auto Yes = User::Buttons::Yes, No = User::Buttons::No, Ok = User::Buttons::Ok,
               Cancel = User::Buttons::Cancel;

class QuickBurn : public testing::Test {
 protected:
  QuickBurn() {
    dialog.SetBurnerMgr(&burners);
    QObject::connect(&dialog, &VRZBurnSettingDlg::signal_StartBurnDisc,
                     [&](IBurnner* burner) { started.reset(burner); });
    WriteFile("disc.iso", 3'000'000);
    Choose("ISO", folder.filePath("disc.iso"));
  }
  ~QuickBurn() {
    // Members are destroyed only after this body, so without the reset the burner would still be
    // alive at the check.
    started.reset();
    EXPECT_EQ(burners.burner.alive, 0);
  }

  void WriteFile(const QString& name, qint64 size) const {
    QFile file(folder.filePath(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(size)) << name.toStdString();
  }
  void Choose(const char* source, const QString& path) {
    dialog.findChild<QLineEdit*>(QString("edt") + source)->setText(path);
    // setChecked emits no clicked signal, so an empty path can be chosen here without the file
    // dialog that a real click opens.
    dialog.findChild<QRadioButton*>(QString("rbtn") + source)->setChecked(true);
  }
  bool Burn() {
    started.reset();
    dialog.show();
    dialog.findChild<QToolButton*>("btnBurn")->click();
    EXPECT_EQ(dialog.isHidden(), started != nullptr);
    return started != nullptr;
  }

  const QTemporaryDir folder;
  FakeBurners burners;
  VRZBurnSettingDlg dialog;
  Owned<IBurnner> started;
};

// Each case gives the drive, the user's answers, the messages they must meet and the outcome. For
// the empty drive, Ok means another try: the request comes a second time, Cancel ends it, and the
// drive has been opened once for each request.
TEST_F(QuickBurn, NeverWritesADiscThatTheUserDidNotGiveForIt) {
  struct Case {
    const char* what;
    Drive drive;
    QList<User::Buttons::StandardButton> answers;
    QStringList said;
    bool burns;
    int ejected;
  };
  const char* const blankWanted = "disc is not empty,please insert a writable disc";
  const char* const discWanted = "No disc in burner,please insert a writable disc";
  const char* const eraseQuestion = "there's old data in the disc,erase?";
  // The last case has 3,000,000 bytes for an image of 3,000,000, and equal is already too small;
  // the size is checked before erasing is offered.
  const Case cases[] = {
      {"blank", {}, {}, {}, true, 0},
      {"used, erased when agreed", {.type = dtDVDRW, .blank = false}, {Yes}, {eraseQuestion}, true, 0},
      {"used, kept", {.type = dtDVDRW, .blank = false}, {No}, {eraseQuestion}, false, 0},
      {"used, for once", {.blank = false, .erases = {0}}, {Cancel}, {blankWanted}, false, 1},
      {"empty drive", {.type = dtNone}, {Ok, Cancel}, {discWanted, discWanted}, false, 2},
      {"a CD", {.type = dtCDRW}, {Cancel}, {discWanted}, false, 1},
      {"exactly full, and nothing is asked about erasing",
       {.type = dtDVDRW, .blank = false, .capacity = 3'000'000},
       {Ok},
       {"Insufficient disc space.\nISO file size:3.00 MB,disc size:3.00 MB\nPlease insert another disc."},
       false,
       0},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.what);
    burners.drives.clear();
    const Drive& drive = burners.Add(c.drive);
    User user(c.answers);
    EXPECT_EQ(Burn(), c.burns);
    EXPECT_EQ(user.said, c.said);
    EXPECT_EQ(drive.ejected, c.ejected);
  }

  const Drive& busy = burners.Add({.type = dtNone});
  burners.drives.erase(burners.drives.begin());
  // The drive also has no disc, but the error left by the refresh takes precedence: it is what the
  // user reads, and the drive isn't opened.
  burners.onRefresh = [] { Guard([] { Throw(e_FileOperation, "Another program writes"); }); };
  User user({Cancel});
  EXPECT_FALSE(Burn());
  EXPECT_THAT(user.said, ElementsAre("The burner can't be used.\nAnother program writes"));
  EXPECT_EQ(busy.ejected, 0);
}

TEST_F(QuickBurn, TakesWhatTheDriveDoesBestAndRemembersIt) {
  burners.Add({});
  WriteFile("VIDEO_TS.IFO", 10);
  Choose("DVDFloder", folder.path());
  ASSERT_TRUE(Burn());
  const FakeBurner::Log& job = burners.burner;
  EXPECT_EQ(job.source, folder.path().toStdString());
  // From erases 1, 2 comes 2, from records 3, 2, 1 comes 1, and from speeds 4, 8, 16 comes 8.
  EXPECT_EQ(std::tie(job.kind, job.label, job.erase, job.record, job.speed),
            std::make_tuple(3, "My DVD", 2, 1, 8));

  // Again, in a drive that has lost its speeds but one.
  VRZBurnDiscFinishDlg finish;
  finish.SetBurnerMgr(&burners);
  finish.SetBurnDiskInfo(dialog.GetBurnDiskInfo());
  QSignalSpy again(&finish, &VRZBurnDiscFinishDlg::signal_StartBurnDisc);
  // The remembered speed 8 is no longer on offer, so the repeat must take 2 and keep the rest.
  burners.drives[0]->speeds = {2};
  finish.show();
  QTest::mouseClick(finish.findChild<QLabel*>("lblBurnAgain"), Qt::LeftButton);
  EXPECT_EQ(finish.result(), QDialog::Accepted);
  // wait() counts only signals from now on, so the burner must come after the click has returned.
  ASSERT_TRUE(again.wait());
  // The spy merely stores the pointer; unreleased, the burner would fail the fixture's final
  // check.
  again[0][0].value<IBurnner*>()->Release();
  EXPECT_EQ(std::tie(job.kind, job.label, job.erase, job.record, job.speed),
            std::make_tuple(3, "My DVD", 2, 1, 2));

  burners.drives.clear();
  User user({Ok});
  finish.show();
  finish.findChild<QToolButton*>("btnBurnAgain")->click();
  EXPECT_THAT(user.said, ElementsAre("No Disc Burner founded"));
  EXPECT_TRUE(finish.isVisible());
  Person::Clicks(&finish, "btnReturn");
  EXPECT_FALSE(finish.isVisible());
  EXPECT_EQ(finish.result(), QDialog::Rejected);
}

TEST_F(QuickBurn, TakesWhatIsChosenByBrowse) {
  burners.Add({});
  WriteFile("VIDEO_TS.IFO", 10);
  Choose("ISO", "");
  // A kind of source that has none yet asks for it at once.
  const std::pair<const char*, QString> ways[] = {{"rbtnDVDFloder", folder.path()},
                                                  {"rbtnISO", folder.filePath("disc.iso")},
                                                  {"btnBrowseFloder", folder.path()},
                                                  {"btnBrowseISO", folder.filePath("disc.iso")}};
  for (const auto& [control, source] : ways) {
    dialog.show();
    Person::Uses<QFileDialog>([&] { Person::Clicks(&dialog, control); },
                              [&](QFileDialog* files) {
                                Person::Clicks(files, "fileNameEdit");
                                Person::Types(source + "\n");
                              });
    // The third way comes right after an image was chosen, so browsing for a folder must also
    // switch the kind of source.
    EXPECT_TRUE(Burn());
    EXPECT_EQ(burners.burner.source, source.toStdString());
  }
}

// GTK's file dialog, which can't be had here, compares endings letter by letter.
TEST_F(QuickBurn, OffersImagesWhoseNamesAreInCapitalLetters) {
  dialog.show();
  Person::Uses<QFileDialog>([&] { Person::Clicks(&dialog, "btnBrowseISO"); },
                            [](QFileDialog* files) {
                              EXPECT_EQ(files->nameFilters(), QStringList("ISO file(*.iso *.ISO)"));
                              files->reject();
                            });
}

TEST_F(QuickBurn, TheTipOfTheLabelLeavesThePointerFree) {
  dialog.show();
  Person::PressesForTip(&dialog, "btnDVDLableTip");
}

TEST_F(QuickBurn, SaysWhatIsWrongWithTheSource) {
  // Enough room for either large file, so that a refusal comes from the limit on the image:
  // 8,500,000,000 bytes pass and one more does not.
  burners.Add({.capacity = 9e9});
  WriteFile("largest.iso", 8'500'000'000);
  WriteFile("larger.iso", 8'500'000'001);
  const auto complaint = [&](const char* source, const QString& path, const QString& label = "My DVD") {
    Choose(source, path);
    dialog.findChild<QLineEdit*>("edtDiscLabel")->setText(label);
    User user({Ok});
    EXPECT_FALSE(Burn());
    return user.said.value(0).toStdString();
  };
  EXPECT_EQ(complaint("DVDFloder", ""), "Please select a valid DVD floder");
  EXPECT_EQ(complaint("DVDFloder", folder.filePath("disc.iso")), "Please select a valid DVD floder");
  EXPECT_EQ(complaint("DVDFloder", folder.path(), ""), "DVD label can not be empty");
  EXPECT_EQ(complaint("ISO", folder.filePath("none.iso")), "Please select a valid ISO File");
  EXPECT_EQ(complaint("ISO", folder.filePath("larger.iso")),
            "Invalid ISO file\nISO file size:8.50 GB,larger than DVD 9 standard.");
  Choose("ISO", folder.filePath("largest.iso"));
  EXPECT_TRUE(Burn());
  burners.burner.accepts = false;
  EXPECT_EQ(complaint("ISO", folder.filePath("disc.iso")), "Invalid ISO file.");
}

// The link leads from VIDEO_TS back to the folder above it. The sum is 3,000,000 for disc.iso plus
// 500 for the hidden file, each counted once.
TEST_F(QuickBurn, CountsFoldersThatLeadInACircleOnce) {
  QDir(folder.path()).mkdir("VIDEO_TS");
  WriteFile("VIDEO_TS/.hidden", 500);
  QFile::link(folder.path(), folder.filePath("VIDEO_TS/up"));
  CRZBurnDiscInfo job;
  job.SetDVDFloderPath(folder.path());
  EXPECT_EQ(job.calcBurnFileSize(), 3'000'500);
}

TEST_F(QuickBurn, DrivesComeAndGoButNotWhileADiscIsChecked) {
  const auto* box = dialog.findChild<QComboBox*>("cbxBurner");
  CBurnDeviceMonitor monitor;
  QObject::connect(&monitor, &CBurnDeviceMonitor::signal_BurnDeviceChanged, &dialog,
                   &VRZBurnSettingDlg::slot_BurnDeviceChanged);
  burners.Add({.path = "/dev/sr0"});
  dialog.show();
  burners.Add({.path = "/dev/sr1"});
  Person::Clicks(&dialog, "btnRefreshBurner");
  EXPECT_EQ(box->count(), 2);
  dialog.findChild<QComboBox*>("cbxBurner")->setCurrentIndex(1);
  ComesBackFromTheTaskBar(&dialog);
  EXPECT_EQ(box->currentIndex(), 1);
  Person::Clicks(&dialog, "btnHide");
  EXPECT_FALSE(dialog.isVisible());
  dialog.show();
  EXPECT_EQ(box->currentIndex(), 1) << "another disc is burned in the same drive";
  dialog.findChild<QComboBox*>("cbxBurner")->setCurrentIndex(0);

  // The first is unplugged while its disc is read, and a third one comes: the next one is tried.
  int rowsMeanwhile = 0;
  burners.onRefresh = [&] {
    // True for the first disc check only. Once sr0 is gone, the list starts with sr1 and the next
    // check goes to the other branch, which sees one row: sr0 has been taken out, while sr2 is not
    // in the box yet.
    if (burners.drives.size() == 2 && burners.drives[0]->path == "/dev/sr0") {
      // Comes before the erase, while index 0 is still sr0; afterwards sr2 is at index 1.
      // RefreshDevice then finds no sr0 and returns null.
      monitor.HandleDeviceChange(burners.GetDevice(0), dcRemoved);
      burners.drives.erase(burners.drives.begin());
      burners.Add({.path = "/dev/sr2"});
      monitor.HandleDeviceChange(burners.GetDevice(1), dcAdded);
    } else {
      rowsMeanwhile = box->count();
    }
  };
  User user;
  EXPECT_TRUE(Burn());
  EXPECT_EQ(rowsMeanwhile, 1);
  EXPECT_EQ(dialog.GetBurnDiskInfo()->GetBurnerPath(), "/dev/sr1");
  EXPECT_EQ(box->count(), 2);
  EXPECT_EQ(box->itemText(1), "/dev/sr2");
  EXPECT_THAT(user.said, IsEmpty());
}

TEST_F(QuickBurn, EscapeLeavesTheWaitForADriveAlone) {
  burners.Add({});
  bool waits = false;
  // A blocking connection deadlocks within one thread, so this relies on the refresh running
  // outside the window's thread. It also holds the refresh up until the key has been tried, so the
  // notice can't have closed because the wait was over.
  burners.onRefresh = [&] {
    QMetaObject::invokeMethod(
        &dialog,
        [&] {
          QWidget* notice = QApplication::activeModalWidget();
          QTest::keyClick(notice, Qt::Key_Escape);
          waits = notice->isVisible();
        },
        Qt::BlockingQueuedConnection);
  };
  EXPECT_TRUE(Burn());
  EXPECT_TRUE(waits);
}

TEST(Burners, TheListStaysWithoutAManagerToAsk) {
  FakeBurners burners;
  burners.Add({});
  BurnerDevices devices;
  refreshBurnerDevice(&burners, devices);
  // A null manager leaves the list as it was instead of emptying it.
  refreshBurnerDevice(nullptr, devices);
  EXPECT_EQ(devices.size(), 1u);
}

TEST(Burners, EveryDeviceIsReleased) {
  // The counter is static and outlives a single test, so only the difference counts.
  const int before = FakeDevice::alive;
  {
    FakeBurners burners;
    burners.Add({});
    VRZBurnSettingDlg dialog;
    dialog.SetBurnerMgr(&burners);
    dialog.show();
    CBurnDeviceMonitor monitor;
    // No event loop runs after this, so a device held for the undelivered change has to be freed
    // when the scope ends.
    monitor.HandleDeviceChange(burners.GetDevice(0), dcRemoved);  // never delivered
  }
  EXPECT_EQ(FakeDevice::alive, before);
}

}  // namespace
