/*
 * Burns a one-second DVD film onto simulated drives and checks both the state that is reported and
 * the bytes that end up on the disc. A drive is a folder: drive.ini describes the writer, disc.ini
 * and disc.img the disc in it. The film, its folder and its image are made once for the suite,
 * while the drive is made anew for each test. Most tests put in a disc, let Burn go from scan to
 * final state, and then read disc.img to see whether old content survived.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/IBurnnerMgr.h"
#include "platform/IDVDCreator.h"
#include "platform/Owned.h"

using namespace AVBased;
namespace fs = std::filesystem;

namespace {

// The waiting loops go on while the state is below aborted, so the order of these numbers matters:
// from 3 on, a burn is over.
enum State { aborted = 3, failed = 4, finished = 5 };
// In bytes: 2298496 sectors of 2048 bytes, and 100 sectors or 204800 bytes, which is too little
// for the film.
constexpr double dvd = 4707319808, tiny = 100 * 2048;

// A failed ASSERT leaves only this function. The caller goes on, though the test is marked as
// failed.
void Shell(const std::string& command) { ASSERT_EQ(std::system(command.c_str()), 0) << command; }

// A file that can't be opened gives an empty string, just as an empty file does.
std::string Content(const fs::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

// Discs are written on drives that live in files.
class Burning : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // Only the name of the temporary file is kept; the object itself is gone after this statement,
    // and a folder is made under that name.
    folder_ = KavroBased::CTmpFile("", ".drives").GetFilePathName();
    fs::create_directories(folder_ + "/drives");
    ::setenv("KAVRO_SIM_DRIVES", (folder_ + "/drives").c_str(), 1);
    manager_ = CreateAVManager(PROGRAM_DIR, nullptr);
    Shell("ffmpeg -v error -f lavfi -i testsrc=d=1:s=352x288:r=25 -f lavfi -i sine=d=1 -target pal-dvd '" +
          folder_ + "/film.mpg'");
    // dvdauthor has to run twice: the first run adds the title set, the second, with -T, writes
    // the disc's table of contents over what is there.
    Shell("VIDEO_FORMAT=PAL dvdauthor -o '" + folder_ + "/disc' -t '" + folder_ +
          "/film.mpg' 2>/dev/null && "
          "VIDEO_FORMAT=PAL dvdauthor -o '" +
          folder_ + "/disc' -T 2>/dev/null");
    Shell("genisoimage -quiet -dvd-video -V Film -o '" + folder_ + "/film.iso' '" + folder_ + "/disc'");
  }
  static void TearDownTestSuite() {
    manager_->Release();
    KavroBased::delete_dir(folder_.c_str());
  }

  void SetUp() override {
    creator_.reset(static_cast<IDVDCreator*>(manager_->CreateComponent("IDVDCreator")));
    burnners_ = static_cast<IBurnnerMgr*>(creator_->GetInterface("DiscBurn"));
    // Removes what is left of the drive, its disc and its log, so that a test starts with no
    // disc.ini and thus with no disc.
    KavroBased::delete_dir(drive_.c_str());
    fs::create_directories(drive_);
    Drive("");
  }
  void TearDown() override { KavroBased::delete_dir(drive_.c_str()); }

  // Writes drive.ini from the start, so settings from an earlier call are lost unless they are
  // given again.
  void Drive(const std::string& more) {
    // All kinds of DVD can be written.
    std::ofstream(drive_ + "/drive.ini") << "name=Simulated Writer\ncapabilities=258048\nspeeds=4,8,16\n"
                                         << more;
  }
  // Puts in another disc. Empty content means a blank one, which has no disc.img at all. As
  // disc.ini is written anew, lines that a test appended to it, such as unreadable=1, vanish too.
  void Disc(int type, double capacity = dvd, const std::string& content = "") {
    // As a double the capacity would be printed as 4.70732e+09; the cast keeps all its digits.
    std::ofstream(drive_ + "/disc.ini")
        << "type=" << type << "\ncapacity=" << static_cast<long long>(capacity) << "\n";
    fs::remove(drive_ + "/disc.img");
    if (!content.empty()) std::ofstream(drive_ + "/disc.img") << content;
  }

  // As the program does: look at the disc, then burn. `meanwhile` happens between the two.
  BurnState Burn(
      int kind, int erase = 2, const std::function<void()>& meanwhile = [] {}) {
    // Scanning only finds the drives; the disc is read by RefreshDevice, so both are needed before
    // a burnner is made.
    burnners_->RescanDevices();
    EXPECT_TRUE(burnners_->RefreshDevice(drive_.c_str())) << GetKavroException()->GetExceptionMsg();
    const Owned<IBurnner> burnner(burnners_->CreateBurnner(drive_.c_str()));
    const std::string folder = source_ + "/disc", iso = source_ + "/film.iso";
    // Kind 2 burns the image and kind 3 the folder. Both paths are filled in, so one call serves
    // either kind.
    BurnSetupInfo info{kind, folder.c_str(), iso.c_str(), "Film", erase, 1, 8};
    EXPECT_TRUE(burnner->Setup(&info)) << GetKavroException()->GetExceptionMsg();
    // Setup has accepted the job by now, but nothing has started. Whatever changes here must be
    // noticed by the burn itself.
    meanwhile();
    EXPECT_TRUE(burnner->Start());
    while (burnner->GetState()->state < aborted) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    // Returns a copy, as the burnner is released when this function ends.
    return *burnner->GetState();
  }

  static inline std::string folder_;
  static inline IAVManager* manager_ = nullptr;
  // Initialised for each test object, thus after SetUpTestSuite has filled folder_. A static
  // member would still see it empty.
  const std::string drive_ = folder_ + "/drives/writer";
  std::string source_ = folder_;  // holds what is burned
  Owned<IDVDCreator> creator_;
  IBurnnerMgr* burnners_ = nullptr;
};

TEST_F(Burning, WritesEveryKindOfDiscAndErasesOnlyWhatCanBeErased) {
  struct Case {
    DiscType type;
    bool used;
    int state, error;
  };
  // Used write-once discs fail with deErase, while used rewritable ones are erased and written. A
  // CD or an empty drive fails with deBurn even though nothing had to be erased.
  const Case cases[] = {
      {dtDVDR, false, finished, 0},      {dtDVDR, true, failed, deErase},
      {dtDVDRW, false, finished, 0},     {dtDVDRW, true, finished, 0},
      {dtDVDPlusR, false, finished, 0},  {dtDVDPlusR, true, failed, deErase},
      {dtDVDPlusRW, false, finished, 0}, {dtDVDPlusRW, true, finished, 0},
      {dtDVDRDL, false, finished, 0},    {dtDVDPlusRDL, false, finished, 0},
      {dtCDR, false, failed, deBurn},    {dtNone, false, failed, deBurn},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE("disc type " + std::to_string(c.type) + (c.used ? ", used" : ", blank"));
    Disc(c.type, dvd, c.used ? "old photos" : "");
    const BurnState state = Burn(2);
    EXPECT_EQ(state.state, c.state);
    EXPECT_EQ(state.error, c.error);
    if (c.state == finished) {
      // Compares inside EXPECT_TRUE, so that a mismatch doesn't print two whole images.
      EXPECT_TRUE(Content(drive_ + "/disc.img") == Content(folder_ + "/film.iso"));
    }
    if (c.used && c.state == failed) {
      EXPECT_EQ(Content(drive_ + "/disc.img"), "old photos");
    }
  }
}

TEST_F(Burning, AFolderBecomesTheDiscThatItsImageWouldBe) {
  // The folder may be named by its root or by its VIDEO_TS; in both cases the files must lie under
  // /VIDEO_TS on the disc.
  for (const std::string inside : {"", "/VIDEO_TS"}) {
    Disc(dtDVDR);
    const Owned<IBurnner> burnner(burnners_->CreateBurnner(drive_.c_str()));
    const std::string folder = folder_ + "/disc" + inside;
    BurnSetupInfo info{3, folder.c_str(), "", "Film", 0, 1, 8};
    ASSERT_TRUE(burnner->Setup(&info)) << GetKavroException()->GetExceptionMsg();
    ASSERT_TRUE(burnner->Start());
    while (burnner->GetState()->state < aborted) std::this_thread::sleep_for(std::chrono::milliseconds(5));
    ASSERT_EQ(burnner->GetState()->state, finished);
    // The length keeps the two lists apart: list0 for the root and list9 for "/VIDEO_TS".
    const std::string list = folder_ + "/list" + std::to_string(inside.size());
    Shell("isoinfo -f -i '" + drive_ + "/disc.img' > '" + list + "'");
    EXPECT_THAT(Content(list), testing::HasSubstr("/VIDEO_TS/VTS_01_1.VOB"));
    // The shell returns the status of cmp, the last command of the pipe, so a file that is missing
    // or cut short in the image fails here as well. The ;1 is the version number that ISO 9660
    // adds to names.
    Shell("isoinfo -i '" + drive_ + "/disc.img' -x '/VIDEO_TS/VTS_01_1.VOB;1' | cmp - '" + folder_ +
          "/disc/VIDEO_TS/VTS_01_1.VOB'");
  }
}

TEST_F(Burning, NothingIsErasedThatNobodyAgreedTo) {
  Disc(dtDVDRW, dvd, "the disc that was asked about");
  EXPECT_EQ(Burn(2, 0).error, deErase) << "erasing was not wanted";
  // The disc is swapped after Setup. Consent was given for the first disc only, so the second must
  // keep its content.
  EXPECT_EQ(Burn(2, 2, [&] { Disc(dtDVDRW, dvd, "another disc"); }).error, deErase);
  EXPECT_EQ(Content(drive_ + "/disc.img"), "another disc");
  // Appended, so type and capacity stay as they were and only the reading fails.
  std::ofstream(drive_ + "/disc.ini", std::ios::app) << "unreadable=1\n";
  EXPECT_EQ(Burn(2).error, deErase) << "nothing tells that it is still the same";
  Disc(dtDVDRW, tiny, "too small anyway");
  // The capacity has to be checked before erasing, or the old content would be lost for a burn
  // that can't succeed.
  EXPECT_EQ(Burn(2).error, deBurn);
  EXPECT_EQ(Content(drive_ + "/disc.img"), "too small anyway");
}

TEST_F(Burning, NothingIsErasedForDataThatWillNotCome) {
  const struct {
    int kind;
    const char* damage;
  } cases[] = {
      {2, "truncate -s -2048 film.iso"},
      {3, "rm disc/VIDEO_TS/VTS_01_*"},
      {3, "ln -sf nowhere disc/VIDEO_TS/VTS_01_0.BUP"},
      {3, "ln -s /proc/self/mem disc/bad-sectors"},
      // It tells the size, and dies when it is to make the image.
      {3,
       "printf '#!/bin/sh\\necho \"$@\" | grep -q print-size && echo 500' > genisoimage; chmod +x "
       "genisoimage"},
  };
  // Burn takes its sources from here, so the damage is done to a copy and the suite's own film
  // stays whole for other tests. The same folder goes to the front of PATH: in the last case its
  // fake genisoimage is found first, in the others the search goes on to the real one.
  source_ = folder_ + "/damaged";
  // Kept as a string, because the pointer from getenv may no longer hold after setenv.
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", (source_ + ":" + path).c_str(), 1);
  for (const auto& c : cases) {
    // Copies afresh for each case, so that damages don't add up.
    Shell("cd '" + folder_ +
          "' && rm -rf damaged && mkdir damaged && cp -r disc film.iso damaged && cd damaged && " + c.damage);
    Disc(dtDVDRW, dvd, "old photos");
    EXPECT_EQ(Burn(c.kind).error, deBurn) << c.damage;
    EXPECT_TRUE(Content(drive_ + "/disc.img") == "old photos") << c.damage;
  }
  ::setenv("PATH", path.c_str(), 1);
}

TEST_F(Burning, AFolderThatHasLostPicturesIsRefused) {
  for (const std::string damage : {"truncate -s -2048", "rm"})
    for (const std::string inside : {"", "/VIDEO_TS"}) {
      Shell("cd '" + folder_ + "' && rm -rf lost && cp -r disc lost && " + damage +
            " lost/VIDEO_TS/VTS_01_1.VOB");
      const std::string folder = folder_ + "/lost" + inside;
      BurnSetupInfo info{3, folder.c_str(), "", "Film", 0, 1, 8};
      // Refused by Setup already, before any disc is touched. The message names the whole group of
      // VOB files, since the loss shows only in what they hold together.
      EXPECT_FALSE(Owned<IBurnner>(burnners_->CreateBurnner(drive_.c_str()))->Setup(&info)) << damage;
      EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("VTS_01_*.VOB"));
    }
}

TEST_F(Burning, ATrayIsClosedOnlyOnceItHasOpened) {
  // Opening takes 300 ms and the refresh follows at once, so the log shows "load" second only if
  // closing has waited for the tray.
  Drive("eject_ms=300\n");
  burnners_->RescanDevices();
  burnners_->GetDevice(0)->Eject();
  burnners_->RefreshDevice(drive_.c_str());
  EXPECT_EQ(Content(drive_ + "/log"), "eject\nload\n");
}

TEST_F(Burning, TroubleUnderWayIsTold) {
  struct Case {
    std::string drive;
    std::function<void()> happens;
    int error;
  };
  // The first two rows let the drive itself fail. In the others someone opens the tray or unplugs
  // the drive during a write that is slowed down to 400 ms.
  const Case cases[] = {
      {"fail=burn\nfail_at=60\n", [] {}, deBurn},
      {"fail=erase\nfail_at=50\n", [] {}, deErase},
      {"write_ms=400\n", [&] { std::ofstream(drive_ + "/tray") << "open"; }, deBurn},
      {"write_ms=400\n", [&] { fs::remove(drive_ + "/drive.ini"); }, deBurn},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.drive);
    Drive(c.drive);
    // Only a disc with content is erased, so the erase row needs one; the others start blank and
    // go straight to writing.
    Disc(dtDVDRW, dvd, c.error == deErase ? "old" : "");
    std::thread user;
    const BurnState state = Burn(2, 2, [&] {
      // Started just before Start, the thread acts after 200 ms, when the slowed burn is under
      // way. It must be joined before the next round, as it uses c by reference and a std::thread
      // that is still joinable ends the program when destroyed.
      user = std::thread([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        c.happens();
      });
    });
    user.join();
    EXPECT_EQ(state.state, failed);
    EXPECT_EQ(state.error, c.error);
  }
}

TEST_F(Burning, OnlyRealSourcesAreTaken) {
  Disc(dtDVDR);
  const Owned<IBurnner> burnner(burnners_->CreateBurnner(drive_.c_str()));
  const std::string film = folder_ + "/film.mpg";
  // A film file is no disc image, and folder_ holds the disc one level down but has no VIDEO_TS
  // itself.
  BurnSetupInfo noImage{2, "", film.c_str(), "", 0, 1, 8}, noFolder{3, folder_.c_str(), "", "", 0, 1, 8};
  EXPECT_FALSE(burnner->Setup(&noImage));
  EXPECT_FALSE(burnner->Setup(&noFolder));
  // Without a Setup that succeeded there is nothing to start.
  EXPECT_FALSE(burnner->Start());
}

TEST_F(Burning, DrivesComeAndGo) {
  struct Monitor : IDeviceMonitoring {
    void HandleDeviceChange(IDevice* device, DeviceChangeType change) override {
      // The text is extended before the count goes up, so whoever sees the new count finds the
      // text complete.
      changes += std::string(change == dcAdded ? "+" : "-") + device->GetName();
      ++count;
    }
    std::string changes;
    std::atomic<int> count = 0;
  } monitor;
  EXPECT_EQ(burnners_->RescanDevices(), 1);
  EXPECT_EQ(burnners_->GetDevice(0)->GetDiscType(), dtNone) << "looking for drives reads no disc";
  burnners_->SetDeviceMonitor(&monitor);
  // Waits at most 100 times 100 ms, about 10 s, and reports nothing when the time is up; the
  // comparison of the changes does that.
  const auto wait = [&](int count) {
    for (int i = 0; i < 100 && monitor.count < count; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
  };
  KavroBased::delete_dir(drive_.c_str());
  wait(1);
  fs::create_directories(drive_);
  Drive("");
  wait(2);
  // Also when a window has looked for itself first.
  fs::rename(drive_, folder_ + "/unplugged");
  // The scan already sees the drive gone and the refresh sees it back. The monitor must still hear
  // of both, which makes four changes in all.
  burnners_->RescanDevices();
  fs::rename(folder_ + "/unplugged", drive_);
  burnners_->RefreshDevice(drive_.c_str());
  wait(4);
  // Taken off before the text is read and before the drive is deleted again below; monitor is a
  // local object and must not be called once the test has ended.
  burnners_->SetDeviceMonitor(nullptr);
  EXPECT_EQ(monitor.changes, "-Simulated Writer+Simulated Writer-Simulated Writer+Simulated Writer");

  Drive("load_ms=500\n");
  Disc(dtDVDR);
  // The drive disappears after 100 ms, while loading its disc takes 500 ms, so RefreshDevice is in
  // the middle of its work.
  std::thread user([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    KavroBased::delete_dir(drive_.c_str());
  });
  EXPECT_EQ(burnners_->RefreshDevice(drive_.c_str()), nullptr) << "unplugged while its disc is read";
  user.join();
}
