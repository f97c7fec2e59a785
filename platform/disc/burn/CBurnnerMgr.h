#pragma once

#include <condition_variable>
#include <thread>

#include "KavroBased/CXMutex.h"
#include "disc/burn/CDevice.h"
#include "platform/Owned.h"

// The part "DiscBurn": the drives of this machine, as they come, go and change their discs.
class CBurnnerMgr final : public AVBased::IBurnnerMgr, AVBased::IDeviceListLock {
 public:
  ~CBurnnerMgr();

  void SetDeviceMonitor(AVBased::IDeviceMonitoring* monitor) override;
  int RescanDevices() override;
  AVBased::IDevice* GetDevice(int index) override;
  AVBased::IDevice* GetDeviceByPath(const char* path) override;
  AVBased::IDevice* RefreshDevice(const char* path) override;
  AVBased::IBurnner* CreateBurnner(const char* path) override;
  AVBased::IDeviceListLock* GetDeviceListLock() override { return this; }

  // The disc last seen in a drive; "" when none was looked at.
  std::string GetFingerprint(const std::string& path);

 private:
  using Devices = std::vector<CDevice*>;

  bool Lock(int ms) override { return listLock_.Lock(static_cast<unsigned>(ms)); }
  void Unlock() override { listLock_.Unlock(); }

  void Watch();  // the monitor's thread
  CDevice* Find(const std::string& path) const;
  CDevice* Keep(DriveState state);
  void Update();  // looks what came and went
  void Note(CDevice* device, AVBased::DeviceChangeType change);

  KavroBased::CXMutex listLock_;  // the callers' alone
  std::mutex mutex_;              // of all below
  Devices devices_;
  std::vector<Owned<AVBased::IDevice>> kept_;  // every device ever handed out, until this object goes
  // For the monitor, whoever noticed them first.
  std::vector<std::pair<CDevice*, AVBased::DeviceChangeType>> untold_;
  std::condition_variable wake_;
  AVBased::IDeviceMonitoring* monitor_ = nullptr;
  std::thread watcher_;
};
