/*
 * Runs the open dialog for each kind of file and remembers folders in the settings. The public
 * choosers differ only in the filter and the folder key that they hand to ChooseFile. It passes
 * the filter through InBothCases and returns the chosen path, or an empty one.
 */
#include "Components/FileChoice.h"

#include <QCoreApplication>
#include <QFileDialog>
#include <QRegularExpression>

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Paths.h"
#include "QtBased/windows/MessageBoxes.h"

namespace {

QString Setting(const char* key, const QVariant& otherwise = {}) {
  return CAppVariableInfo::GetInstance()->GetInfoValue(key, otherwise).toString();
}

QString ChooseFile(QWidget* over, const QString& filter, const char* folderKey,
                   const QVariant& firstFolder = {}) {
  const QString file =
      QFileDialog::getOpenFileName(over, QCoreApplication::translate("FileChoice", "Open", "打开"),
                                   FolderOrHome(Setting(folderKey, firstFolder)), InBothCases(filter));
  // A cancelled dialog leaves the remembered folder as it was.
  if (!file.isEmpty())
    CAppVariableInfo::GetInstance()->SetInfoValue(folderKey, QFileInfo(file).absolutePath());
  return file;
}

}  // namespace

QString InBothCases(QString filter) {
  static const QRegularExpression ending("\\*\\.\\w+");
  // Each search starts behind the ending just inserted, or it would be found and doubled without
  // end. In "*.mp4 *.avi" the first match ends at 5 and " *.MP4" goes in there; the search goes on
  // at 10, on the last character inserted, and finds "*.avi" at 12.
  for (auto at = ending.match(filter); at.hasMatch();
       at = ending.match(filter, at.capturedEnd() + at.capturedLength()))
    filter.insert(at.capturedEnd(), " " + at.captured().toUpper());
  return filter;
}

QString ChooseVideoFile(QWidget* over) {
  return ChooseFile(over, CAppFixedInfo::GetInstance()->GetInfoValue(FIXED_INFO_IMPORTFILEFILTER).toString(),
                    VARIABLE_INFO_IMPORTFILE_PATH);
}

QString ChoosePictureFile(QWidget* over) {
  return ChooseFile(over, Setting(VARIABLE_INFO_IMAGE_IMPORT_FILTER),
                    STR_VARIABLECONFG_NAME_IMAGE_IMPORT_Path,
                    CSysPathsEnumerater::EnumSystemPath(e_PicturesPath));
}

QString ChooseMusicFile(QWidget* over) {
  return ChooseFile(over, Setting(VARIABLE_INFO_AUDIOFILE_FILTER), VARIABLE_INFO_AUDIOREPLACEFILE_PATH);
}

QString ChooseWatermarkFile(QWidget* over) {
  return ChooseFile(over, Setting(VARIABLE_INFO_WATERMARK_FILTER), VARIABLE_INFO_IMPORTFILE_PATH);
}

void WarnOfUnreadable(QWidget* over, const QString& path) {
  ExecWarningMessageBox(
      over, QCoreApplication::translate("FileChoice", "This file can't be read:", "无法读取此文件：") + "\n" +
                path);
}
