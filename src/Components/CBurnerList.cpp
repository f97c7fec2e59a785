/*
 * Keeps the drives and their list box in step, and leads the user to a writable disc in one of
 * them. The check waits in nested event loops, where slots go on being called. So while m_checking
 * is set, refreshes return at once and drive changes are held back; they are applied in their
 * order when the check ends.
 */
#include "Components/CBurnerList.h"

#include <QComboBox>
#include <QEventLoop>
#include <QSignalBlocker>
#include <algorithm>

#include "Components/CDeviceListLocked.h"
#include "Components/disc_burn_utility.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/VWaitingBlockDlg.h"

using AVBased::IBurnnerMgr;
using AVBased::IDevice;

CBurnerList::CBurnerList(QWidget* window, QComboBox* box) : QObject(window), m_window(window), m_box(box) {}

void CBurnerList::SetBurnerMgr(IBurnnerMgr* manager) { m_manager = manager; }

void CBurnerList::refreshBurner() {
  // A window that is shown again asks too. The user is being asked about the current drive, which must stay.
  if (m_checking) return;
  Guard([&] {
    const CDeviceListLocked locked(m_manager);
    const QSignalBlocker quiet(m_box);  // nobody has chosen another drive
    refreshBurnerDevice(m_manager, m_devices);
    if (m_box) updateBurnerDeviceControl(m_devices, m_box);
  });
  emit signal_Changed();
}

void CBurnerList::Reappear() {
  const QVariant current = m_box->currentData();
  refreshBurner();
  const QSignalBlocker quiet(m_box);
  m_box->setCurrentIndex(std::max(m_box->findData(current), 0));
}

// ---- The list

// Where nothing is chosen, the last one.
int CBurnerList::GetCurrentIndex() const {
  const int count = static_cast<int>(m_devices.size()), chosen = m_box->currentIndex();
  // With three drives, -1 gives 2, 1 stays 1, and 3 gives -1. Without drives, -1 gives 0 - 1 = -1,
  // which GetCurrent() turns into null.
  return chosen < 0 ? count - 1 : chosen < count ? chosen : -1;
}

IDevice* CBurnerList::GetCurrent() const {
  const int index = GetCurrentIndex();
  return index < 0 ? nullptr : m_devices[static_cast<size_t>(index)].get();
}

void CBurnerList::Eject() {
  if (IDevice* device = GetCurrent()) device->Eject();
}

void CBurnerList::slot_BurnDeviceChanged(IDevice* device, AVBased::DeviceChangeType change) {
  if (m_checking)
    m_heldBack.push_back({Owned<IDevice>(device->Clone()), change});
  else if (m_window->isVisible())
    Follow(device, change);
}

void CBurnerList::Follow(IDevice* device, AVBased::DeviceChangeType change) {
  processDeviceChange(device, change, m_devices, m_box);
  emit signal_Changed();
}

// ---- The check

Owned<IDevice> CBurnerList::checkDiscAvailable(const Fits& fits, const QString& path) {
  m_checking = true;
  Owned<IDevice> device = Guard(Owned<IDevice>(), [&] { return Check(fits, path); });
  m_checking = false;
  // The flag is down before the replay, and exchange() empties the member first, so a check
  // started by a listener of signal_Changed() collects its changes in a fresh list.
  for (const Change& change : std::exchange(m_heldBack, {})) Follow(change.device.get(), change.change);
  return device;
}

Owned<IDevice> CBurnerList::Check(const Fits& fits, const QString& path) {
  using Buttons = QDialogButtonBox;
  for (;;) {
    const int index = m_box ? GetCurrentIndex() : FindBurner(m_devices, path);
    if (index < 0) {
      ExecWarningMessageBox(m_window, QueryCheckDiscNotifyMessage(m_box ? e_SelectBurner : e_NoBurner));
      return nullptr;
    }
    QString trouble;
    IDevice* device = Reopen(index, trouble);
    if (!device) continue;

    QString notice = QueryCheckDiscNotifyMessage(e_DiscNotEmpty);
    const int type = device->GetDiscType();
    const bool isDVD = type >= AVBased::dtDVDR && type <= AVBased::dtDVDPlusRDL;
    // No disc by itself means an empty drive; only together with a trouble text does the drive
    // count as unusable.
    const bool isInUse = type == AVBased::dtNone && !trouble.isEmpty();
    if (isInUse) {
      notice = tr("The burner can't be used.", "无法使用刻录机。") + "\n" + trouble;
    } else if (!isDVD || !AVBased::check_device_disc_compatibility(device, false)) {
      notice = QueryCheckDiscNotifyMessage(e_NoDisc);
    } else if (device->IsBlank()) {
      return Owned<IDevice>(fits(device) ? device->Clone() : nullptr);
    } else if (AVBased::device_support_erasemode(device, 1) || AVBased::device_support_erasemode(device, 2)) {
      // The size comes first, so nobody is asked to erase a disc that the data won't fit on.
      const bool agreed =
          fits(device) && ExecWarningMessageBox(m_window, QueryCheckDiscNotifyMessage(e_AskErase),
                                                Buttons::Yes | Buttons::No, Buttons::No);
      return Owned<IDevice>(agreed ? device->Clone() : nullptr);
    }
    // This is reached without a usable disc, with a full one that can't be erased, or with a drive
    // in use. Ok starts another round, which looks up the drive and reads it again.
    if (!isInUse) device->Eject();
    if (!ExecWarningMessageBox(m_window, notice, Buttons::Ok | Buttons::Cancel)) return nullptr;
  }
}

// Null: the drive is gone, and no longer in the list. trouble: why its disc can't be told, if so.
IDevice* CBurnerList::Reopen(int index, QString& trouble) {
  const CDeviceListLocked locked(m_manager);
  // The reference has to survive the event loop below. It does because m_checking keeps slots from
  // changing the vector meanwhile.
  Owned<IDevice>& listed = m_devices[static_cast<size_t>(index)];
  CRZRefreshBunerThread thread(m_manager, QString::fromUtf8(listed->GetPath()));
  {
    VWaitingBlockDlg waiting(m_window, QueryCheckDiscNotifyMessage(e_WaitForDevice));
    QEventLoop loop;
    // The signal is sent from the other thread and queued for this one, so the loop ends even if
    // the thread finishes before exec() is reached.
    connect(&thread, &QThread::finished, &loop, &QEventLoop::quit);
    thread.start();
    waiting.show();
    loop.exec();
  }
  // The loop also ends when the application quits. A QThread must not be destroyed while it runs,
  // so it is waited for before the exception leaves.
  if (!thread.isFinished()) {
    thread.wait();
    Throw(e_ProcessState, "The program ends");
  }
  if (!thread.GetResultDevice()) {
    // This takes the entry out of the list, so `listed` must not be used afterwards.
    Follow(listed.get(), AVBased::dcRemoved);
    return nullptr;
  }
  trouble = thread.GetTrouble();
  // The old device ends here, and with it any pointer to it that GetCurrent() lent before.
  listed.reset(thread.GetResultDevice()->Clone());
  return listed.get();
}
