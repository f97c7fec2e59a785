/*
 * Runs the settings store and the program's constants against real files in a temporary home. The
 * fixture redirects HOME and XDG_DATA_HOME, writes a small DefaultInfo.xml and finds out where the
 * settings file will be. A store writes that file when it is destroyed, so the tests put each
 * store in a scope of its own and look at the file afterwards. The access key goes to a fake
 * keyring, whose content and number of calls the tests read.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QSettings>
#include <QTemporaryDir>
#include <optional>

#include "FakeCredentialStore.h"
#include "KavroBased/service/Exception.h"
#include "OrdinaryRights.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

namespace {

class Settings : public testing::Test {
 protected:
  // The environment must be set before the first store is built, as the store takes its paths from
  // there.
  void SetUp() override {
    fakeCredentials = {};
    folder.emplace();
    qputenv("XDG_DATA_HOME", folder->filePath("data").toUtf8());
    qputenv("HOME", folder->path().toUtf8());
    Write(folder->filePath("DefaultInfo.xml"),
          "<Infos><DefaultInfo URLColor='123456'/>"
          "<DefaultInfo Exit_Bool_Sync='true' SkinDirName='skin' CurSkinName='plain'/></Infos>");
    // This store exists only to tell its folder. A store may write its file when it ends, so the
    // file is removed afterwards and each test starts without one.
    file = QDir::cleanPath(CAppVariableInfo(folder->path()).GetAppHomePath()) + "/appsettings.plist";
    QFile::remove(file);
  }
  // The variables are put back before the folder goes, so they don't keep pointing to a deleted
  // place.
  void TearDown() override {
    qputenv("HOME", home);
    qunsetenv("XDG_DATA_HOME");
    folder.reset();
  }

  // A failed ASSERT leaves only this function; the test that called it goes on. The file is closed
  // on return, so its text can be read at once.
  static void Write(const QString& path, const QByteArray& text) {
    QDir().mkpath(QFileInfo(path).path());
    QFile out(path);
    ASSERT_TRUE(out.open(QIODevice::WriteOnly));
    out.write(text);
  }
  // A missing or unreadable file gives the same empty result as an empty one.
  static QByteArray Read(const QString& path) {
    QFile in(path);
    return in.open(QIODevice::ReadOnly) ? in.readAll() : QByteArray();
  }

  // Taken when the fixture is built, which is before SetUp changes HOME.
  const QByteArray home = qgetenv("HOME");
  std::optional<QTemporaryDir> folder;
  QString file;
};

TEST_F(Settings, SurviveTheProgramsEnd) {
  {
    CAppVariableInfo store(folder->path());
    store.SetInfoValue("Yes", true);
    store.SetInfoValue("Number", 7);
    // Commas, quotes, semicolons and equals signs have a meaning in a settings file, so they must
    // be escaped on the way out and back. The same goes for the comma inside a list item, or two
    // items would become three.
    store.SetInfoValue("Text", "a, \"b\"; 片段 = 100%");
    store.SetInfoValue("List", QStringList{"one", "two, three"});
    // Nothing is written while the store lives; the end of the block does it.
    EXPECT_FALSE(QFile::exists(file));
  }
  CAppVariableInfo store(folder->path());
  EXPECT_EQ(store.GetInfoValue("Yes"), QVariant(true));
  EXPECT_EQ(store.GetInfoValue("Number").toInt(), 7);
  EXPECT_EQ(store.GetInfoValue("Text").toString(), "a, \"b\"; 片段 = 100%");
  EXPECT_EQ(store.GetInfoValue("List").toStringList(), (QStringList{"one", "two, three"}));
}

TEST_F(Settings, StartWithWhateverStandsInTheFile) {
  // Root could open even files of mode 0400 and 0000. This must live as long as the loop, or those
  // cases would prove nothing.
  const OrdinaryRights rights;
  // A readable file must yield Kept, and a writable one must hold New afterwards. The garbage
  // contains a zero byte, so its length of 22 is given; otherwise the text would end before its
  // first character.
  const struct {
    const char* what;
    QByteArray text;
    int mode;
    bool readable, writable;
  } files[] = {
      {"half-written", "[General]\nKept=5\nMainWindowPosX=1\nBroken=\"@Variant(\\0\\x1", 0600, true, true},
      {"read-only", "[General]\nKept=5\n", 0400, true, false},
      {"unreadable", "[General]\nKept=5\n", 0000, false, false},
      {"garbage", QByteArray("\0\xff\n[%General\nKept=5\n=\n", 22), 0600, false, true},
  };
  for (const auto& [what, text, mode, readable, writable] : files) {
    SCOPED_TRACE(what);
    Write(file, text);
    ASSERT_EQ(chmod(QFile::encodeName(file), mode), 0);
    {
      CAppVariableInfo store(folder->path());
      if (readable) {
        EXPECT_EQ(store.GetInfoValue("Kept").toInt(), 5);
      }
      EXPECT_EQ(store.GetInfoValue("Number", 3), 3);
      store.SetInfoValue("New", "value");
    }
    // The check itself has to read the file, so it gets its rights back, but only after the store
    // has ended.
    ASSERT_EQ(chmod(QFile::encodeName(file), 0600), 0);
    if (writable)
      EXPECT_EQ(QSettings(file, QSettings::NativeFormat).value("New"), "value");
    else
      EXPECT_EQ(Read(file), text);
    if (readable) {
      // Writing New must not cost the values that were there before, even where a broken one stood
      // beside them.
      EXPECT_EQ(QSettings(file, QSettings::NativeFormat).value("Kept").toInt(), 5);
    }
    QFile::remove(file);
  }
}

TEST_F(Settings, FallBackOnDefaults) {
  CAppVariableInfo store(folder->path());
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_URL_COLOR, QString()), "ffffff") << "null text is no default";
  EXPECT_EQ(store.GetInfoValue("A", ""), "") << "but empty text is one";
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_LAST_LANGUAGE_NAME), "en_US");
  EXPECT_EQ(store.GetInfoValue("Unknown"), QVariant());
  EXPECT_EQ(store.GetInfoValue("Unknown", 5), QVariant()) << "the first answer stays";

  EXPECT_FALSE(store.SetInfoValue(VARIABLE_INFO_USECUDAENC, false));
  EXPECT_FALSE(store.SetInfoValue(VARIABLE_INFO_H264DECODER_INDEX, 3));
  EXPECT_TRUE(store.SetInfoValue(VARIABLE_INFO_H264DECODER_INDEX, 4));

  // Name and path of the skin go together: setting the name moves the path to skin/own. A path to
  // a folder that doesn't exist is given up for the default skin, and the name follows it to
  // "plain".
  QDir(folder->path()).mkpath("skin/own");
  store.SetInfoValue(VARIABLE_INFO_CURSKIN_NAME, "own");
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_CURSKIN_PATH), folder->filePath("skin/own"));
  store.SetInfoValue(VARIABLE_INFO_CURSKIN_PATH, folder->filePath("skin/gone"));
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_CURSKIN_PATH), folder->filePath("skin/plain"));
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_CURSKIN_NAME), "plain");
}

TEST_F(Settings, DefaultFoldersAreMadeOrTheReasonIsThrown) {
  CAppVariableInfo store(folder->path());
  // Asking for the value is what makes the folder; HOME already points into the temporary one.
  const QString output = store.GetInfoValue(VARIABLE_INFO_OUTPUTPATH).toString();
  EXPECT_EQ(output, folder->path() + "/Videos/" + QCoreApplication::applicationName());
  EXPECT_TRUE(QDir(output).exists());

  // A plain file now has the name of the folder, so no folder can be made under it. Both asking
  // and resetting must report that instead of returning a path that can't be used.
  Write(folder->filePath("Pictures"), "in the way");
  EXPECT_THROW(store.GetInfoValue(VARIABLE_INFO_SNAPSHOTSAVEPATH), CBaseException);
  EXPECT_THROW(store.Reset(VARIABLE_INFO_SNAPSHOTSAVEPATH), CBaseException);

  store.SetInfoValue(VARIABLE_INFO_OUTPUTPATH, "/gone");
  EXPECT_TRUE(store.Reset(VARIABLE_INFO_OUTPUTPATH));
  EXPECT_EQ(store.GetInfoValue(VARIABLE_INFO_OUTPUTPATH), output);
  EXPECT_FALSE(store.Reset("Unknown"));
}

TEST_F(Settings, TheAccessKeyLivesInTheKeyringOnly) {
  const char* name = STR_APPVARINFO_TIVO_MEDIA_ACCESS_KEY;
  const QByteArray old = "[General]\nTivoMediaAccessKey=old\n";
  // Stands for one run of the program: the store is built, used and destroyed, and what it does at
  // its end is done when this returns.
  const auto run = [&](auto&& use) {
    CAppVariableInfo store(folder->path());
    use(store);
  };
  const auto read = [&](CAppVariableInfo& store) { store.GetInfoValue(name, ""); };

  fakeCredentials = {};
  fakeCredentials.locked = true;
  run(read);
  // The calls add up over the runs, so this run and the next make one each.
  EXPECT_EQ(fakeCredentials.calls, 1) << "asked once, and nothing written that might replace a key";
  run([&](CAppVariableInfo& store) { store.SetInfoValue(name, "new"); });
  EXPECT_EQ(fakeCredentials.calls, 2) << "the end doesn't wait for a keyring that didn't open";
  // The key now stands in the settings file, as plain text, while the keyring is locked. Removing
  // it before the keyring has taken it would lose it.
  Write(file, old);
  run(read);
  EXPECT_TRUE(Read(file).contains("=old")) << "the only copy stays";

  fakeCredentials.locked = false;
  // With the keyring open, reading is enough to move the key: it is stored there and leaves the
  // file.
  run(read);
  EXPECT_EQ(fakeCredentials.items[name], "old");
  EXPECT_FALSE(Read(file).contains(name));
  run([&](CAppVariableInfo& store) {
    EXPECT_EQ(store.GetInfoValue(name), "old");
    store.SetInfoValue(name, "new");
  });
  EXPECT_EQ(fakeCredentials.items[name], "new");
  // Setting an empty text removes the item instead of storing an empty one.
  run([&](CAppVariableInfo& store) { store.SetInfoValue(name, ""); });
  EXPECT_TRUE(fakeCredentials.items.empty());
  EXPECT_FALSE(Read(file).contains(name));
}

TEST_F(Settings, WhatShipsIsComplete) {
  CAppFixedInfo constants(PROGRAM_DIR);
  // This takes the real files of the program, not those that SetUp wrote.
  ASSERT_TRUE(constants.ReadInfos()) << GetKavroException()->GetExceptionMsg();
  EXPECT_EQ(QCoreApplication::applicationName(), "Discloom");
  for (const char* key : {FIXED_INFO_APPVERSION, FIXED_INFO_SDKVERSION, FIXED_INFO_IMPORTFILEFILTER})
    EXPECT_NE(constants.GetInfoValue(key).toString(), "") << key;

  CAppVariableInfo store(PROGRAM_DIR);
  // Callers have no default of their own for these.
  for (const char* key :
       {VARIABLE_INFO_CURSKIN_NAME, VARIABLE_INFO_SAMPLEEXAMPLE_PATH, VARIABLE_INFO_IMAGE_DIR_NAME,
        VARIABLE_INFO_MENURES_DIRNAME, VARIABLE_INFO_MENU_TEMPALTE_ID, STR_APPVARINFO_DVD_OUTPUT_QUALITY,
        STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, VARIABLE_INFO_ENABLE_INSTRUCTION_MENU,
        VARIABLE_INFO_ENABLE_CHAPTER_MENU, VARIABLE_INFO_AUDIOFILE_FILTER, VARIABLE_INFO_IMAGE_IMPORT_FILTER,
        VARIABLE_INFO_WATERMARK_FILTER, VARIABLE_INFO_URL_COLOR})
    EXPECT_NE(store.GetInfoDefaultValue(key).toString(), "") << key;
}

TEST_F(Settings, ADamagedConstantsFileIsNoticed) {
  for (const char* name : {"AppConfig_en_US.xml", "AppConfig_en_US.key"})
    Write(folder->filePath(name), Read(QString(PROGRAM_DIR "/") + name));
  // The untouched copy must read well first, so that the failure below can come only from the
  // changed XML.
  EXPECT_TRUE(CAppFixedInfo(folder->path()).ReadInfos());
  Write(folder->filePath("AppConfig_en_US.xml"), "<AppConfig APP_IDENTIFIER='discl");
  CAppFixedInfo constants(folder->path());
  EXPECT_FALSE(constants.ReadInfos());
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("damaged"));
  // None of a damaged file is handed out, not even a value that stands before the damage.
  EXPECT_FALSE(constants.GetInfoValue(FIXED_INFO_APP_IDENTIFIER).isValid());
}

}  // namespace
