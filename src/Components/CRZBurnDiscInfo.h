#pragma once

#include <QCoreApplication>
#include <QString>

#include "platform/IBurnnerMgr.h"
#include "platform/Owned.h"

class QFileInfo;
class QWidget;

// A quick burn: what is written, and how. The last one can be repeated.
class CRZBurnDiscInfo {
  Q_DECLARE_TR_FUNCTIONS(CRZBurnDiscInfo)

 public:
  enum BurnDiscWorkType { e_BurnDVDFloder = 0, e_BurnISO = 1 };
  static constexpr qint64 largestDisc = 8'500'000'000;  // bytes, of a DVD with two layers

  BurnDiscWorkType GetWorkType() const { return m_workType; }  // which of the two paths counts
  void SetWorkType(BurnDiscWorkType type) { m_workType = type; }
  QString GetDVDFloderPath() const { return m_folder; }
  void SetDVDFloderPath(QString path) { m_folder = path; }
  QString GetISOPath() const { return m_image; }
  void SetISOPath(QString path) { m_image = path; }
  QString GetDVDLabel() const { return m_label; }  // an image brings its own
  void SetDVDLabel(QString label) { m_label = label; }
  QString GetBurnerPath() const { return m_burner; }
  void SetBurnerPath(QString path) { m_burner = path; }
  int GetEraseMode() const { return m_eraseMode; }
  void SetEraseMode(int mode) { m_eraseMode = mode; }
  int GetRecordMode() const { return m_recordMode; }
  void SetRecordMode(int mode) { m_recordMode = mode; }
  int GetBurnSpeed() const { return m_speed; }
  void SetBurnSpeed(int speed) { m_speed = speed; }

  QString KindText() const;
  static qint64 calc_file_size(const QFileInfo& source);                  // of a folder: all that is in it
  qint64 calcBurnFileSize() const;                                        // bytes; 0: nothing there
  bool checkBurnDiscSize(AVBased::IDevice* device, QWidget* over) const;  // tells the user when it won't fit

  // Set up and ready to start. Null: it refuses the source. Throws when the drive is gone.
  Owned<AVBased::IBurnner> CreateBurnner(AVBased::IBurnnerMgr* manager) const;

 private:
  BurnDiscWorkType m_workType = e_BurnDVDFloder;
  QString m_folder, m_image, m_label, m_burner;
  int m_eraseMode = 0, m_recordMode = 0, m_speed = 0;
};
