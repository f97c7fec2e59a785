// gallery [LANGUAGE [FOLDER]]: shows every shared widget in every state, and the shared windows. With a
// folder, it saves both sheets there as pictures and ends. QT_SCALE_FACTOR=2 shows how they look on a dense
// screen.
#include <QApplication>
#include <QDir>
#include <QTimer>

#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/windows/Skin.h"
#include "QtBased/windows/SkinStyle.h"
#include "gallery/Controls.h"
#include "gallery/Windows.h"
#include "platform/IProductPlatform.h"
#include "platform/Owned.h"

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  CAppFixedInfo constants(PROGRAM_DIR);
  constants.ReadInfos();
  QApplication::setStyle(new SkinStyle);
  app.setStyleSheet(ReadSkin(PROGRAM_DIR "/skin/graphite", app.devicePixelRatio()));

  const Owned<IProductPlatform> platform(CreateProductPlatform());
  platform->GetLangMgr()->LoadLanguages(PROGRAM_DIR "/language");
  platform->GetLangMgr()->SelectLanguage(argc > 1 ? argv[1] : "en_US");

  Windows windows;
  windows.show();
  Controls controls;
  controls.show();
  controls.activateWindow();
  // A widget shows its focus only in the active window, and that takes the window system a moment.
  QTimer::singleShot(500, &controls, [&] {
    controls.showStates();
    if (argc < 3) return;
    const QDir folder(argv[2]);
    controls.grab().save(folder.filePath("controls.png"));
    windows.grab().save(folder.filePath("windows.png"));
    app.quit();
  });
  return app.exec();
}
