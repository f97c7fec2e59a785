#pragma once

#include "KavroBased/CXMutex.h"
#include "platform/IBurnnerMgr.h"

// The part "DiscBurn". It knows no drives yet, so the program offers no burning.
class CBurnnerMgr final : public AVBased::IBurnnerMgr, AVBased::IDeviceListLock {
 public:
  void SetDeviceMonitor(AVBased::IDeviceMonitoring*) override {}
  int RescanDevices() override { return 0; }
  AVBased::IDevice* GetDevice(int) override { return nullptr; }
  AVBased::IDevice* GetDeviceByPath(const char*) override { return nullptr; }
  AVBased::IDevice* RefreshDevice(const char*) override { return nullptr; }
  AVBased::IBurnner* CreateBurnner(const char* path) override;
  AVBased::IDeviceListLock* GetDeviceListLock() override { return this; }

 private:
  bool Lock(int ms) override { return mutex_.Lock(static_cast<unsigned>(ms)); }
  void Unlock() override { mutex_.Unlock(); }

  KavroBased::CXMutex mutex_;
};
