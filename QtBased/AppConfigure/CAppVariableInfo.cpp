/*
 * Keeps the user's settings in one map and the shipped defaults in another. Construction reads the
 * defaults, then the settings file, whose hardware choices are corrected to what this machine can
 * do. GetInfoValue answers from the settings map or falls back on a default, which it records
 * there; SetInfoValue and Reset change the map in memory, and the destructor writes it back
 * through Sync. The media access key takes its own path: a thread asks the credential store,
 * LoadAccessKey merges the answer and SaveAccessKey stores a changed key.
 */
#include "QtBased/AppConfigure/CAppVariableInfo.h"

#include <QCoreApplication>
#include <QDir>
#include <QSettings>
#include <thread>

#include "KavroBased/Files.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/AttributesFile.h"
#include "QtBased/AppConfigure/CHardwareInfo.h"
#include "QtBased/DevUtils/Paths.h"

namespace {

constexpr char DEF_STR_XMLNODE_NAME[] = "DefaultInfo";
constexpr char DEF_XML_STR_SKIN_DIR_NAME[] = "SkinDirName";
constexpr char DEF_XML_BOOL_SYNC_EXIT[] = "Exit_Bool_Sync";

// A null text counts as no default, which QVariant::isNull doesn't say.
bool IsNullDefault(const QVariant& value) {
  return !value.isValid() || (value.typeId() == QMetaType::QString && value.toString().isNull());
}

QString Made(const QString& folder) {
  KavroBased::make_dir(folder.toUtf8());
  return folder;
}

}  // namespace

CAppVariableInfo* CAppVariableInfo::GetInstance() {
  static CAppVariableInfo instance(QCoreApplication::applicationDirPath());
  return &instance;
}

CAppVariableInfo::CAppVariableInfo(const QString& appFolder) : m_appFolder(appFolder) {
  // The order matters: ReadInfos may set the default decoder, and InitInfos puts that one in place
  // of a stored decoder that can't be used.
  ReadInfos();
  InitInfos();
}

CAppVariableInfo::~CAppVariableInfo() {
  // Saving depends on the defaults file: without it, or without a true value for this key in it,
  // the run's changes are dropped. Guard keeps an exception from leaving the destructor, which
  // would end the process.
  if (m_mapDefaultInfos.value(DEF_XML_BOOL_SYNC_EXIT).toBool()) Guard([&] { Sync(); });
}

bool CAppVariableInfo::ReadInfos() {
  if (!ReadAttributesFile(m_appFolder + "/" + DEF_STR_XMLNODE_NAME + ".xml", DEF_STR_XMLNODE_NAME,
                          m_mapDefaultInfos))
    return false;
  // A missing or unreadable number becomes 0, which is no decoder id, so SetDefaultDecoder leaves
  // its choice alone.
  CHardwareInfo::GetInstance()->SetDefaultDecoder(DefaultText(VARIABLE_INFO_H264DECODER_INDEX).toInt());
  if (DefaultText(VARIABLE_INFO_URL_COLOR).isEmpty()) m_mapDefaultInfos[VARIABLE_INFO_URL_COLOR] = "ffffff";
  return true;
}

void CAppVariableInfo::InitInfos() {
  m_userFile = GetAppHomePath() + "/appsettings.plist";
  const QSettings file(m_userFile, QSettings::NativeFormat);
  for (const QString& key : file.allKeys()) {
    QVariant value = file.value(key);
    // Sync writes booleans as text, so they are turned back here. A text setting that reads "true"
    // becomes a boolean as well.
    if (value.typeId() == QMetaType::QString && (value.toString() == "true" || value.toString() == "false"))
      value = value.toBool();
    m_mapVarInfos[key] = value;
  }

  const CHardwareInfo* hardware = CHardwareInfo::GetInstance();
  // Touches only settings that are in the map; a missing one stays missing and gets its default
  // when asked for. A stored decoder 8 on a machine without CoreAVC becomes the default decoder,
  // for instance 4.
  const auto correct = [&](const char* key, auto&& corrected) {
    if (const auto entry = m_mapVarInfos.find(key); entry != m_mapVarInfos.end()) *entry = corrected(*entry);
  };
  correct(VARIABLE_INFO_H264DECODER_INDEX, [&](const QVariant& id) {
    return hardware->EnableH264Decoder(id.toInt()) ? id : QVariant(hardware->GetDefaultDecoder());
  });
  correct(VARIABLE_INFO_USEAMDENC,
          [&](const QVariant& use) { return use.toBool() && hardware->EnableUseAMDEnc(); });
  correct(VARIABLE_INFO_USECUDAENC,
          [&](const QVariant& use) { return use.toBool() && hardware->EnableUseCUDAEnc(); });
}

