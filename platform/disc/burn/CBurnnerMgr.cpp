/*
 * Keeps a list of the drives that are present and tells a monitor which ones came and went. Update
 * compares the list with what the drive bay reports, by path. Changes queue up in untold_,
 * whichever call found them, and the watcher thread delivers them. Devices are snapshots: a
 * refresh puts a new one into devices_, while kept_ holds on to the old one for callers that still
 * use it. mutex_ guards these members, and Find, Keep, Note and Update expect it to be held.
 */
#include "disc/burn/CBurnnerMgr.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "KavroBased/service/Guard.h"
#include "disc/burn/CBurnner.h"

using namespace AVBased;

// Ends the watcher first, since destroying a std::thread that is still joinable terminates the
// process.
CBurnnerMgr::~CBurnnerMgr() { SetDeviceMonitor(nullptr); }

void CBurnnerMgr::SetDeviceMonitor(IDeviceMonitoring* monitor) {
  std::thread ended;
  {
    std::lock_guard lock(mutex_);
    monitor_ = nullptr;
    untold_.clear();
    ended = std::move(watcher_);
  }
  wake_.notify_all();
  // Joined without the lock, which the watcher needs to wake up and leave. Afterwards the old
  // monitor gets no more calls. The monitor must not call this from HandleDeviceChange, as the
  // watcher would then join itself.
  if (ended.joinable()) ended.join();
  if (!monitor) return;
  std::lock_guard lock(mutex_);
  monitor_ = monitor;
  watcher_ = std::thread([this] { Watch(); });
}

// Looked at once a second, which also works where nothing reports new hardware, as in containers.
void CBurnnerMgr::Watch() {
  std::unique_lock lock(mutex_);
  while (!wake_.wait_for(lock, std::chrono::seconds(1), [this] { return !monitor_; })) {
    Guard([&] { Update(); });
    const auto changes = std::exchange(untold_, {});
    IDeviceMonitoring* const monitor = monitor_;
    // The monitor is called without the lock so that it may call back, for example GetDevice.
    // monitor_ can become null meanwhile, hence the local copy.
    lock.unlock();
    for (const auto& [device, change] : changes) monitor->HandleDeviceChange(device, change);
    lock.lock();
  }
}

void CBurnnerMgr::Note(CDevice* device, DeviceChangeType change) {
  // Without a monitor nothing is queued, so one set later isn't told of drives already listed.
  if (monitor_) untold_.emplace_back(device, change);
}

void CBurnnerMgr::Update() {
  std::vector<DriveState> present = GetDriveBay().List();
  // With A and B listed and B and C present, A is noted as removed and C as added. B keeps its old
  // snapshot even if its disc has changed; only RefreshDevice replaces that.
  std::erase_if(devices_, [&](CDevice* device) {
    const bool isThere = std::any_of(present.begin(), present.end(), [&](const DriveState& drive) {
      return drive.path == device->GetState().path;
    });
    if (!isThere) Note(device, dcRemoved);
    return !isThere;
  });
  for (DriveState& drive : present)
    if (!Find(drive.path)) {
      devices_.push_back(Keep(std::move(drive)));
      Note(devices_.back(), dcAdded);
    }
}

int CBurnnerMgr::RescanDevices() {
  return Guard(0, [&] {
    std::lock_guard lock(mutex_);
    Update();
    return static_cast<int>(devices_.size());
  });
}

CDevice* CBurnnerMgr::Find(const std::string& path) const {
  const auto found = std::find_if(devices_.begin(), devices_.end(),
                                  [&](CDevice* device) { return device->GetState().path == path; });
  return found == devices_.end() ? nullptr : *found;
}

CDevice* CBurnnerMgr::Keep(DriveState state) {
  auto* device = new CDevice(std::move(state));
  kept_.emplace_back(device);
  return device;
}

IDevice* CBurnnerMgr::GetDevice(int index) {
  std::lock_guard lock(mutex_);
  return index >= 0 && static_cast<size_t>(index) < devices_.size() ? devices_[static_cast<size_t>(index)]
                                                                    : nullptr;
}

IDevice* CBurnnerMgr::GetDeviceByPath(const char* path) {
  std::lock_guard lock(mutex_);
  return path ? Find(path) : nullptr;
}

IDevice* CBurnnerMgr::RefreshDevice(const char* path) {
  return Guard<IDevice*>(nullptr, [&]() -> IDevice* {
    const std::string wanted = NotNull(path);
    std::optional<DriveState> state;
    // A failure to open or read ends in this inner Guard and leaves state empty; the list then
    // decides whether the drive is busy or gone.
    Guard([&] {
      if (const std::unique_ptr<IDrive> drive = GetDriveBay().Open(wanted)) state = drive->Read();
    });
    const std::vector<DriveState> present = GetDriveBay().List();
    const auto found = std::find_if(present.begin(), present.end(),
                                    [&](const DriveState& drive) { return drive.path == wanted; });
    if (found == present.end()) Throw(e_FileOperation, "The drive " + wanted + " is gone");
    if (!state) state = *found;  // one that is busy stays in the list, without a disc
    std::lock_guard lock(mutex_);
    CDevice* const fresh = Keep(std::move(*state));
    CDevice* const old = Find(wanted);
    if (old) {
      // Replaced in place, so the drive keeps its index.
      std::replace(devices_.begin(), devices_.end(), old, fresh);
    } else {
      devices_.push_back(fresh);
      Note(fresh, dcAdded);
    }
    return fresh;
  });
}

std::string CBurnnerMgr::GetFingerprint(const std::string& path) {
  std::lock_guard lock(mutex_);
  const CDevice* device = Find(path);
  return device ? device->GetState().disc.fingerprint : "";
}

IBurnner* CBurnnerMgr::CreateBurnner(const char* path) {
  return Guard<IBurnner*>(nullptr, [&]() -> IBurnner* {
    const std::string wanted = NotNull(path);
    // The fingerprint is fixed here, so a later refresh doesn't change which disc the burner may
    // erase.
    return new CBurnner(wanted, GetFingerprint(wanted));
  });
}
