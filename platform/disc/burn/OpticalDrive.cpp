#include <fcntl.h>
#include <libburn/libburn.h>
#include <linux/cdrom.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <climits>  // CDSL_CURRENT needs it
#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <thread>

#include "KavroBased/CChildProcess.h"
#include "KavroBased/service/Guard.h"
#include "disc/burn/IDrive.h"

using namespace AVBased;
using namespace burn;
namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

constexpr double dvdSpeed = 1385;  // single speed in 1,000 bytes a second
constexpr auto patience = 60s;     // with a disc that isn't ready

// Rounded up, so that 2.4 differs from 2; drives that count a little higher keep their factor.
int Factor(int speed) { return static_cast<int>(std::clamp(std::ceil(speed / dvdSpeed - 0.1), 1.0, 255.0)); }

struct Medium {
  int profile;  // as drives number them
  DiscType type;
  double capacity;           // for when the drive can't tell
  bool overwritten = false;  // never erased: what is written takes the place of the old
};
// What the library can write. A DVD-R DL that was begun with layer jumps (0x16) is not among it.
constexpr Medium media[] = {
    {0x09, dtCDR, 0},
    {0x0A, dtCDRW, 0},
    {0x11, dtDVDR, 4707319808},
    {0x13, dtDVDRW, 4707319808, true},
    {0x14, dtDVDRW, 4707319808},
    {0x1B, dtDVDPlusR, 4700372992},
    {0x1A, dtDVDPlusRW, 4700372992, true},
    {0x15, dtDVDRDL, 8543666176},
    {0x2B, dtDVDPlusRDL, 8547991552},
};

const Medium* FindMedium(int profile) {
  const auto found = std::find_if(std::begin(media), std::end(media),
                                  [&](const Medium& medium) { return medium.profile == profile; });
  return found == std::end(media) ? nullptr : found;
}

// One entry a kind of disc: its bit for reading and, ten places higher, for writing.
int Capability(DiscType type) { return 1 << (type - 2) | 1 << (type + 8); }

// What the library has to say since it was last asked.
std::string TakeMessages() {
  char least[] = "SORRY", severity[80], text[BURN_MSGS_MESSAGE_LEN];
  std::string messages;
  for (int code, system; burn_msgs_obtain(least, &code, text, &system, severity) == 1;)
    messages += (messages.empty() ? "" : "; ") + std::string(text);
  return messages;
}

[[noreturn]] void ThrowBurn(const std::string& what) {
  const std::string reason = TakeMessages();
  Throw(e_FileOperation, reason.empty() ? what : what + ": " + reason);
}

class CDriveFile {  // the drive as the kernel shows it; opening it touches no disc
 public:
  explicit CDriveFile(const std::string& path)
      : file_(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)), error_(errno) {}
  ~CDriveFile() {
    if (file_ >= 0) ::close(file_);
  }
  CDriveFile(const CDriveFile&) = delete;
  CDriveFile& operator=(const CDriveFile&) = delete;

  bool IsOpen() const { return file_ >= 0; }
  int GetError() const { return error_; }
  int Ask(unsigned long request, int argument = 0) const { return ::ioctl(file_, request, argument); }

 private:
  int file_, error_;
};

fs::path About(const std::string& path) { return fs::path("/sys/block") / fs::path(path).filename(); }

// The kernel gives each disc that is put in a new number. Empty where it doesn't.
std::string Insertion(const std::string& path) {
  std::string number;
  std::ifstream(About(path) / "diskseq") >> number;
  return number;
}

// Asks the drive itself nothing: it may be writing.
DriveState Describe(const std::string& path) {
  DriveState state;
  state.path = path;
  for (const char* part : {"vendor", "model"}) {
    std::string word;
    std::ifstream file(About(path) / "device" / part);
    while (file >> word) state.name += (state.name.empty() ? "" : " ") + word;
  }
  if (state.name.empty()) state.name = path;
  return state;
}

// Desktops mount a disc as soon as it is in, and nobody else can use the drive then. umount also knows how to
// ask the desktop. False: nothing was unmounted.
bool Unmount(const std::string& path) {
  std::ifstream mounts("/proc/self/mounts");
  for (std::string line; std::getline(mounts, line);) {
    if (!line.starts_with(path + " ")) continue;
    KavroBased::CChildProcess umount;
    Guard([&] { umount.Start(KavroBased::FindProgram("umount"), {path}); });
    umount.Wait(30000);
    return umount.GetExitCode() == 0;
  }
  return false;
}