void CAppVariableInfo::Sync() {
  QSettings file(m_userFile, QSettings::NativeFormat);
  for (auto entry = m_mapVarInfos.cbegin(); entry != m_mapVarInfos.cend(); ++entry) {
    if (entry.key() == FIXED_INFO_INSTALL_PACKAGE_NAME || entry.key() == STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY)
      continue;
    const bool isBool = entry->typeId() == QMetaType::Bool;
    file.setValue(entry.key(), isBool ? QVariant(entry->toString()) : *entry);
  }
  file.sync();  // the session may end while the keyring takes its time
  SaveAccessKey(file);
}

// The media access key is a secret: the credential store keeps it, never the settings file. Only a file from
// an older version may still hold one in the clear, until the store has taken it.
std::shared_future<CAppVariableInfo::KeyringAnswer> CAppVariableInfo::AskForAccessKey() {
  // One question per run: later callers share the first future, whether or not its answer is there
  // yet.
  if (m_keyringAnswer.valid()) return m_keyringAnswer;
  // The task takes a copy of the name and builds its own store, touching no member: the detached
  // thread may still run when this object is gone.
  std::packaged_task<KeyringAnswer()> ask([product = QCoreApplication::organizationName().toStdString()] {
    const Owned<ICredentialStore> store(CreateCredentialStore(product.c_str()));
    KeyringAnswer answer{CredResult::Unavailable, {}};
    if (store) answer.result = store->Read(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, answer.key);
    return answer;
  });
  // The future has to be taken before the task is moved into the thread.
  m_keyringAnswer = ask.get_future();
  std::thread(std::move(ask)).detach();  // a password that nobody types must not keep the program from ending
  return m_keyringAnswer;
}

void CAppVariableInfo::LoadAccessKey() {
  // A store in m_credentials marks the work as done. Until then a call waits in get() for the
  // keyring's answer. A key found there wins over one from the settings file; with none found, the
  // file's key stays in the map and, as it differs from the empty m_keptAccessKey, SaveAccessKey
  // will offer it to the store.
  if (m_credentials) return;
  m_keptAccessKey = QString::fromStdString(AskForAccessKey().get().key);
  m_credentials.reset(CreateCredentialStore(QCoreApplication::organizationName().toUtf8()));
  if (!m_keptAccessKey.isEmpty()) m_mapVarInfos[STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY] = m_keptAccessKey;
}

void CAppVariableInfo::SaveAccessKey(QSettings& file) {
  const QString key = m_mapVarInfos.value(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY).toString();
  // Untouched, it is none of our business: a keyring that was locked at the start may hold one.
  bool kept = key == m_keptAccessKey;
  // One that didn't open would only keep the program from ending; the user has been told.
  if (!kept && m_credentials && AskForAccessKey().get().result != CredResult::Unavailable)
    kept = key.isEmpty() ? m_credentials->Erase(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY)
                         : m_credentials->Write(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY, key.toUtf8());
  // An Erase or Write that returns false leaves the file's entry where it is, so a key that is
  // only there isn't lost.
  if (kept) file.remove(STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY);
}

