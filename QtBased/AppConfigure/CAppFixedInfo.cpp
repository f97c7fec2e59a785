/*
 * Loads the product constants from an XML file whose SHA-1 must match the .key file beside it.
 * After that check ReadInfos fills the map, and AfterReadKeyInfos turns relative paths into URLs,
 * names the Qt application and only then creates the settings object. GetInfoValue just looks into
 * that map, so it yields invalid values until ReadInfos has run.
 */
#include "QtBased/AppConfigure/CAppFixedInfo.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QFile>
#include <QUrl>

#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/AttributesFile.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

namespace {

QByteArray Content(const QString& path) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly))
    Throw(e_FileOperation, "Can't open " + path.toStdString() + ": " + file.errorString().toStdString());
  return file.readAll();
}

}  // namespace

CAppFixedInfo* CAppFixedInfo::GetInstance() {
  static CAppFixedInfo instance(QCoreApplication::applicationDirPath());
  return &instance;
}

bool CAppFixedInfo::ReadInfos() {
  return Guard(false, [&] {
    const QString path = m_appFolder + "/AppConfig_" + FIXED_INFO_DEFAULT_APP_LANGUAGE;
    const QByteArray checksum = QCryptographicHash::hash(Content(path + ".xml"), QCryptographicHash::Sha1);
    // toHex gives lowercase digits, so the key must be lowercase too; trimmed() lets it end with a
    // newline.
    if (Content(path + ".key").trimmed() != checksum.toHex())
      Throw(e_General, path.toStdString() + ".xml is damaged: install the program again");
    ReadAttributesFile(path + ".xml", "AppConfig", m_mapInfos);
    AfterReadKeyInfos();
    return true;
  });
}

void CAppFixedInfo::AfterReadKeyInfos() {
  for (QVariant& value : m_mapInfos)
    if (const QString text = value.toString(); text.startsWith("./"))
      value = QUrl::fromLocalFile(m_appFolder + text.mid(1)).toString(QUrl::FullyEncoded);
  QCoreApplication::setOrganizationName(GetInfoValue(FIXED_INFO_APP_IDENTIFIER).toString());
  QCoreApplication::setApplicationName(GetInfoValue(FIXED_INFO_PRODUCTNAME).toString());
  QCoreApplication::setApplicationVersion(GetInfoValue(FIXED_INFO_APPVERSION).toString());
  CAppVariableInfo::GetInstance();  // finds its file by these names
}

QVariant CAppFixedInfo::GetInfoValue(const QString& key) const { return m_mapInfos.value(key); }