// The library's source for exactly so many bytes from a descriptor. Where they end early, the library would
// write zeros to the end and call that well; this one tells.
struct Feed {
  // For burn_source_free: the library's own thread reads on while it keeps a reference.
  static burn_source* NewSource(int descriptor, off_t size) {
    auto* source = NotNull(static_cast<burn_source*>(std::calloc(1, sizeof(burn_source))));
    source->refcount = 1;
    source->data = new Feed{::fcntl(descriptor, F_DUPFD_CLOEXEC, 3), size};
    source->read = [](burn_source* self, unsigned char* to, int count) { return Of(self).Read(to, count); };
    source->get_size = [](burn_source* self) { return Of(self).size; };
    source->set_size = [](burn_source*, off_t) { return 1; };
    source->free_data = [](burn_source* self) { delete &Of(self); };
    return source;
  }
  static Feed& Of(burn_source* source) { return *static_cast<Feed*>(source->data); }
  ~Feed() { ::close(file); }

  int Read(unsigned char* to, int count) {
    count = static_cast<int>(std::min<off_t>(count, size - given));
    for (int filled = 0; filled < count;) {
      const ssize_t got = ::read(file, to + filled, static_cast<size_t>(count - filled));
      if (got < 0 && errno == EINTR) continue;
      if (got <= 0) return dry = true, -1;
      filled += static_cast<int>(got);
    }
    given += count;
    return count;
  }

  void ThrowIfDry() const {
    if (dry)
      Throw(e_FileOperation,
            "The data ended after " + std::to_string(given) + " of " + std::to_string(size) + " bytes");
  }

  const int file;
  const off_t size;
  off_t given = 0;
  std::atomic<bool> dry = false;
};

class COpticalDrive final : public IDrive {
 public:
  explicit COpticalDrive(const std::string& path) : path_(path) {
    const std::lock_guard lock(scanning_);
    static const bool ready = burn_initialize() != 0;
    if (!ready) Throw(e_General, "Burning is not possible here");
    char keep[] = "SORRY", never[] = "NEVER", id[] = "";
    burn_msgs_set_severities(keep, never, id);
    TakeMessages();
    std::string address = path;
    Unmount(path);
    while (burn_drive_scan_and_grab(&infos_, address.data(), 0) != 1)
      if (!Unmount(path)) ThrowBurn("The drive " + path + " is in use");
    drive_ = infos_[0].drive;
  }
  ~COpticalDrive() override {
    const std::lock_guard lock(scanning_);
    burn_drive_release(drive_, 0);
    burn_drive_info_free(infos_);
  }

  DriveState Read() override {
    DriveState state = Describe(path_);
    int count = 0, profiles[64];
    char current[64];
    burn_drive_get_all_profiles(drive_, &count, profiles, current);
    for (int i = 0; i < count; ++i) {
      const Medium* medium = FindMedium(profiles[i]);
      const int entry = medium ? Capability(medium->type) : 0;
      // Entries are summed, so a kind with two profiles counts once.
      if (entry &&
          std::find(state.capabilities.begin(), state.capabilities.end(), entry) == state.capabilities.end())
        state.capabilities.push_back(entry);
    }
    ReadDisc(state.disc);
    return state;
  }

  void Erase(bool full, const Progress& progress) override {
    if (const Medium* medium = GetMedium(); medium && medium->overwritten) return;
    TakeMessages();
    burn_disc_erase(drive_, full ? 0 : 1);
    Follow(progress);
    if (!burn_drive_wrote_well(drive_)) ThrowBurn("The disc can't be erased");
    if (burn_drive_re_assess(drive_, 0) <= 0 || GetStatus() != BURN_DISC_BLANK)
      ThrowBurn("The disc is not blank after erasing");
  }

