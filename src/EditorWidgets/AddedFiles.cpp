/*
 * Runs a file dialog for the watermark or the sound and lets the film judge the result. Checked
 * returns either the new path or the current one, so callers can store what they get without a
 * test.
 */
#include "EditorWidgets/AddedFiles.h"

#include <QLineEdit>

#include "Components/FileChoice.h"
#include "ProjectData/CRZVideoItem.h"

namespace {

QString Checked(QWidget* editor, const CRZVideoItem& film, const QString& current, AVBased::StreamType needed,
                const QString& path) {
  // Cancelling or choosing the same file again neither checks the file nor warns.
  if (path.isEmpty() || path == current) return current;
  if (film.CanAdd(path, needed)) return path;
  WarnOfUnreadable(editor, path);
  return current;
}

}  // namespace

QString ChooseWatermark(QWidget* editor, const CRZVideoItem& film) {
  return Checked(editor, film, film.GetImgWatermarkFullPath(), AVBased::stVideo, ChooseWatermarkFile(editor));
}

QString ChooseSound(QWidget* editor, const CRZVideoItem& film) {
  return Checked(editor, film, film.GetAudioReplaceFullPath(), AVBased::stAudio, ChooseMusicFile(editor));
}

void ShowPath(QLineEdit* field, const QString& path) {
  if (field->text() != path) field->setText(path);  // else the user could never select or scroll in it
}
