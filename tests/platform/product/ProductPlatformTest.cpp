/*
 * Checks two things the product platform does for the application's windows: it switches their
 * texts to another language, and it passes a termination signal on as a request to quit. Each test
 * registers a small window object with the platform, triggers the event, and reads what the window
 * was told. Both need the application object that the fixture makes before the platform.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QEventLoop>
#include <QFile>
#include <QLibraryInfo>
#include <QProcess>
#include <QTemporaryDir>
#include <QTimer>
#include <csignal>

#include "platform/IProductPlatform.h"
#include "platform/Owned.h"

class Product : public testing::Test {
 protected:
  // The application keeps a reference to argc and the argv pointer, so these are declared before
  // it and outlive it.
  int argc = 1;
  char name[5] = "test";
  char* argv[2] = {name, nullptr};
  QCoreApplication app{argc, argv};
  Owned<IProductPlatform> platform{CreateProductPlatform()};
};

TEST_F(Product, SwitchesTheLanguageBeforeItTellsTheWindows) {
  QTemporaryDir folder;
  QFile texts(folder.filePath("zh_CN.ts"));
  ASSERT_TRUE(texts.open(QFile::WriteOnly));
  texts.write(
      "<TS version='2.1' language='zh_CN'><context><name>Dialog</name>"
      "<message><source>Play</source><translation>放映</translation></message></context></TS>");
  texts.close();
  // Compiles the text file into the binary form that Qt loads, in the same folder.
  ASSERT_EQ(QProcess::execute(QLibraryInfo::path(QLibraryInfo::BinariesPath) + "/lrelease",
                              {"-silent", texts.fileName()}),
            0);

  struct Window : IProductLangItem {
    void ReTranslate() override {
      play = QCoreApplication::translate("Dialog", "Play", "播放");
      stop = QCoreApplication::translate("Dialog", "Stop", "停止");
      open = QCoreApplication::translate("Dialog", "Open", "verb");
    }
    QString play, stop, open;
  } window;
  IProductLangMgr* languages = platform->GetLangMgr();
  languages->RegisterLangItem(&window);
  languages->LoadLanguages(folder.path());
  EXPECT_EQ(languages->GetLanguages(), QStringList("zh_CN"));

  languages->SelectLanguage("zh_CN");
  EXPECT_EQ(window.play, "放映") << "the language's file comes first";
  EXPECT_EQ(window.stop, "停止") << "then the comment";
  EXPECT_EQ(window.open, "Open") << "unless it is a plain comment";
  // The folder has no file for this language, so the source text itself must come back.
  languages->SelectLanguage("en_US");
  EXPECT_EQ(window.play, "Play");
}

TEST_F(Product, ASignalAsksTheWindowToQuit) {
  struct Window : IProductConfig::IConfigCallBack {
    void QuitApp(IProductConfig::ProductQuitReason) override { QCoreApplication::exit(42); }
    QWidget* MainWidget() override { return nullptr; }
  } window;
  platform->GetConfig()->RegisterCallBack(&window);
  // Ends the loop with another code after ten seconds, so a lost signal fails the test and doesn't
  // hang it.
  QTimer::singleShot(10000, &app, [] { QCoreApplication::exit(1); });
  ::raise(SIGTERM);
  // The signal was raised before the loop began, when an exit would have no effect. The request
  // must therefore be kept until the loop runs.
  EXPECT_EQ(app.exec(), 42);
}
