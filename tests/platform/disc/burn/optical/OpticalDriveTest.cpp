/*
 * Runs the drive code against libburn with a plain file as the drive. The functions defined here
 * under the names of libburn and of the C library take the place of the real ones when the program
 * is linked: they answer from told and note in asked what was requested. A test fills told, grabs
 * the drive and checks what it reports, what it asked for or what the file then holds. Both
 * records are global, so the fixture resets them before each test.
 */
#include <gmock/gmock.h>
#include <libburn/libburn.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QTemporaryDir>
#include <cstdarg>
#include <cstdlib>
#include <deque>
#include <filesystem>
#include <fstream>
#include <thread>
#include <utility>

#include "KavroBased/service/Exception.h"
#include "OrdinaryRights.h"
#include "disc/burn/IDrive.h"

// The real library writes into a file. What only a real drive could tell it, or us, is answered here instead.
using namespace AVBased;
using namespace burn;
using testing::ElementsAre;
using testing::HasSubstr;
namespace fs = std::filesystem;

namespace {

// The defaults describe a used DVD+RW: the status says blank, but the disc is formatted and has
// readable content. A case names only what differs from that.
struct Told {
  int profile = 0x1A;
  burn_disc_status status = BURN_DISC_BLANK;
  int format = BURN_FORMAT_IS_FORMATTED;
  std::string content = "old photos";  // empty: it can't be read
  int unready = 0;                     // for so many questions
  std::vector<int> speeds = {};
  std::deque<int> tray = {CDS_DISC_OK};  // one after the other; the last one stays
} told;

struct {
  int erasings, speed;
  std::vector<unsigned long> tray;
} asked;

}  // namespace

extern "C" {
namespace burn {
int burn_disc_get_profile(burn_drive*, int* profile, char[80]) { return *profile = told.profile, 1; }
// With unready at 2, two questions are answered with UNREADY and the third with the real status,
// so the caller has to keep asking.
burn_disc_status burn_disc_get_status(burn_drive*) {
  return told.unready-- > 0 ? BURN_DISC_UNREADY : told.status;
}
int burn_disc_get_formats(burn_drive*, int* format, off_t*, unsigned*, int*) {
  return *format = told.format, 1;
}
int burn_read_data(burn_drive*, off_t, char data[], off_t size, off_t* count, int) {
  // Only the beginning of the buffer is filled, yet the full size is reported as read. The buffer
  // must have room for the whole content, as the copy doesn't look at size.
  told.content.copy(data, told.content.size());
  *count = told.content.empty() ? 0 : size;
  return *count > 0;
}
// Later questions about the status find the disc blank, as after a real erasing.
void burn_disc_erase(burn_drive*, int) { ++asked.erasings, told.status = BURN_DISC_BLANK; }
void burn_drive_set_speed(burn_drive*, int, int write) { asked.speed = write; }
int burn_drive_get_speedlist(burn_drive*, burn_speed_descriptor** list) {
  *list = nullptr;
  for (const int speed : told.speeds) {
    auto* entry = static_cast<burn_speed_descriptor*>(std::calloc(1, sizeof **list));
    entry->source = 2;
    entry->write_speed = speed;
    // Puts each entry in front of the list and links it both ways, so 11094, 5548, 3324 comes out
    // as 3324, 5548, 11094.
    if ((entry->next = std::exchange(*list, entry))) entry->next->prev = entry;
  }
  return 1;
}
}  // namespace burn

// Takes the place of the C library's ioctl for the whole program. Tray requests are answered here
// whatever file they are for; the rest goes to the kernel by syscall, since calling ioctl would
// lead back here.
int ioctl(int file, unsigned long request, ...) noexcept {
  va_list arguments;
  va_start(arguments, request);
  void* const argument = va_arg(arguments, void*);
  va_end(arguments);
  switch (request) {
    case CDROM_DRIVE_STATUS: {
      const int now = told.tray.front();
      // The last answer is never removed, so tray must start with at least one entry and can then
      // be asked without end.
      if (told.tray.size() > 1) told.tray.pop_front();
      return now;
    }
    case CDROM_LOCKDOOR:
    case CDROMEJECT:
    case CDROMCLOSETRAY:
      asked.tray.push_back(request);
      return 0;
    default:
      return static_cast<int>(::syscall(SYS_ioctl, file, request, argument));
  }
}
}

