#pragma once

#include <QObject>

// Tells how far a project is loaded. The program stores no projects, so nobody makes one.
class CRZProjectMgr : public QObject {
  Q_OBJECT

 signals:
  void signal_LoadProgressChanged();
};
