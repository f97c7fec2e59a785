#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "platform/IBurnnerMgr.h"

// What lies in a drive. Lists are as in AVBased::IDevice.
struct DiscState {
  int type = AVBased::dtNone;
  bool blank = false;
  double capacity = 0;  // bytes, after erasing
  std::vector<int> speeds, recordModes, eraseModes;
  std::string fingerprint;  // tells this disc, with what is on it, from others; "": nothing does
};

struct DriveState {
  std::string path, name;
  std::vector<int> capabilities;
  DiscState disc;
};

// A drive that is ours alone until this object goes. All calls block and throw what went wrong.
class IDrive {
 public:
  using Progress = std::function<void(double percent)>;

  virtual ~IDrive() = default;
  virtual DriveState Read() = 0;
  virtual void Erase(bool full, const Progress& progress) = 0;
  // Exactly `size` bytes from the descriptor, onto a blank or erased disc. Returns when the disc is complete.
  virtual void Write(int source, uint64_t size, int recordMode, int speed, const Progress& progress) = 0;
};

// Where drives come from: the machine, or a folder that simulates them.
class IDriveBay {
 public:
  virtual ~IDriveBay() = default;
  virtual std::vector<DriveState> List() = 0;  // looks at no disc
  // Closes the tray and waits for the disc, a minute at the most. Null: no such drive. Throws when it is
  // busy or forbidden.
  std::unique_ptr<IDrive> Open(const std::string& path);
  // Returns at once: a drive takes seconds to open its tray. Open waits for that. The bay must outlive it.
  void StartEjecting(const std::string& path);

 private:
  virtual std::unique_ptr<IDrive> Load(const std::string& path) = 0;
  virtual void Eject(const std::string& path) = 0;

  std::mutex mutex_;
  std::condition_variable ejected_;
  std::multiset<std::string> ejecting_;
};

std::unique_ptr<IDrive> GrabOpticalDrive(const std::string& address);  // as libburn names drives; throws
std::unique_ptr<IDriveBay> MakeOpticalBay();
std::unique_ptr<IDriveBay> MakeSimulatedBay(const std::string& folder);

// The simulated one when KAVRO_SIM_DRIVES names a folder. Lives until the program ends.
IDriveBay& GetDriveBay();

inline constexpr size_t fingerprintBytes = 64 * 1024;
bool IsAllZero(const std::string& begin);
std::string Fingerprint(const DiscState& disc, const std::string& begin);  // begin: the disc's first bytes

// How a disc of this type can be recorded and erased. overwritten: what is written takes the place of the
// old.
void SetModes(DiscState& disc, bool overwritten);