namespace {

// Gives the message of a CBaseException, or an empty string when work ran through. Other
// exceptions pass and fail the test.
template <class F>
std::string FailureOf(F work) try {
  work();
  return "";
} catch (const CBaseException& e) {
  return e.GetExceptionMsg();
}

class OpticalDrive : public testing::Test {
 protected:
  OpticalDrive() { told = {}, asked = {}; }

  std::unique_ptr<IDrive> Grab() const { return GrabOpticalDrive("stdio:" + file_); }
  // The drive is held only within this statement and is free again for the next Grab.
  DiscState Disc() const { return Grab()->Read().disc; }

  // Of an image of that size so many bytes come.
  std::string Write(uint64_t size, uint64_t coming, int speed = 4) const {
    // The image is an endless "y\n" cut off after the wanted bytes, so a test can make the same
    // data again for comparison. If coming is less than size, the pipe ends early.
    std::FILE* maker = ::popen(("yes | head -c " + std::to_string(coming)).c_str(), "r");
    const std::string failure =
        FailureOf([&] { Grab()->Write(::fileno(maker), size, 1, speed, [](double) {}); });
    ::pclose(maker);
    return failure;
  }

  static constexpr uint64_t megabyte = 1 << 20;
  const QTemporaryDir folder_;
  const std::string file_ = folder_.filePath("drive").toStdString();
};

TEST_F(OpticalDrive, TellsWhatLiesInIt) {
  // An unreadable disc alone isn't blank: it may hold data that the drive fails to read. It counts
  // as blank only when its format also says so, being unformatted or, for the DVD-RW of profile
  // 0x13, unknown.
  const struct {
    const char* what;
    Told told;
    DiscType type;
    bool blank;
  } cases[] = {
      {"a slow DVD-R", {.profile = 0x11, .unready = 2}, dtDVDR, true},
      {"nothing", {.profile = 0, .status = BURN_DISC_EMPTY}, dtNone, false},
      {"a DVD-R DL with layer jumps", {.profile = 0x16}, dtOther, false},
      {"a spoilt DVD-RW", {.profile = 0x14, .status = BURN_DISC_UNSUITABLE}, dtOther, false},
      {"a used DVD+RW", {}, dtDVDPlusRW, false},
      {"an unreadable DVD+RW", {.content = ""}, dtDVDPlusRW, false},
      {"one that doesn't tell its format either", {.format = 0, .content = ""}, dtDVDPlusRW, false},
      {"a new DVD+RW", {.format = BURN_FORMAT_IS_UNFORMATTED, .content = ""}, dtDVDPlusRW, true},
      {"a quickly formatted DVD-RW",
       {.profile = 0x13, .format = BURN_FORMAT_IS_UNKNOWN, .content = ""},
       dtDVDRW,
       true},
  };
  for (const auto& c : cases) {
    told = c.told;
    const DiscState disc = Disc();
    EXPECT_EQ(disc.type, c.type) << c.what;
    EXPECT_EQ(disc.blank, c.blank) << c.what;
  }
}

TEST_F(OpticalDrive, KnowsADiscOnlyByWhatItCouldRead) {
  const std::string first = Disc().fingerprint;
  told.content = "other photos";
  EXPECT_NE(Disc().fingerprint, first);
  // With nothing read the fingerprint stays empty, so it can't vouch for a disc being the same.
  told.content = "";
  EXPECT_EQ(Disc().fingerprint, "");
}

TEST_F(OpticalDrive, ErasesOnlyWhatCannotBeWrittenOver) {
  // DVD+RW (0x1A) and DVD-RW in restricted overwrite (0x13) are written over, while sequential
  // DVD-RW (0x14) has to be erased. The erasings are not reset between rounds, so the profile that
  // adds one comes last.
  for (const auto& [profile, erasings] : {std::pair{0x1A, 0}, {0x13, 0}, {0x14, 1}}) {
    told = {.profile = profile, .status = erasings ? BURN_DISC_FULL : BURN_DISC_BLANK};
    const auto drive = Grab();
    EXPECT_THAT(drive->Read().disc.recordModes, ElementsAre(erasings ? 1 : 3)) << profile;
    EXPECT_EQ(FailureOf([&] { drive->Erase(false, [](double) {}); }), "");
    EXPECT_EQ(asked.erasings, erasings) << profile;
  }
}

TEST_F(OpticalDrive, WritesAtTheDrivesOwnSpeed) {
  // In kB/s. With 1385 for single speed, these are about 8, 4 and 2.4, and the last is told as 3.
  // Asking for 3 must then give the drive its own 3324, not 3 times 1385, which is 4155.
  told.speeds = {11094, 5548, 3324};
  EXPECT_THAT(Disc().speeds, ElementsAre(3, 4, 8));
  for (const auto& [factor, speed] : {std::pair{3, 3324}, {4, 5548}, {8, 11094}}) {
    EXPECT_EQ(Write(megabyte, megabyte, factor), "");
    EXPECT_EQ(asked.speed, speed);
  }
}

TEST_F(OpticalDrive, WritesTheImageAsItCame) {
  const uint64_t size = 40 * megabyte + 2048;  // more than is buffered, and no whole block of the drive's
  EXPECT_EQ(Write(size, size), "");
  // Compares just the first size bytes, so padding up to a whole block may follow them, but a file
  // that is too short fails.
  EXPECT_EQ(std::system(("yes | cmp -n " + std::to_string(size) + " " + file_).c_str()), 0);
}

TEST_F(OpticalDrive, LeavesTheDiscAloneWhenTheImageBreaksOffAtOnce) {
  EXPECT_THAT(Write(100 * megabyte, megabyte), HasSubstr("The data ended after 1048576 of"));
  // Only 1 of 100 megabytes came, so the end shows before writing begins. Not even the file may
  // have been created.
  EXPECT_FALSE(fs::exists(file_));
}

TEST_F(OpticalDrive, StopsWhenTheImageBreaksOffLater) {
  // As a pipe, the file takes data only as fast as the thread reads it, one megabyte in at least
  // 10 ms. The thread ends when the writer closes its end.
  ASSERT_EQ(::mkfifo(file_.c_str(), 0600), 0);
  uint64_t written = 0;
  std::thread laser([&] {
    std::ifstream data(file_, std::ios::binary);
    for (std::vector<char> part(megabyte); data.read(part.data(), megabyte); written += megabyte)
      ::usleep(10'000);
  });
  EXPECT_THAT(Write(2000 * megabyte, 40 * megabyte), HasSubstr("The data ended"));
  laser.join();
  // Some filling may follow the 40 megabytes that came, but the writer must not go on to the
  // stated 2000. The count is read after join, when the thread no longer changes it.
  EXPECT_LT(written, 1000 * megabyte);
}

TEST_F(OpticalDrive, OpensItsTrayAndWaitsForTheDiscThatIsPutIn) {
  // Open has to ask four times: the tray is open, then closed without a disc found, then busy,
  // then ready.
  told.tray = {CDS_TRAY_OPEN, CDS_NO_DISC, CDS_DRIVE_NOT_READY, CDS_DISC_OK};
  const fs::path before = fs::current_path();
  // The bay gets a name that must be both an existing file and a libburn address, which works only
  // relative to the current folder.
  fs::current_path(folder_.path().toStdString());
  const std::string drive = "stdio:drive";  // a file's name, by which the library takes another for a drive
  std::ofstream{drive};
  const auto bay = MakeOpticalBay();
  bay->StartEjecting(drive);
  EXPECT_EQ(FailureOf([&] { EXPECT_EQ(bay->Open(drive)->Read().disc.type, dtDVDPlusRW); }), "");
  EXPECT_THAT(asked.tray, ElementsAre(CDROM_LOCKDOOR, CDROMEJECT, CDROMCLOSETRAY));
  // The three earlier answers are used up, so Open did wait until the disc was ready.
  EXPECT_THAT(told.tray, ElementsAre(CDS_DISC_OK));
  EXPECT_EQ(bay->Open("gone"), nullptr);
  // The current folder belongs to the whole process, so later tests would be affected, and folder_
  // is about to be deleted.
  fs::current_path(before);
}

TEST_F(OpticalDrive, NamesAMissingPermission) {
  std::ofstream{file_};
  // Readable but not writable. For root such modes don't count, so the check needs a user with
  // ordinary rights while Open runs.
  fs::permissions(file_, fs::perms(0444));
  const OrdinaryRights rights;
  EXPECT_THAT(FailureOf([&] { MakeOpticalBay()->Open(file_); }), HasSubstr("no permission"));
}

}  // namespace