QVariant CAppVariableInfo::GetInfoValue(QString key, QVariant def) {
  if (key == STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY) LoadAccessKey();
  // This path is never answered from the map: it is rebuilt from folder and name each time, so a
  // skin folder that has vanished gives way to the default skin. With /app, Skins and Blue it is
  // /app/Skins/Blue.
  if (key == VARIABLE_INFO_CURSKIN_PATH) {
    const QString skins = GetInfoValue(DEF_XML_STR_SKIN_DIR_NAME).toString();
    const QString name = GetInfoValue(VARIABLE_INFO_CURSKIN_NAME).toString();
    QString path = m_appFolder + "/" + skins + "/" + name;
    if (name.isEmpty() || !QDir(path).exists()) path = GetInfoDefaultValue(key).toString();
    m_mapVarInfos[key] = path;
    return path;
  }
  if (const auto stored = m_mapVarInfos.constFind(key); stored != m_mapVarInfos.cend()) return *stored;
  if (IsNullDefault(def))
    if (const QVariant own = GetInfoDefaultValue(key); own.isValid()) def = own;
  // The first answer stays: with nothing stored, asking with 5 and later with 7 gives 5 both
  // times.
  m_mapVarInfos[key] = def;
  return def;
}

bool CAppVariableInfo::SetInfoValue(QString key, QVariant value) {
  const CHardwareInfo* hardware = CHardwareInfo::GetInstance();
  if ((key == VARIABLE_INFO_USECUDAENC && !hardware->EnableUseCUDAEnc()) ||
      (key == VARIABLE_INFO_USEAMDENC && !hardware->EnableUseAMDEnc()) ||
      (key == VARIABLE_INFO_H264DECODER_INDEX && !hardware->EnableH264Decoder(value.toInt())))
    return false;
  // Must come before the assignment: a load after it would put the store's old key over the new
  // one, and m_keptAccessKey must hold the old key for SaveAccessKey to notice the change.
  if (key == STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY) LoadAccessKey();
  m_mapVarInfos[key] = value;
  if (key == VARIABLE_INFO_CURSKIN_NAME)
    m_mapVarInfos[VARIABLE_INFO_CURSKIN_PATH] =
        m_mapVarInfos.value(VARIABLE_INFO_SKINS_STORE_PATH).toString() + "/" + value.toString();
  if (key == VARIABLE_INFO_CURSKIN_PATH)
    m_mapVarInfos[VARIABLE_INFO_CURSKIN_NAME] =
        QString::fromStdString(KavroBased::extract_file_name(value.toString().toStdString()));
  return true;
}

// The defaults that follow from the machine, without touching a setting. Invalid for all other keys.
QVariant CAppVariableInfo::ComputeDefault(const QString& key) {
  // This one and the snapshot path also make their folder, so merely asking for the default can
  // throw.
  if (key == VARIABLE_INFO_OUTPUTPATH) return GetDefaultOutputPath();
  if (key == VARIABLE_INFO_AUDIOREPLACEFILE_PATH) return CSysPathsEnumerater::EnumSystemPath(e_MusicPath);
  if (key == VARIABLE_INFO_SNAPSHOTSAVEPATH) return GetSnapShotDefaultSavePath();
  if (key == VARIABLE_INFO_IMPORTFILE_PATH) return CSysPathsEnumerater::EnumSystemPath(e_MoviesPath);
  if (key == VARIABLE_INFO_SAMPLEEXAMPLE_PATH)
    return m_appFolder + "/" + DefaultText(VARIABLE_INFO_SAMPLEEXAMPLE_PATH);
  if (key == VARIABLE_INFO_LAST_LANGUAGE_NAME) return FIXED_INFO_DEFAULT_APP_LANGUAGE;
  if (key == VARIABLE_INFO_H264DECODER_INDEX) return CHardwareInfo::GetInstance()->GetDefaultDecoder();
  if (key == VARIABLE_INFO_USEAMDENC) return CHardwareInfo::GetInstance()->EnableUseAMDEnc();
  if (key == VARIABLE_INFO_USECUDAENC) return CHardwareInfo::GetInstance()->EnableUseCUDAEnc();
  return {};
}

