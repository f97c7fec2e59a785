#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

// The user's settings, by key (AppConfigKeys.h). They live in memory and reach the disk once, when the
// process ends normally. GUI thread only.
class CAppVariableInfo {
 public:
  static CAppVariableInfo* GetInstance();  // first called by CAppFixedInfo::ReadInfos

  void InitInfos();  // takes the values of the settings file over those in memory

  // The stored value, else `def`, else the setting's own default. What is returned is stored from then on.
  // Pass no `def` to get the setting's own default. It has the type it was set with, or text when it comes
  // from a file: convert it, and check its range.
  // Throws CBaseException when a default folder can't be made.
  QVariant GetInfoValue(QString key, QVariant def = {});
  bool SetInfoValue(QString key, QVariant value);  // false: this machine can't do that
  QVariant GetInfoDefaultValue(QString key);       // throws like GetInfoValue

  bool Reset(const QString& key);  // false: it has no default. Throws like GetInfoValue
  void ResetAll();

  // Folders, without a trailing separator. All but the first are made when missing; the last three throw
  // CBaseException when that fails.
  QString GetAppHomePath();
  QString GetAppLogPath();  // the log file itself
  QString GetDefaultOutputPath();
  QString GetDefaultVideoLibPath();
  QString GetSnapShotDefaultSavePath();
  void ResetVideoLibPaths(bool clear);

 private:
  CAppVariableInfo();
  ~CAppVariableInfo();
  bool ReadInfos();
  void Sync();

  QMap<QString, QVariant> m_mapDefaultInfos;
  QMap<QString, QVariant> m_mapVarInfos;
};
