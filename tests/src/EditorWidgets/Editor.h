/*
 * Works the real video editor through the object names of its controls. Open hands it a film, the
 * helpers click, set or type, and Edits reads the dialog's own item; the film itself gets the
 * edits only when the dialog is accepted.
 */
#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QSpinBox>
#include <QTest>

#include "EditorWidgets/VEditorEffectPlayer.h"
#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "Preview/VRZFramePlayer.h"
#include "src/Project.h"

// The video editor as the Source page uses it, with hands on its controls.
struct Editor {
  explicit Editor(CRZMediaSrcMgr& sources) {
    dialog.SetAVManager(Manager());
    // The film is looked up when the dialog is accepted, so the edits go to the one opened last.
    QObject::connect(&dialog, &QDialog::accepted,
                     [&] { sources.slot_videoEditDlg_accepted(film, dialog.GetEditVideoItem()); });
  }

  template <class Control = QWidget>
  Control* Find(const char* name) const {
    auto* control = dialog.findChild<Control*>(name);
    // A misspelt or renamed control ends the test with its name instead of a null pointer.
    if (!control) throw std::logic_error(name);
    return control;
  }
  VRZFramePlayer* Original() const { return Find<VRZFramePlayer>("frmOrgPlayer"); }
  VEditorEffectPlayer* Output() const { return Find<VEditorEffectPlayer>("frmOptPlayer"); }
  RZVideoEdits Edits() const { return dialog.GetEditVideoItem()->GetEdits(); }

  void Open(CRZVideoItem* item) {  // and stop at its first picture
    film = item;
    EXPECT_TRUE(dialog.SetVideoItem(film));
    dialog.ShowDialog();
    Click("btnStop");
  }
  void Click(const char* name) const { Find<QAbstractButton>(name)->click(); }
  void Set(const char* name, int value) const { Find<QSpinBox>(name)->setValue(value); }
  int Number(const char* name) const { return Find<QSpinBox>(name)->value(); }
  void Choose(const char* name, const char* entry) const { Find<QComboBox>(name)->setCurrentText(entry); }
  void Type(const char* name, const char* text) const {
    Find(name)->setFocus();
    // Called by name because line edits and spin boxes both have this slot. What is typed then
    // replaces the old text.
    QMetaObject::invokeMethod(Find(name), "selectAll");
    QTest::keyClicks(Find(name), text);
    QTest::keyClick(Find(name), Qt::Key_Return);
  }
  void Browse(const char* button, const QString& path) const {
    // The click blocks while the chooser is open, so this is queued before it and runs in the
    // chooser's own event loop.
    QTimer::singleShot(0, [path] {
      QDialog* chooser = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
      chooser->findChild<QLineEdit*>("fileNameEdit")->setText(path);
      chooser->accept();
    });
    Click(button);
  }

  VRZVideoEditorDlg dialog;
  CRZVideoItem* film = nullptr;
};

inline bool Eventually(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 30000); }