QVariant CAppVariableInfo::GetInfoDefaultValue(QString key) {
  if (const QVariant computed = ComputeDefault(key); computed.isValid()) return computed;
  const QString skins = m_appFolder + "/" + DefaultText(DEF_XML_STR_SKIN_DIR_NAME);
  // Unlike ComputeDefault, the skin and video library cases write into the settings map, even when
  // only the default was asked for.
  if (key == VARIABLE_INFO_SKINS_STORE_PATH) return m_mapVarInfos[key] = skins;
  if (key == VARIABLE_INFO_CURSKIN_PATH) {
    const QString name = DefaultText(VARIABLE_INFO_CURSKIN_NAME);
    // The name is reset along with the path; otherwise the next lookup of the path would be built
    // from the old name.
    m_mapVarInfos[VARIABLE_INFO_CURSKIN_NAME] = name;
    return skins + "/" + name;
  }
  if (key == VARIABLE_INFO_VIDEOLIB_PATHS) return m_mapVarInfos[key] = QStringList{GetDefaultVideoLibPath()};
  return m_mapDefaultInfos.value(key);
}

bool CAppVariableInfo::Reset(const QString& key) {
  if (key == VARIABLE_INFO_CURSKIN_NAME || key == VARIABLE_INFO_CURSKIN_PATH) {
    const QString name = DefaultText(VARIABLE_INFO_CURSKIN_NAME);
    m_mapVarInfos[VARIABLE_INFO_CURSKIN_NAME] = name;
    m_mapVarInfos[VARIABLE_INFO_CURSKIN_PATH] = DefaultText(VARIABLE_INFO_SKINS_STORE_PATH) + "/" + name;
    return true;
  }
  QVariant value = ComputeDefault(key);
  if (!value.isValid()) value = m_mapDefaultInfos.value(key);
  if (!value.isValid()) return false;
  m_mapVarInfos[key] = value;
  return true;
}

void CAppVariableInfo::ResetAll() {
  // Only the settings named in this method are reset. A folder that can't be made throws and
  // leaves the later ones as they were.
  for (const char* key : {VARIABLE_INFO_OUTPUTPATH, VARIABLE_INFO_AUDIOREPLACEFILE_PATH,
                          VARIABLE_INFO_SNAPSHOTSAVEPATH, VARIABLE_INFO_IMPORTFILE_PATH})
    Reset(key);
  m_mapVarInfos[VARIABLE_INFO_CURSKIN_PATH] =
      DefaultText(VARIABLE_INFO_SKINS_STORE_PATH) + "/" + DefaultText(VARIABLE_INFO_CURSKIN_NAME);
  for (const char* key : {VARIABLE_INFO_SAMPLEEXAMPLE_PATH, VARIABLE_INFO_LAST_LANGUAGE_NAME,
                          VARIABLE_INFO_H264DECODER_INDEX, VARIABLE_INFO_USEAMDENC, VARIABLE_INFO_USECUDAENC})
    Reset(key);
}

QString CAppVariableInfo::GetAppHomePath() { return CSysPathsEnumerater::EnumSystemPath(e_AppDataPath); }

QString CAppVariableInfo::GetAppLogPath() {
  const QString folder = GetAppHomePath() + "/Log";
  Guard([&] { Made(folder); });
  return folder + "/" + QCoreApplication::applicationName() + ".log";
}

QString CAppVariableInfo::GetDefaultOutputPath() {
  return Made(CSysPathsEnumerater::EnumSystemPath(e_MoviesPath) + "/" + QCoreApplication::applicationName());
}

QString CAppVariableInfo::GetDefaultVideoLibPath() { return GetDefaultOutputPath(); }

QString CAppVariableInfo::GetSnapShotDefaultSavePath() {
  return Made(CSysPathsEnumerater::EnumSystemPath(e_PicturesPath) + "/" +
              QCoreApplication::applicationName());
}

void CAppVariableInfo::ResetVideoLibPaths(bool clear) {
  // Works on the defaults, which Reset copies into the setting. Taking the folder out before
  // prepending it keeps it from standing there twice: D with [A, D, B] gives [D, A, B], and with
  // clear just [D].
  const QString first = GetDefaultVideoLibPath();
  QStringList folders;
  if (!clear) folders = m_mapDefaultInfos.value(VARIABLE_INFO_VIDEOLIB_PATHS).toStringList();
  folders.removeOne(first);
  folders.prepend(first);
  m_mapDefaultInfos[VARIABLE_INFO_VIDEOLIB_PATHS] = folders;
}
