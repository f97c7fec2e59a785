#pragma once

#include <QObject>
#include <functional>
#include <vector>

#include "Components/rz_burn_setting_utility.h"

// The drives that a window offers, in its list box if it has one, and the check of the disc in one of them.
class CBurnerList final : public QObject {
  Q_OBJECT

 public:
  explicit CBurnerList(QWidget* window, QComboBox* box = nullptr);

  void SetBurnerMgr(AVBased::IBurnnerMgr* manager);  // not owned; before anything else
  AVBased::IBurnnerMgr* GetBurnerMgr() const { return m_manager; }

  // Looks for drives anew, unless a disc is being checked. The first becomes the current.
  void refreshBurner();
  // The same for a window that is shown: its current drive stays so, as long as it is there.
  void Reappear();
  bool IsEmpty() const { return m_devices.empty(); }
  AVBased::IDevice* GetCurrent() const;  // lent; null without drives
  void Eject();

  // Sees to it that a drive, the current one or without a list box the one with this path, holds a disc that
  // can be written. The user is asked before a disc is erased, and can change it. `fits` says whether the
  // data fit on the disc, and asks or tells the user when they don't. Returns the drive as it was then. Null:
  // the job must not start, and the user knows why.
  using Fits = std::function<bool(AVBased::IDevice*)>;
  Owned<AVBased::IDevice> checkDiscAvailable(const Fits& fits, const QString& path = {});

 public slots:
  // A drive came or went. A hidden window looks for itself when it is shown.
  void slot_BurnDeviceChanged(AVBased::IDevice* device, AVBased::DeviceChangeType change);

 signals:
  void signal_Changed();

 private:
  struct Change {
    Owned<AVBased::IDevice> device;
    AVBased::DeviceChangeType change;
  };

  int GetCurrentIndex() const;
  void Follow(AVBased::IDevice* device, AVBased::DeviceChangeType change);
  Owned<AVBased::IDevice> Check(const Fits& fits, const QString& path);
  AVBased::IDevice* Reopen(int index, QString& trouble);

  QWidget* const m_window;
  QComboBox* const m_box;
  AVBased::IBurnnerMgr* m_manager = nullptr;
  BurnerDevices m_devices;
  bool m_checking = false;
  std::vector<Change> m_heldBack;  // while a disc is checked
};
