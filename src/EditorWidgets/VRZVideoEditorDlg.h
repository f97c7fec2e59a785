#pragma once

#include <QDialog>
#include <QTimer>
#include <memory>
#include <vector>

#include "QtBased/windows/CFieldKeys.h"

class CEditorPreview;
class CEditorTab;
class CRZVideoItem;
class Ui_VRZVideoEditorDlg;

namespace AVBased {
struct IAVManager;
}

// Edits a copy of one film, so the project's own stays untouched. Whoever shows it hears of the outcome
// through accepted() or rejected(), and takes the edits from the copy.
class VRZVideoEditorDlg final : public QDialog {
  Q_OBJECT

 public:
  explicit VRZVideoEditorDlg(QWidget* parent = nullptr, Qt::WindowFlags flags = {});
  ~VRZVideoEditorDlg();

  void SetAVManager(AVBased::IAVManager* manager);  // once, before the first film; it outlives the dialog

  // Copies the film. Null: closes the copy's file, and its edits stay. False: the last exception says why.
  bool SetVideoItem(CRZVideoItem* film);
  CRZVideoItem* GetEditVideoItem() const {
    return m_copy.get();
  }                   // the dialog's, until it gets the next film
  void ShowDialog();  // plays, and returns at once

  void ReTranslate();
  void done(int result) override;

 signals:
  void signal_minimize();
  void signal_minimizetoNormal();

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void Load(CRZVideoItem* copy);
  void slot_videoEdtUpdataTimer();

  const std::unique_ptr<Ui_VRZVideoEditorDlg> m_ui;
  std::unique_ptr<CRZVideoItem> m_copy;  // goes after those who use it
  const std::unique_ptr<CEditorPreview> m_preview;
  std::vector<std::unique_ptr<CEditorTab>> m_tabs;
  QTimer m_poll;
  CFieldKeys m_fieldKeys{this};
};
