/*
 * Stands in for burner hardware: a manager holds drives in memory, lends out devices that describe
 * them and makes burners that play back a scripted run. A test changes the drives and the burner's
 * log before or during a run and reads the log, the eject counts and the counts of living objects
 * afterwards. Devices got from the manager stay its own until it is destroyed, while clones and
 * burners belong to the caller, who ends them with Release.
 */
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/IAVConverter.h"
#include "platform/IBurnnerMgr.h"

// A drive with a disc in it, as the burner manager tells of it.
struct Drive {
  std::string path = "/dev/sr0";
  int type = AVBased::dtDVDR;
  bool blank = true;
  double capacity = 4'700'000'000;
  std::vector<int> speeds{4, 8, 16}, records{3, 2, 1}, erases{1, 2};
  int ejected = 0;
};

// Describes the drive as it was when the device was made, from seen_, while Eject reaches the
// drive itself through real_. So a later change to the drive is seen only by a device lent after
// it.
class FakeDevice final : public AVBased::IDevice {
 public:
  explicit FakeDevice(std::shared_ptr<Drive> drive) : real_(drive), seen_(*drive) { ++alive; }
  FakeDevice(const FakeDevice& other) : real_(other.real_), seen_(other.seen_) { ++alive; }
  ~FakeDevice() { --alive; }

  IDevice* Clone() override { return new FakeDevice(*this); }
  const char* GetName() override { return seen_.path.c_str(); }
  const char* GetPath() override { return seen_.path.c_str(); }
  const int* GetRWCapabilities(int* count) override { return *count = 1, &writesDVD; }
  int GetDiscType() override { return seen_.type; }
  bool IsBlank() override { return seen_.blank; }
  double GetCapacity() override { return seen_.capacity; }
  const int* GetSpeeds(int* count) override { return List(seen_.speeds, count); }
  const int* GetRecordModes(int* count) override { return List(seen_.records, count); }
  const int* GetEraseModes(int* count) override { return List(seen_.erases, count); }
  void Eject() override { ++real_->ejected; }
  // Meant for clones: a lent device is also held by lent_ in FakeBurners, and releasing it would
  // delete it twice.
  void Release() override { delete this; }

  static inline int alive = 0;

 private:
  static const int* List(const std::vector<int>& entries, int* count) {
    *count = static_cast<int>(entries.size());
    return entries.data();
  }
  static constexpr int writesDVD = 0b111111 << 12;

  const std::shared_ptr<Drive> real_;
  const Drive seen_;
};

// Tells the states one after the other; the last one stays.
class FakeBurner final : public AVBased::IBurnner {
 public:
  struct Log {
    std::string source, label;
    int kind = 0, erase = 0, record = 0, speed = 0, alive = 0;
    bool accepts = true, starts = true;
    std::vector<AVBased::BurnState> states{{AVBased::tsFinished, 4, 100, 0}};
  };
  explicit FakeBurner(Log& log) : log_(log) { ++log_.alive; }

  bool Setup(AVBased::BurnSetupInfo* info) override {
    // One of the two is expected to be empty, so that the sum is the source itself; neither may be
    // null.
    log_.source = std::string(info->folder) + info->iso;
    log_.label = info->label;
    log_.kind = info->kind;
    log_.erase = info->erase;
    log_.record = info->record;
    log_.speed = info->speed;
    return log_.accepts;
  }
  bool Start() override { return log_.starts; }
  const AVBased::BurnState* GetState() override {
    // Three states are told as 0, 1, 2, 2 and so on. The list must not be empty, since size() - 1
    // would then wrap round and no longer limit the index.
    return &log_.states[std::min(asked_++, log_.states.size() - 1)];
  }
  void Stop() override {}
  void Release() override {
    --log_.alive;
    delete this;
  }

 private:
  Log& log_;
  size_t asked_ = 0;
};

struct FakeBurners final : AVBased::IBurnnerMgr, AVBased::IDeviceListLock {
  ~FakeBurners() { EXPECT_EQ(locked, 0); }

  // The reference outlasts growth of the list, which moves only pointers.
  Drive& Add(Drive drive) { return *drives.emplace_back(std::make_shared<Drive>(std::move(drive))); }
  Drive* Find(const std::string& path) {
    for (const auto& drive : drives)
      if (drive->path == path) return drive.get();
    return nullptr;
  }

  void SetDeviceMonitor(AVBased::IDeviceMonitoring* watcher) override { monitor = watcher; }
  int RescanDevices() override { return static_cast<int>(drives.size()); }
  AVBased::IDevice* GetDevice(int index) override { return Lend(drives[static_cast<size_t>(index)]); }
  AVBased::IDevice* GetDeviceByPath(const char* path) override {
    for (const auto& drive : drives)
      if (drive->path == path) return Lend(drive);
    return nullptr;
  }
  AVBased::IDevice* RefreshDevice(const char* path) override {
    // Runs before the lookup, so a hook that removes the drive makes this very call return null.
    if (onRefresh) onRefresh();
    return GetDeviceByPath(path);
  }
  AVBased::IBurnner* CreateBurnner(const char* path) override {
    return Find(path) ? new FakeBurner(burner) : nullptr;
  }
  AVBased::IDeviceListLock* GetDeviceListLock() override { return this; }
  bool Lock(int) override { return ++locked; }
  void Unlock() override { --locked; }

  std::vector<std::shared_ptr<Drive>> drives;
  std::function<void()> onRefresh;  // on the thread that asks
  AVBased::IDeviceMonitoring* monitor = nullptr;
  FakeBurner::Log burner;
  int locked = 0;

 private:
  AVBased::IDevice* Lend(const std::shared_ptr<Drive>& drive) {
    return lent_.emplace_back(std::make_unique<FakeDevice>(drive)).get();
  }
  std::vector<std::unique_ptr<FakeDevice>> lent_;
};