  void Write(int source, uint64_t size, int recordMode, int speed, const Progress& progress) override {
    TakeMessages();
    const auto end = [](auto* object, auto free) {
      return std::unique_ptr<std::remove_pointer_t<decltype(object)>, decltype(free)>(NotNull(object), free);
    };
    const auto disc = end(burn_disc_create(), burn_disc_free);
    const auto session = end(burn_session_create(), burn_session_free);
    const auto track = end(burn_track_create(), burn_track_free);
    const auto options = end(burn_write_opts_new(drive_), burn_write_opts_free);
    const auto data = end(Feed::NewSource(source, static_cast<off_t>(size)), burn_source_free);
    const Feed& feed = Feed::Of(data.get());
    // Enough for a short wait of the maker, so that the drive need not stop.
    constexpr int chunk = 2048, chunks = 16384;
    const auto buffer = end(burn_fifo_source_new(data.get(), chunk, chunks, 0), burn_source_free);

    burn_track_define_data(track.get(), 0, 0, 1, BURN_MODE1);
    if (burn_track_set_source(track.get(), buffer.get()) != BURN_SOURCE_OK ||
        !burn_session_add_track(session.get(), track.get(), BURN_POS_END) ||
        !burn_disc_add_session(disc.get(), session.get(), BURN_POS_END))
      ThrowBurn("The disc can't be prepared");

    burn_write_opts_set_multi(options.get(), 0);
    burn_write_opts_set_underrun_proof(options.get(), 1);
    burn_write_opts_set_obs_pad(options.get(), 1);  // drives write blocks of 16 sectors
    char reasons[BURN_REASONS_LEN] = "";
    const bool chosen =
        (recordMode == 1 && burn_write_opts_set_write_type(options.get(), BURN_WRITE_SAO, BURN_BLOCK_SAO)) ||
        (recordMode == 2 && burn_write_opts_set_write_type(options.get(), BURN_WRITE_TAO, BURN_BLOCK_MODE1));
    if ((!chosen || burn_precheck_write(options.get(), disc.get(), reasons, 1) <= 0) &&
        burn_write_opts_auto_write_type(options.get(), disc.get(), reasons, 0) == BURN_WRITE_NONE)
      Throw(e_FileOperation, std::string("This disc can't be written: ") + reasons);

    if (burn_fifo_fill(buffer.get(), chunk * chunks, 1) < 0) ThrowBurn("The data can't be read");
    feed.ThrowIfDry();
    burn_drive_set_speed(drive_, 0, SpeedFor(speed));
    burn_disc_write(options.get(), disc.get());
    Follow([&](double percent) {
      if (feed.dry)
        burn_drive_cancel(drive_);
      else
        progress(percent);
    });
    feed.ThrowIfDry();
    if (!burn_drive_wrote_well(drive_)) ThrowBurn("Writing failed");
  }

 private:
  const Medium* GetMedium() const {
    int profile = 0;
    char name[80];
    return burn_disc_get_profile(drive_, &profile, name) > 0 ? FindMedium(profile) : nullptr;
  }

  burn_disc_status GetStatus() {
    for (const auto end = std::chrono::steady_clock::now() + patience;; burn_drive_re_assess(drive_, 0)) {
      if (const burn_disc_status status = burn_disc_get_status(drive_); status != BURN_DISC_UNREADY)
        return status;
      if (std::chrono::steady_clock::now() > end) ThrowBurn("The disc in " + path_ + " doesn't become ready");
      std::this_thread::sleep_for(200ms);
    }
  }

  // At which the drive writes this disc, in its own numbers, ascending.
  std::vector<int> GetSpeeds() const {
    std::vector<int> speeds;
    burn_speed_descriptor* list = nullptr;
    burn_drive_get_speedlist(drive_, &list);
    constexpr int ofThisDisc = 2;  // else what the drive reaches with CDs
    for (const burn_speed_descriptor* speed = list; speed; speed = speed->next)
      if (speed->source == ofThisDisc && speed->write_speed > 0) speeds.push_back(speed->write_speed);
    if (list) burn_drive_free_speedlist(&list);
    if (speeds.empty()) speeds = {burn_drive_get_write_speed(drive_)};
    std::sort(speeds.begin(), speeds.end());
    return speeds;
  }

  // A drive takes the fastest of its speeds that isn't above what it is told: told a hair less than one of
  // them, it falls back to the next.
  int SpeedFor(int factor) const {
    int told = static_cast<int>(factor * dvdSpeed);
    for (const int speed : GetSpeeds())
      if (Factor(speed) == factor) told = speed;
    return told;
  }

