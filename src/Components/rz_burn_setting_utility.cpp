/*
 * Keeps a window's list of drives and its list box in step, supplies the messages about discs, and
 * reads a disc on a thread of its own. A full refresh fills the list first and
 * updateBurnerDeviceControl then rebuilds the box. Later changes go through processDeviceChange,
 * which alters both at the same index. Drives are told apart by their path, because the lists hold
 * clones and not the manager's own objects.
 */
#include "Components/rz_burn_setting_utility.h"

#include <QComboBox>

#include "KavroBased/service/Guard.h"

using AVBased::IDevice;

namespace {

void Show(IDevice* device, QComboBox* box) {
  if (box) box->addItem(QString::fromUtf8(device->GetName()), QString::fromUtf8(device->GetPath()));
}

}  // namespace

void refreshBurnerDevice(AVBased::IBurnnerMgr* manager, BurnerDevices& devices) {
  Guard([&] {
    NotNull(manager);
    // Cleared before the scan, so a scan that fails leaves no drives from earlier in the list.
    devices.clear();
    const int count = manager->RescanDevices();
    for (int i = 0; i < count; ++i)
      if (IDevice* device = manager->GetDevice(i)) devices.emplace_back(device->Clone());
  });
}

void updateBurnerDeviceControl(const BurnerDevices& devices, QComboBox* box) {
  Guard([&] {
    NotNull(box)->clear();
    for (const Owned<IDevice>& device : devices) Show(device.get(), box);
  });
}

void processDeviceChange(IDevice* device, AVBased::DeviceChangeType change, BurnerDevices& devices,
                         QComboBox* box) {
  Guard([&] {
    const int index = FindBurner(devices, QString::fromUtf8(NotNull(device)->GetPath()));
    // A removal of an unknown drive and a second arrival of a known one are ignored. Without the
    // second test a drive would be listed twice.
    if (change == AVBased::dcRemoved && index >= 0) {
      devices.erase(devices.begin() + index);
      if (box) box->removeItem(index);
    } else if (change == AVBased::dcAdded && index < 0) {
      // Both lists grow at the end, which keeps their indexes equal; removal relies on that.
      Show(devices.emplace_back(device->Clone()).get(), box);
    }
  });
}

bool burn_device_path_equal_to(IDevice* device, const QString& path) {
  return device && QString::fromUtf8(device->GetPath()) == path;
}

int FindBurner(const BurnerDevices& devices, const QString& path) {
  for (size_t i = 0; i < devices.size(); ++i)
    if (burn_device_path_equal_to(devices[i].get(), path)) return static_cast<int>(i);
  return -1;
}

QString QueryCheckDiscNotifyMessage(CheckDiscANotifyType type) {
  switch (type) {
    case e_SelectBurner:
      return QObject::tr("Please Select a Disc Burner", "请选择一个刻录机");
    case e_NoBurner:
      return QObject::tr("No Disc Burner founded", "未找到刻录机");
    case e_NoDisc:
      return QObject::tr("No disc in burner,please insert a writable disc",
                         "刻录机中没有光盘，请插入可写入的光盘");
    case e_AskErase:
      return QObject::tr("there's old data in the disc,erase?", "光盘中有旧数据，要擦除吗？");
    case e_DiscNotEmpty:
      return QObject::tr("disc is not empty,please insert a writable disc",
                         "光盘不是空的，请插入可写入的光盘");
    case e_WaitForDevice:
      return QObject::tr("Waiting for device......", "正在等待设备......");
  }
  // Reached only by a number that is none of the enum's values.
  return {};
}

// Runs on the new thread and fills both fields without a lock, so they must not be read before the
// thread has finished.
void CRZRefreshBunerThread::run() {
  m_device = m_manager->RefreshDevice(m_path.toUtf8());
  m_trouble = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
}
