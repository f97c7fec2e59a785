#pragma once

#include <QMap>
#include <QString>
#include <QVariant>
#include <future>

#include "platform/ICredentialStore.h"
#include "platform/Owned.h"

class QSettings;

// The user's settings, by key (AppConfigKeys.h). They live in memory and reach the disk once, when the
// process ends normally. GUI thread only.
class CAppVariableInfo {
 public:
  static CAppVariableInfo* GetInstance();  // first called by CAppFixedInfo::ReadInfos
  explicit CAppVariableInfo(const QString& appFolder);
  ~CAppVariableInfo();
  CAppVariableInfo(const CAppVariableInfo&) = delete;
  CAppVariableInfo& operator=(const CAppVariableInfo&) = delete;

  void InitInfos();  // takes the values of the settings file over those in memory

  // The stored value, else `def`, else the setting's own default. What is returned is stored from then on.
  // Pass no `def` to get the setting's own default. It has the type it was set with, or text when it comes
  // from a file: convert it, and check its range.
  // Throws CBaseException when a default folder can't be made.
  QVariant GetInfoValue(QString key, QVariant def = {});
  bool SetInfoValue(QString key, QVariant value);  // false: this machine can't do that
  QVariant GetInfoDefaultValue(QString key);       // throws like GetInfoValue

  // The media access key lies in the keyring, which may take its time and ask for a password. This has it
  // asked on a thread of its own, once. When the answer is there, reading that setting doesn't wait.
  struct KeyringAnswer {
    CredResult result;  // Unavailable: a new key will hardly be kept
    std::string key;
  };
  std::shared_future<KeyringAnswer> AskForAccessKey();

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
  bool ReadInfos();
  void Sync();
  void LoadAccessKey();
  void SaveAccessKey(QSettings& file);
  QVariant ComputeDefault(const QString& key);
  QString DefaultText(const char* key) const { return m_mapDefaultInfos.value(key).toString(); }

  const QString m_appFolder;
  QString m_userFile;
  QMap<QString, QVariant> m_mapDefaultInfos;
  QMap<QString, QVariant> m_mapVarInfos;

  std::shared_future<KeyringAnswer> m_keyringAnswer;
  Owned<ICredentialStore> m_credentials;
  QString m_keptAccessKey;  // what the credential store is known to hold
};
