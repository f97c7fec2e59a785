#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

// The product constants, from the AppConfig file beside the program.
class CAppFixedInfo {
 public:
  static CAppFixedInfo* GetInstance();
  explicit CAppFixedInfo(const QString& appFolder) : m_appFolder(appFolder) {}

  // Called once, before anything asks for a setting: the constants name the application, and so the folder
  // in which its settings lie. False leaves everything as it was; the reason is the last exception.
  bool ReadInfos();

  QVariant GetInfoValue(const QString& key) const;  // invalid when there is no such constant

 private:
  void AfterReadKeyInfos();

  const QString m_appFolder;
  QMap<QString, QVariant> m_mapInfos;
};
