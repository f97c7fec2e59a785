#pragma once

#include <QCoreApplication>
#include <QString>

#include "platform/IBurnnerMgr.h"
#include "platform/Owned.h"

class QWidget;

// A quick burn: what is written, and how. The last one can be repeated.
struct CRZBurnDiscInfo {
  Q_DECLARE_TR_FUNCTIONS(CRZBurnDiscInfo)

 public:
  enum BurnDiscWorkType { e_BurnDVDFloder = 0, e_BurnISO = 1 };
  static constexpr qint64 largestDisc = 8'500'000'000;  // bytes, of a DVD with two layers

  BurnDiscWorkType workType = e_BurnDVDFloder;
  QString source;  // the folder or the image
  QString label;   // an image brings its own
  QString burner;  // a drive's path
  int eraseMode = 0, recordMode = 0, speed = 0;

  QString KindText() const;
  qint64 calcBurnFileSize() const;                                        // bytes; 0: nothing there
  bool checkBurnDiscSize(AVBased::IDevice* device, QWidget* over) const;  // tells the user when it won't fit

  // Set up and ready to start. Null: it refuses the source. Throws when the drive is gone.
  Owned<AVBased::IBurnner> CreateBurnner(AVBased::IBurnnerMgr* manager) const;
};
