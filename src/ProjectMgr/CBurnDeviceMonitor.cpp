/*
 * Passes a device change on to this object's own thread, with a copy that the queued call keeps
 * alive.
 */
#include "ProjectMgr/CBurnDeviceMonitor.h"

#include <memory>

#include "platform/Owned.h"

void CBurnDeviceMonitor::HandleDeviceChange(AVBased::IDevice* device, AVBased::DeviceChangeType change) {
  const std::shared_ptr<AVBased::IDevice> kept(device->Clone(), EndObject());
  QMetaObject::invokeMethod(
      this, [=, this] { emit signal_BurnDeviceChanged(kept.get(), change); }, Qt::QueuedConnection);
}
