/*
 * Counts a device's references, deleting it at the last Release, and lends its lists as pointers
 * into the object, without copying.
 */
#include "disc/burn/CDevice.h"

#include "KavroBased/service/Guard.h"

AVBased::IDevice* CDevice::Clone() {
  ++references_;
  return this;
}

void CDevice::Release() {
  if (--references_ == 0) delete this;
}

void CDevice::Eject() {
  Guard([&] { GetDriveBay().StartEjecting(state_.path); });
}

const int* CDevice::Lend(const std::vector<int>& list, int* count) {
  if (count) *count = static_cast<int>(list.size());
  return list.data();
}
