#include "EditorWidgets/AddedFiles.h"

#include <QFileDialog>
#include <QLineEdit>

#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "ProjectData/CRZVideoItem.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/MessageBoxes.h"

namespace {

QString Choose(QWidget* editor, const CRZVideoItem& film, const QString& current, AVBased::StreamType needed,
               const char* folderKey, const char* filterKey) {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  const QString path = QFileDialog::getOpenFileName(editor, VRZVideoEditorDlg::tr("Open", "打开"),
                                                    settings->GetInfoValue(folderKey).toString(),
                                                    settings->GetInfoValue(filterKey).toString());
  if (path.isEmpty() || path == current) return current;
  settings->SetInfoValue(folderKey, QFileInfo(path).absolutePath());
  if (film.CanAdd(path, needed)) return path;
  WarnOfUnreadable(editor, path);
  return current;
}

}  // namespace

QString ChooseWatermark(QWidget* editor, const CRZVideoItem& film) {
  return Choose(editor, film, film.GetImgWatermarkFullPath(), AVBased::stVideo, VARIABLE_INFO_IMPORTFILE_PATH,
                VARIABLE_INFO_WATERMARK_FILTER);
}

QString ChooseSound(QWidget* editor, const CRZVideoItem& film) {
  return Choose(editor, film, film.GetAudioReplaceFullPath(), AVBased::stAudio,
                VARIABLE_INFO_AUDIOREPLACEFILE_PATH, VARIABLE_INFO_AUDIOFILE_FILTER);
}

void WarnOfUnreadable(QWidget* editor, const QString& path) {
  ExecWarningMessageBox(editor,
                        VRZVideoEditorDlg::tr("This file can't be read:", "无法读取此文件：") + "\n" + path);
}

void ShowPath(QLineEdit* field, const QString& path) {
  if (field->text() != path) field->setText(path);  // else the user could never select or scroll in it
}
