/*
 * Measures what a quick burn will write, compares that with the room on the disc, and sets up a
 * burner for it. The work type decides throughout whether the path of the image or of the folder
 * is read.
 */
#include "Components/CRZBurnDiscInfo.h"

#include <QDirIterator>
#include <QFileInfo>

#include "Components/CDeviceListLocked.h"
#include "KavroBased/service/Exception.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/windows/MessageBoxes.h"

using AVBased::IBurnner;

QString CRZBurnDiscInfo::KindText() const {
  return m_workType == e_BurnISO ? tr("ISO file", "ISO 文件") : tr("DVD floder", "DVD 文件夹");
}

qint64 CRZBurnDiscInfo::calcBurnFileSize() const {
  return calc_file_size(QFileInfo(m_workType == e_BurnISO ? m_image : m_folder));
}

qint64 CRZBurnDiscInfo::calc_file_size(const QFileInfo& source) {
  // A path that doesn't exist is no folder either, and its size is 0.
  if (!source.isDir()) return source.size();
  qint64 size = 0;
  // It enters no folder twice, so links that lead in a circle end.
  QDirIterator files(source.filePath(), QDir::Files | QDir::Hidden,
                     QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
  while (files.hasNext()) size += files.nextFileInfo().size();
  return size;
}

bool CRZBurnDiscInfo::checkBurnDiscSize(AVBased::IDevice* device, QWidget* over) const {
  if (!device) return false;
  const qint64 size = calcBurnFileSize(), room = static_cast<qint64>(device->GetCapacity());
  // An exact fit is refused too: 4700 bytes for a disc with room for 4700 bring up the message.
  if (size < room) return true;
  ExecWarningMessageBox(over,
                        tr("Insufficient disc space.\n%1 size:%2,disc size:%3\nPlease insert another disc.",
                           "光盘空间不足。\n%1大小：%2，光盘大小：%3\n请插入另一张光盘。")
                            .arg(KindText(), FormatBytesToStr2(size), FormatBytesToStr2(room)));
  return false;
}

Owned<IBurnner> CRZBurnDiscInfo::CreateBurnner(AVBased::IBurnnerMgr* manager) const {
  Owned<IBurnner> burnner;
  {
    // The list is held still only while the drive is looked up; Setup() runs after the lock is
    // released.
    const CDeviceListLocked locked(manager);
    burnner.reset(NotNull(manager->CreateBurnner(m_burner.toUtf8())));
  }
  const bool isImage = m_workType == e_BurnISO;
  const QByteArray path = (isImage ? m_image : m_folder).toUtf8(), label = m_label.toUtf8();
  // This holds bare pointers into path and label, so both must live until Setup() has returned. An
  // image goes with 2 and a folder with 3, and the path of the other kind is left empty.
  AVBased::BurnSetupInfo info{isImage ? 2 : 3,
                              isImage ? "" : path.data(),
                              isImage ? path.data() : "",
                              isImage ? "" : label.data(),
                              m_eraseMode,
                              m_recordMode,
                              m_speed};
  return burnner->Setup(&info) ? std::move(burnner) : nullptr;
}
