#include <malloc.h>

#include <QApplication>
#include <QSplashScreen>
#include <memory>
#include <optional>

#include "KavroBased/service/Guard.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/CListKeyFilter.h"
#include "QtBased/windows/MessageBoxes.h"
#include "QtBased/windows/Skin.h"
#include "QtBased/windows/SkinStyle.h"
#include "main/CurrentSkin.h"
#include "main/RZMainWindow.h"

namespace {

// The one used last, else the system's, else English.
void SelectLanguage(IProductLangMgr* languages) {
  languages->LoadLanguages(QCoreApplication::applicationDirPath() + "/language");
  const QStringList offered = languages->GetLanguages();
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  QString code = settings->GetInfoValue(VARIABLE_INFO_LAST_LANGUAGE_NAME).toString();
  if (!offered.contains(code)) {
    code = languages->GetProposedLanguage();
    if (!offered.contains(code)) code = FIXED_INFO_DEFAULT_APP_LANGUAGE;
    settings->SetInfoValue(VARIABLE_INFO_LAST_LANGUAGE_NAME, code);
  }
  languages->SelectLanguage(code);
}

std::unique_ptr<QSplashScreen> ShowSplash() {
  const QString pictures =
      CAppVariableInfo::GetInstance()->GetInfoValue(VARIABLE_INFO_IMAGE_DIR_NAME).toString();
  const QPixmap picture(PictureFor(qApp->devicePixelRatio(),
                                   QCoreApplication::applicationDirPath() + "/" + pictures + "/start.png"));
  auto splash = std::make_unique<QSplashScreen>(picture, Qt::WindowStaysOnTopHint);
  splash->show();
  QCoreApplication::processEvents();  // or it would stay blank
  return splash;
}

// Whatever a slot throws ends there, and in the log.
class CApplication final : public QApplication {
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override {
    return Guard(false, [&] { return QApplication::notify(receiver, event); });
  }

 private:
  // A desktop that changes its colours gives them to running programs, too.
  bool event(QEvent* event) override {
    if (event->type() == QEvent::ApplicationPaletteChange) setPalette(ReadPalette(styleSheet()));
    return QApplication::event(event);
  }
};

}  // namespace

int main(int argc, char** argv) {
  // Every film and page is played by new threads. With a heap for each, freed pictures would pile up.
  ::mallopt(M_ARENA_MAX, 1);
  CApplication app(argc, argv);
  app.installEventFilter(new CListKeyFilter(&app));
  QApplication::setStyle(new SkinStyle);
  CAppFixedInfo::GetInstance()->ReadInfos();
  IProductPlatform* platform = CreateProductPlatform();
  SelectLanguage(platform->GetLangMgr());
  updateSkin();

  std::unique_ptr<QSplashScreen> splash = ShowSplash();
  std::optional<RZMainWindow> window;
  try {
    window.emplace(platform);
  } catch (...) {
    RecordCurrentException();
  }
  splash.reset();
  if (!window) {
    ExecPromptMessageBox(QString::fromUtf8(GetKavroException()->GetExceptionMsg()), QDialogButtonBox::Ok,
                         QMessageBox::Critical);
    return 1;
  }
  window->run();
  return app.exec();
}
