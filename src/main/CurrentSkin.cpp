/*
 * Finds the folder of the skin in use and gives its style sheet, palette and icon to the whole
 * application.
 */
#include "main/CurrentSkin.h"

#include <QApplication>
#include <QDir>
#include <QIcon>

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/Skin.h"

QString GetSkinPath() {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  const QString current = settings->GetInfoValue(VARIABLE_INFO_CURSKIN_PATH).toString();
  // A chosen folder that is gone gives way to the default skin, in the skins' folder or else
  // beside the program.
  if (!current.isEmpty() && QDir(current).exists()) return current;
  QString skins = settings->GetInfoValue(VARIABLE_INFO_SKINS_STORE_PATH).toString();
  if (!QDir(skins).exists()) skins = QCoreApplication::applicationDirPath();
  return skins + "/" + settings->GetInfoDefaultValue(VARIABLE_INFO_CURSKIN_NAME).toString();
}

void updateSkin() {
  // Without a style sheet, the present look stays.
  if (const QString css = ReadSkin(GetSkinPath(), qApp->devicePixelRatio()); !css.isEmpty()) {
    qApp->setStyleSheet(css);
    QApplication::setPalette(ReadPalette(css));
  }
  qApp->setWindowIcon(QIcon(GetSkinPath() + "/pictures/logo.svg"));
}
