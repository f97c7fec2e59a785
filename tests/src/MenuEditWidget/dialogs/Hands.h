/*
 * Lets a test work a dialog as a user would, finding each control by its object name. It holds a
 * reference, so the dialog must outlive it.
 */
#pragma once

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QTest>
#include <QTimeEdit>

#include "Preview/VRZFramePlayer.h"
#include "src/OutputWidget/User.h"

// Works a dialog's controls by their names.
class Hands {
 public:
  explicit Hands(QDialog& dialog) : dialog_(dialog) { dialog.show(); }

  template <class Control = QAbstractButton>
  Control* Find(const char* name) const {
    return dialog_.findChild<Control*>(name);
  }
  void Click(const char* name) { Find(name)->click(); }
  void SetTime(const char* name, int seconds) {
    Find<QTimeEdit>(name)->setTime(QTime(0, 0).addSecs(seconds));
  }
  int Time(const char* name) const { return QTime(0, 0).secsTo(Find<QTimeEdit>(name)->time()); }
  void Seek(unsigned ms) { Find<VRZFramePlayer>("frmContent")->Seek(ms); }

  void Browse(const char* button, const QString& file) {
    // Queued before the click, because the click returns only once the file dialog is closed; that
    // dialog's own event loop runs this. For the same reason the references captured here stay
    // valid.
    QTimer::singleShot(0, [&] {
      auto* files = dialog_.findChild<QFileDialog*>();
      files->findChild<QLineEdit*>("fileNameEdit")->setText(file);
      // accept() is protected in QFileDialog but public in QDialog.
      static_cast<QDialog*>(files)->accept();
    });
    Click(button);
  }
  void ChooseVideo(const QString& file) {
    Click("rbtnVideo");
    Browse("btnBrowseVideo", file);
  }
  void ChoosePicture(const QString& file) {
    Click("rbtnPicture");
    Browse("btnBrowsePicture", file);
  }

  QPushButton* OkButton() const { return Find<QDialogButtonBox>("btnBox")->button(QDialogButtonBox::Ok); }
  bool Ok() {  // whether that ended the dialog
    OkButton()->click();
    // Both are asked: a disabled button does nothing, and the result may still be from an earlier
    // round.
    return dialog_.isHidden() && dialog_.result() == QDialog::Accepted;
  }

 private:
  QDialog& dialog_;
};
