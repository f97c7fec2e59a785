#include "Components/CBurnerList.h"

#include <QComboBox>
#include <QEventLoop>
#include <QSignalBlocker>
#include <QThread>

#include "Components/CDeviceListLocked.h"
#include "Components/disc_burn_utility.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/VWaitingBlockDlg.h"

using AVBased::IBurnnerMgr;
using AVBased::IDevice;

namespace {

// Reads the disc in a drive, which can take a minute.
class CRZRefreshBunerThread final : public QThread {
 public:
  CRZRefreshBunerThread(IBurnnerMgr* manager, IDevice* device)
      : m_manager(manager), m_path(device->GetPath()) {}
  IDevice* GetResultDevice() const { return m_device; }  // lent; null: the drive is gone
  QString GetTrouble() const { return m_trouble; }       // why the disc can't be told; empty: it can

 private:
  void run() override {
    m_device = m_manager->RefreshDevice(m_path);
    m_trouble = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
  }

  IBurnnerMgr* const m_manager;
  const QByteArray m_path;
  IDevice* m_device = nullptr;
  QString m_trouble;
};

}  // namespace

CBurnerList::CBurnerList(QWidget* window, QComboBox* box) : QObject(window), m_window(window), m_box(box) {}

void CBurnerList::SetBurnerMgr(IBurnnerMgr* manager) { m_manager = manager; }

void CBurnerList::refreshBurner() {
  // A window that is shown again asks too. The user is being asked about the current drive, which must stay.
  if (m_checking) return;
  Guard([&] {
    const CDeviceListLocked locked(m_manager);
    const QSignalBlocker quiet(m_box);  // nobody has chosen another drive
    m_devices.clear();
    if (m_box) m_box->clear();
    const int count = m_manager->RescanDevices();
    for (int i = 0; i < count; ++i)
      if (IDevice* device = m_manager->GetDevice(i)) processDeviceChange(device, AVBased::dcAdded);
  });
  emit signal_Changed();
}

// ---- The list

int CBurnerList::Find(const QString& path) const {
  for (size_t i = 0; i < m_devices.size(); ++i)
    if (QString::fromUtf8(m_devices[i]->GetPath()) == path) return static_cast<int>(i);
  return -1;
}

// Where nothing is chosen, the last one.
int CBurnerList::GetCurrentIndex() const {
  const int count = static_cast<int>(m_devices.size()), chosen = m_box->currentIndex();
  return chosen < 0 ? count - 1 : chosen < count ? chosen : -1;
}

IDevice* CBurnerList::GetCurrent() const {
  const int index = GetCurrentIndex();
  return index < 0 ? nullptr : m_devices[static_cast<size_t>(index)].get();
}

void CBurnerList::Eject() {
  if (IDevice* device = GetCurrent()) device->Eject();
}

void CBurnerList::Remove(int index) {
  const Owned<IDevice> removed = std::move(m_devices[static_cast<size_t>(index)]);
  m_devices.erase(m_devices.begin() + index);
  if (m_box) m_box->removeItem(index);
  emit signal_Changed();
}

void CBurnerList::slot_BurnDeviceChanged(IDevice* device, AVBased::DeviceChangeType change) {
  if (m_checking)
    m_heldBack.push_back({Owned<IDevice>(device->Clone()), change});
  else if (m_window->isVisible())
    processDeviceChange(device, change);
}

void CBurnerList::processDeviceChange(IDevice* device, AVBased::DeviceChangeType change) {
  const QString path = QString::fromUtf8(device->GetPath());
  const int index = Find(path);
  if (change == AVBased::dcRemoved && index >= 0) Remove(index);
  if (change != AVBased::dcAdded || index >= 0) return;
  m_devices.emplace_back(device->Clone());
  if (m_box) m_box->addItem(QString::fromUtf8(device->GetName()), path);
  emit signal_Changed();
}

// ---- The check

Owned<IDevice> CBurnerList::checkDiscAvailable(const Fits& fits, const QString& path) {
  m_checking = true;
  Owned<IDevice> device = Guard(Owned<IDevice>(), [&] { return Check(fits, path); });
  m_checking = false;
  for (const Change& change : std::exchange(m_heldBack, {}))
    processDeviceChange(change.device.get(), change.change);
  return device;
}

Owned<IDevice> CBurnerList::Check(const Fits& fits, const QString& path) {
  using Buttons = QDialogButtonBox;
  for (;;) {
    const int index = m_box ? GetCurrentIndex() : Find(path);
    if (index < 0) {
      ExecWarningMessageBox(m_window, m_box ? tr("Please Select a Disc Burner", "请选择一个刻录机")
                                            : tr("No Disc Burner founded", "未找到刻录机"));
      return nullptr;
    }
    QString trouble;
    IDevice* device = Reopen(index, trouble);
    if (!device) continue;

    QString notice =
        tr("disc is not empty,please insert a writable disc", "光盘不是空的，请插入可写入的光盘");
    const int type = device->GetDiscType();
    const bool isDVD = type >= AVBased::dtDVDR && type <= AVBased::dtDVDPlusRDL;
    const bool isInUse = type == AVBased::dtNone && !trouble.isEmpty();
    if (isInUse) {
      notice = tr("The burner can't be used.", "无法使用刻录机。") + "\n" + trouble;
    } else if (!isDVD || !AVBased::check_device_disc_compatibility(device, false)) {
      notice = tr("No disc in burner,please insert a writable disc", "刻录机中没有光盘，请插入可写入的光盘");
    } else if (device->IsBlank()) {
      return Owned<IDevice>(fits(device) ? device->Clone() : nullptr);
    } else if (AVBased::device_support_erasemode(device, 1) || AVBased::device_support_erasemode(device, 2)) {
      const bool agreed = fits(device) && ExecWarningMessageBox(m_window,
                                                                tr("there's old data in the disc,erase?",
                                                                   "光盘中有旧数据，要擦除吗？"),
                                                                Buttons::Yes | Buttons::No, Buttons::No);
      return Owned<IDevice>(agreed ? device->Clone() : nullptr);
    }
    if (!isInUse) device->Eject();
    if (!ExecWarningMessageBox(m_window, notice, Buttons::Ok | Buttons::Cancel)) return nullptr;
  }
}

// Null: the drive is gone, and no longer in the list. trouble: why its disc can't be told, if so.
IDevice* CBurnerList::Reopen(int index, QString& trouble) {
  const CDeviceListLocked locked(m_manager);
  Owned<IDevice>& listed = m_devices[static_cast<size_t>(index)];
  CRZRefreshBunerThread thread(m_manager, listed.get());
  {
    VWaitingBlockDlg waiting(m_window, tr("Waiting for device......", "正在等待设备......"));
    QEventLoop loop;
    connect(&thread, &QThread::finished, &loop, &QEventLoop::quit);
    thread.start();
    waiting.show();
    loop.exec();
  }
  if (!thread.isFinished()) {
    thread.wait();
    Throw(e_ProcessState, "The program ends");
  }
  if (!thread.GetResultDevice()) return Remove(index), nullptr;
  trouble = thread.GetTrouble();
  listed.reset(thread.GetResultDevice()->Clone());
  return listed.get();
}
