/*
 * Plays a drive on files, at a pace and with failures that drive.ini sets. The bay lists the
 * subfolders and makes a drive object of one, which holds a file lock as long as it lives, so that
 * a second opening is refused. Erasing removes the image and writing fills it from the descriptor;
 * Read looks at the disc's files anew each time. Both work in steps and check the folder after
 * each, so an ejection, which takes no lock, can break them off.
 */
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <thread>

#include "KavroBased/service/Exception.h"
#include "disc/burn/IDrive.h"

using namespace AVBased;
namespace fs = std::filesystem;

// Each subfolder is a drive, and all that it knows lies in its files, so that several programs use the same:
//   drive.ini  name, capabilities and speeds (lists with commas); load_ms, eject_ms, erase_ms, write_ms;
//              fail=open|erase|burn and fail_at, a percentage
//   disc.ini   type and capacity, unreadable=1; absent: no disc
//   disc.img   what is on the disc
//   tray       open or closed
//   log        a line for each command
namespace {

using Values = std::map<std::string, std::string>;

// A missing file gives no values. Lines are split at the first equals sign and nothing is trimmed,
// so "type = 5" sets "type " with a space, which no lookup finds. The last of several equal keys
// counts.
Values ReadValues(const fs::path& path) {
  Values values;
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);)
    if (const size_t equals = line.find('='); equals != std::string::npos)
      values[line.substr(0, equals)] = line.substr(equals + 1);
  return values;
}

double Number(const Values& values, const std::string& key, double otherwise = 0) {
  const auto found = values.find(key);
  return found == values.end() ? otherwise : std::atof(found->second.c_str());
}

// "4,,8" gives 4, 0 and 8; a missing or empty value gives an empty list.
std::vector<int> Numbers(const Values& values, const std::string& key) {
  std::vector<int> numbers;
  const auto found = values.find(key);
  std::istringstream list(found == values.end() ? "" : found->second);
  for (std::string number; std::getline(list, number, ',');) numbers.push_back(std::atoi(number.c_str()));
  return numbers;
}

DriveState Describe(const fs::path& folder) {
  const Values drive = ReadValues(folder / "drive.ini");
  const auto name = drive.find("name");
  DriveState state;
  state.path = folder;
  state.name = name == drive.end() ? folder.filename().string() : name->second;
  state.capabilities = Numbers(drive, "capabilities");
  return state;
}

