#pragma once

#include <QObject>

#include "platform/IBurnnerMgr.h"

// Hears from the burner manager, on that one's thread, of drives that come and go, and tells the windows on
// theirs.
class CBurnDeviceMonitor final : public QObject, public AVBased::IDeviceMonitoring {
  Q_OBJECT

 public:
  using QObject::QObject;

  void HandleDeviceChange(AVBased::IDevice* device, AVBased::DeviceChangeType change) override;

 signals:
  // The device is lent for the call: connect directly.
  void signal_BurnDeviceChanged(AVBased::IDevice* device, AVBased::DeviceChangeType change);
};
