#pragma once

#include <cstdint>

namespace AVBased {

enum DiscType {
  dtNone = 0,
  dtReadOnly = 1,
  dtCDR = 2,
  dtCDRW = 3,
  dtDVDR = 4,
  dtDVDRW = 5,
  dtDVDPlusR = 6,
  dtDVDPlusRW = 7,
  dtDVDRDL = 8,
  dtDVDPlusRDL = 9,
  dtOther = 10,
};

using DiscSpeeds = int;   // whole DVD factors, ascending, 1 to 255
using RecordModes = int;  // 1 disc-at-once, 2 incremental, 3 overwrite
using EraseModes = int;   // 1 full, 2 quick; a single 0 for write-once discs

// A snapshot of a drive and its disc that never changes. Whoever was lent one and keeps it takes a Clone.
// Lists are the device's; count is written.
struct IDevice {
  virtual IDevice* Clone() = 0;
  virtual const char* GetName() = 0;
  virtual const char* GetPath() = 0;
  virtual const int* GetRWCapabilities(
      int* count) = 0;            // bits, to be summed: 2^(disc type + 8) writes that type
  virtual int GetDiscType() = 0;  // DiscType; dtNone also when the drive is busy
  virtual bool IsBlank() = 0;
  virtual double GetCapacity() = 0;  // bytes, after erasing
  virtual const DiscSpeeds* GetSpeeds(int* count) = 0;
  virtual const RecordModes* GetRecordModes(int* count) = 0;
  virtual const EraseModes* GetEraseModes(int* count) = 0;
  virtual void Eject() = 0;  // returns at once
  virtual void Release() = 0;

 protected:
  ~IDevice() = default;
};

enum DeviceChangeType { dcAdded = 1, dcRemoved = 2 };

struct IDeviceMonitoring {  // called on the manager's thread; the device is lent for the call
  virtual void HandleDeviceChange(IDevice* device, DeviceChangeType change) = 0;

 protected:
  ~IDeviceMonitoring() = default;
};

struct IDeviceListLock {  // recursive, for the callers alone: the manager never waits for it
  virtual bool Lock(int ms) = 0;
  virtual void Unlock() = 0;

 protected:
  ~IDeviceListLock() = default;
};

struct BurnSetupInfo {
  int kind = 3;  // 2 ISO image, 3 folder
  const char *folder = "", *iso = "", *label = "";
  int erase = 0, record = 0, speed = 0;
};

struct BurnState {
  uint8_t state = 0;     // 0 to 2 running, 3 aborted, 4 failed, 5 finished; from 3 on the drive is free again
  uint8_t subStage = 0;  // DiscSubStage
  double percent = 0;
  int32_t error = 0;  // DiscError
};

struct IBurnner {
  virtual bool Setup(BurnSetupInfo* info) = 0;  // texts are copied; false: no DVD-Video folder or ISO there
  virtual bool Start() = 0;                     // returns once its thread runs
  virtual const BurnState* GetState() = 0;
  virtual void Stop() = 0;  // never interrupts an erase or a write
  virtual void Release() = 0;

 protected:
  ~IBurnner() = default;
};

// "DiscBurn". Devices stay valid until the manager ends; a refresh puts a new one into the list.
struct IBurnnerMgr {
  virtual void SetDeviceMonitor(IDeviceMonitoring* monitor) = 0;  // null returns when no call is under way
  virtual int RescanDevices() = 0;                                // the number of drives; touches no disc
  virtual IDevice* GetDevice(int index) = 0;
  virtual IDevice* GetDeviceByPath(const char* path) = 0;
  virtual IDevice* RefreshDevice(
      const char* path) = 0;  // reads the disc, up to a minute; null: the drive is gone
  virtual IBurnner* CreateBurnner(const char* path) = 0;  // the caller's
  virtual IDeviceListLock* GetDeviceListLock() = 0;

 protected:
  ~IBurnnerMgr() = default;
};

}  // namespace AVBased