class CSimulatedDrive final : public IDrive {
 public:
  explicit CSimulatedDrive(fs::path folder)
      : folder_(std::move(folder)), values_(ReadValues(folder_ / "drive.ini")) {
    lock_ = ::open((folder_ / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // The lock belongs to this one opening of the file, so a second drive object in the same
    // program is refused as well. fail=open looks like a busy drive.
    if (lock_ < 0 || ::flock(lock_, LOCK_EX | LOCK_NB) != 0 || Fails("open")) {
      // The destructor doesn't run when the constructor throws.
      if (lock_ >= 0) ::close(lock_);
      Throw(e_FileOperation, "The drive " + folder_.string() + " is busy");
    }
    Log("load");
    std::ofstream(folder_ / "tray") << "closed";
    std::this_thread::sleep_for(std::chrono::milliseconds(static_cast<int>(Number(values_, "load_ms"))));
  }
  ~CSimulatedDrive() override { ::close(lock_); }

  DriveState Read() override {
    DriveState state = Describe(folder_);
    const Values disc = ReadValues(folder_ / "disc.ini");
    state.disc.type = static_cast<int>(Number(disc, "type"));
    if (state.disc.type == dtNone) return state;
    // Stays zero where disc.img is missing or shorter, which makes a new or erased disc blank.
    std::string begin(fingerprintBytes, '\0');
    std::ifstream(folder_ / "disc.img", std::ios::binary).read(begin.data(), static_cast<long>(begin.size()));
    state.disc.blank = IsAllZero(begin);
    state.disc.capacity = Number(disc, "capacity");
    state.disc.speeds = Numbers(values_, "speeds");
    if (Number(disc, "unreadable") == 0) state.disc.fingerprint = Fingerprint(state.disc, begin);
    SetModes(state.disc, state.disc.type == dtDVDPlusRW);
    return state;
  }

  void Erase(bool full, const Progress& progress) override {
    Log(full ? "erase full" : "erase quick");
    const int type = Read().disc.type;
    if (type != dtDVDRW && type != dtDVDPlusRW) Throw(e_FileOperation, "This disc can't be erased");
    // Both ends count, so there are 21 steps: with erase_ms=2000 each takes 100 ms. With
    // fail_at=42 it fails at 45, before progress hears of that.
    for (int percent = 0; percent <= 100; percent += 5) {
      if (Fails("erase") && percent >= Number(values_, "fail_at"))
        Throw(e_FileOperation, "The disc can't be erased");
      progress(percent);
      Pass("erase_ms", 0.05);
    }
    // Comes last, so that a failed or interrupted erasing leaves the disc's content as it was.
    fs::remove(folder_ / "disc.img");
  }

  void Write(int source, uint64_t size, int recordMode, int speed, const Progress& progress) override {
    Log("write " + std::to_string(size) + " bytes, mode " + std::to_string(recordMode) + ", speed " +
        std::to_string(speed));
    // Must come before the image is opened, which empties it. A drive without a disc ends here
    // too, as its `blank` stays false.
    if (!Read().disc.blank) Throw(e_FileOperation, "The disc is not blank");
    std::ofstream image(folder_ / "disc.img", std::ios::binary | std::ios::trunc);
    std::vector<char> part(64 * 1024);
    double toldAt = 0;
    for (uint64_t written = 0; written < size;) {
      const ssize_t count = ::read(source, part.data(), std::min<uint64_t>(part.size(), size - written));
      if (count <= 0) Throw(e_FileOperation, "The data ended after " + std::to_string(written) + " bytes");
      image.write(part.data(), count);
      if (!image) Throw(e_FileOperation, "The disc can't be written");
      written += static_cast<uint64_t>(count);
      const double percent = 100.0 * static_cast<double>(written) / static_cast<double>(size);
      // Of 256 KiB read in full parts, fail_at=50 fails at the second: 128 KiB went to the image,
      // and progress last heard 25.
      if (Fails("burn") && percent >= Number(values_, "fail_at")) Throw(e_FileOperation, "Writing failed");
      progress(percent);
      // The shares add up to 1, however the reads are cut, so the waits come to write_ms in all.
      Pass("write_ms", (percent - toldAt) / 100);
      toldAt = percent;
    }
    // Buffered bytes may reach the file only now, so their failure may show only now.
    image.close();
    if (!image) Throw(e_FileOperation, "The disc can't be closed");
  }

 private:
  bool Fails(const std::string& what) const {
    const auto found = values_.find("fail");
    return found != values_.end() && found->second == what;
  }

  // Lets a share of the work's time go by, in which a user may have done something to the drive.
  void Pass(const std::string& work, double share) const {
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(Number(values_, work) * share));
    if (!fs::exists(folder_ / "drive.ini"))
      Throw(e_FileOperation, "The drive " + folder_.string() + " is gone");
    std::string tray;
    std::ifstream(folder_ / "tray") >> tray;
    if (tray == "open") Throw(e_FileOperation, "The tray was opened");
  }

  void Log(const std::string& line) const { std::ofstream(folder_ / "log", std::ios::app) << line << "\n"; }

  const fs::path folder_;
  const Values values_;
  int lock_ = -1;
};

class CSimulatedBay final : public IDriveBay {
 public:
  explicit CSimulatedBay(fs::path folder) : folder_(std::move(folder)) {}

  std::vector<DriveState> List() override {
    std::vector<DriveState> drives;
    // With it, a missing folder gives an empty list instead of an exception.
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(folder_, none))
      if (fs::exists(entry.path() / "drive.ini")) drives.push_back(Describe(entry.path()));
    std::sort(drives.begin(), drives.end(), [](const auto& a, const auto& b) { return a.path < b.path; });
    return drives;
  }

 private:
  std::unique_ptr<IDrive> Load(const std::string& path) override {
    // Without this a missing folder would be reported as busy, since its lock file can't be made.
    if (!fs::exists(fs::path(path) / "drive.ini")) return nullptr;
    return std::make_unique<CSimulatedDrive>(path);
  }

  // Works during a write too, whose next Pass then finds the tray open and throws.
  void Eject(const std::string& path) override {
    const double ms = Number(ReadValues(fs::path(path) / "drive.ini"), "eject_ms");
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(ms));
    std::ofstream(fs::path(path) / "log", std::ios::app) << "eject\n";
    std::ofstream(fs::path(path) / "tray") << "open";
  }

  const fs::path folder_;
};

}  // namespace

std::unique_ptr<IDriveBay> MakeSimulatedBay(const std::string& folder) {
  return std::make_unique<CSimulatedBay>(folder);
}
