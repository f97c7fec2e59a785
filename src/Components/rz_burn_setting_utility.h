#pragma once

#include <QThread>
#include <vector>

#include "platform/IBurnnerMgr.h"
#include "platform/Owned.h"

class QComboBox;

// A window's own list of drives, and the list box that shows them in the same order, if it has one. All on
// the GUI thread. What goes wrong is the last exception.
using BurnerDevices = std::vector<Owned<AVBased::IDevice>>;

void refreshBurnerDevice(AVBased::IBurnnerMgr* manager,
                         BurnerDevices& devices);  // with the manager's list locked
void updateBurnerDeviceControl(const BurnerDevices& devices, QComboBox* box);
void processDeviceChange(AVBased::IDevice* device, AVBased::DeviceChangeType change, BurnerDevices& devices,
                         QComboBox* box);
bool burn_device_path_equal_to(AVBased::IDevice* device, const QString& path);
int FindBurner(const BurnerDevices& devices, const QString& path);  // or -1

enum CheckDiscANotifyType {
  e_SelectBurner,
  e_NoBurner,
  e_NoDisc,
  e_AskErase,
  e_DiscNotEmpty,
  e_WaitForDevice
};
QString QueryCheckDiscNotifyMessage(CheckDiscANotifyType type);

// Reads the disc in a drive, which can take a minute. Its results are there when it has finished.
class CRZRefreshBunerThread final : public QThread {
 public:
  CRZRefreshBunerThread(AVBased::IBurnnerMgr* manager, const QString& path, QObject* parent = nullptr)
      : QThread(parent), m_manager(manager), m_path(path) {}
  AVBased::IDevice* GetResultDevice() const { return m_device; }  // lent; null: the drive is gone
  QString GetTrouble() const { return m_trouble; }                // why the disc can't be told; empty: it can

 private:
  void run() override;

  AVBased::IBurnnerMgr* const m_manager;
  const QString m_path;
  AVBased::IDevice* m_device = nullptr;
  QString m_trouble;
};
