#pragma once

#include <QObject>
#include <functional>

#include "ProjectData/CRZVideoItem.h"

class QAbstractButton;
class Ui_VRZVideoEditorDlg;

// One tab of the video editor. It keeps nothing: what the user does goes into the working copy at once, and
// the controls show what that accepted. The form must outlive it.
class CEditorTab : public QObject {
  Q_OBJECT

 public:
  void Load(CRZVideoItem* film);  // null: none, and the controls change nothing
  void Refresh();                 // the film may have been changed elsewhere

 signals:
  void signal_Edited();

 protected:
  explicit CEditorTab(Ui_VRZVideoEditorDlg& form) : m_ui(form) {}

  // While these two set controls, nothing is written back.
  virtual void Prepare(CRZVideoItem&) {}  // once for each film, before it is shown
  virtual void Show(const CRZVideoItem& film) = 0;

  void Edit(const std::function<void(CRZVideoItem&)>& change);
  void Quietly(const std::function<void()>& show);

  // A control's signal edits the film: change takes it and the signal's value, as a setter of the film does.
  template <class Control, class Base, class Value, class Change>
  void OnEdit(Control* control, void (Base::*signal)(Value), Change change) {
    connect(control, signal, this, [this, change](Value value) {
      Edit([&](CRZVideoItem& film) { std::invoke(change, film, value); });
    });
  }
  void OnClick(QAbstractButton* button, const std::function<void(CRZVideoItem&)>& change);

  Ui_VRZVideoEditorDlg& m_ui;

 private:
  CRZVideoItem* m_film = nullptr;
  bool m_quiet = false;
};
