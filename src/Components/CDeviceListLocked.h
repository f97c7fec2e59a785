/*
 * Locks in the constructor and unlocks in the destructor, so an early return or an exception
 * unlocks too. A copy would unlock twice.
 */
#pragma once

#include "platform/IBurnnerMgr.h"

// Holds the burner manager's list of drives still.
class CDeviceListLocked {
 public:
  explicit CDeviceListLocked(AVBased::IBurnnerMgr* manager) : m_lock(manager->GetDeviceListLock()) {
    m_lock->Lock(-1);
  }
  ~CDeviceListLocked() { m_lock->Unlock(); }
  CDeviceListLocked(const CDeviceListLocked&) = delete;
  CDeviceListLocked& operator=(const CDeviceListLocked&) = delete;

 private:
  AVBased::IDeviceListLock* const m_lock;
};