  void ReadDisc(DiscState& disc) {
    const burn_disc_status status = GetStatus();
    if (status == BURN_DISC_EMPTY || status == BURN_DISC_UNGRABBED) return;
    const Medium* medium = status == BURN_DISC_UNSUITABLE ? nullptr : GetMedium();
    disc.type = medium ? medium->type : status == BURN_DISC_FULL ? dtReadOnly : dtOther;
    SetModes(disc, medium && medium->overwritten);
    if (!medium) return;

    int format = 0, formats = 0;
    off_t size = 0;
    unsigned details = 0;
    burn_disc_get_formats(drive_, &format, &size, &details, &formats);

    // The library calls every disc blank that can be written over. Such a disc is in use unless it was never
    // formatted or its beginning was wiped.
    std::string begin(fingerprintBytes, '\0');
    off_t count = 0;
    if (medium->overwritten || status != BURN_DISC_BLANK)
      burn_read_data(drive_, 0, begin.data(), static_cast<off_t>(begin.size()), &count, 2);
    const bool isRead = count == std::ssize(begin);
    const bool isNew = format == BURN_FORMAT_IS_UNFORMATTED ||
                       (format == BURN_FORMAT_IS_UNKNOWN && medium->type == dtDVDRW);  // formatted quickly
    disc.blank =
        status == BURN_DISC_BLANK && (!medium->overwritten || ((isRead || isNew) && IsAllZero(begin)));

    // What a used disc is formatted to may be no more than what is on it.
    size = status == BURN_DISC_BLANK ? burn_disc_available_space(drive_, nullptr) : 0;
    for (int i = 0; i < formats; ++i) {
      int type = 0;
      off_t most = 0;
      burn_disc_get_format_descr(drive_, i, &type, &most, &details);
      size = std::max(size, most);
    }
    disc.capacity = size > 0 ? static_cast<double>(size) : medium->capacity;
    // Discs that can't be read all look alike: one is the same only while it stays in the drive.
    const std::string mark = isRead ? begin : Insertion(path_);
    if (!mark.empty()) disc.fingerprint = Fingerprint(disc, mark);

    for (const int speed : GetSpeeds()) disc.speeds.push_back(Factor(speed));
    disc.speeds.erase(std::unique(disc.speeds.begin(), disc.speeds.end()), disc.speeds.end());
  }

  void Follow(const Progress& progress) {
    burn_progress at{};
    while (burn_drive_get_status(drive_, &at) != BURN_DRIVE_IDLE) {
      progress(at.sectors > 0 ? 100.0 * at.sector / at.sectors : 0);
      std::this_thread::sleep_for(200ms);
    }
  }

  static inline std::mutex scanning_;  // the library looks for one drive at a time

  const std::string path_;
  burn_drive_info* infos_ = nullptr;
  burn_drive* drive_ = nullptr;
};

class COpticalBay final : public IDriveBay {
 public:
  std::vector<DriveState> List() override {
    std::vector<DriveState> drives;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator("/sys/block", none))
      if (const std::string name = entry.path().filename(); name.starts_with("sr"))
        drives.push_back(Describe("/dev/" + name));
    std::sort(drives.begin(), drives.end(), [](const auto& a, const auto& b) { return a.path < b.path; });
    return drives;
  }

 private:
  std::unique_ptr<IDrive> Load(const std::string& path) override {
    {
      const CDriveFile file(path);
      if (!file.IsOpen() && (file.GetError() == ENOENT || file.GetError() == ENXIO)) return nullptr;
      // The library would only say that it finds no drive.
      if (::faccessat(AT_FDCWD, path.c_str(), R_OK | W_OK, AT_EACCESS) != 0 && errno == EACCES)
        Throw(e_FileOperation, "You have no permission to write with the drive " + path +
                                   ". Members of the group \"cdrom\" usually have");
      if (!file.IsOpen())
        Throw(e_FileOperation, "The drive " + path + " can't be used: " + std::strerror(file.GetError()));
      const auto state = [&] { return file.Ask(CDROM_DRIVE_STATUS, CDSL_CURRENT); };
      const bool wasOpen = state() == CDS_TRAY_OPEN;
      file.Ask(CDROMCLOSETRAY);
      const auto start = std::chrono::steady_clock::now();
      // A drive may need some seconds to find the disc that just came in, and longer to make it ready.
      const auto isComing = [&](int now) {
        const auto waited = std::chrono::steady_clock::now() - start;
        return now == CDS_DRIVE_NOT_READY ? waited < patience : wasOpen && now == CDS_NO_DISC && waited < 5s;
      };
      while (isComing(state())) std::this_thread::sleep_for(500ms);
    }
    return GrabOpticalDrive(path);
  }

  void Eject(const std::string& path) override {
    Unmount(path);
    const CDriveFile file(path);
    file.Ask(CDROM_LOCKDOOR, 0);
    if (file.Ask(CDROMEJECT) < 0)
      Throw(e_FileOperation, "The drive " + path + " can't open its tray: " + std::strerror(errno));
  }
};

}  // namespace

std::unique_ptr<IDrive> GrabOpticalDrive(const std::string& address) {
  return std::make_unique<COpticalDrive>(address);
}

std::unique_ptr<IDriveBay> MakeOpticalBay() { return std::make_unique<COpticalBay>(); }
