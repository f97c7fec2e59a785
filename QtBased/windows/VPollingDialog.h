#pragma once

#include <QDialog>
#include <QTimer>

#include "QtBased/windows/CFieldKeys.h"

class QDialogButtonBox;

// A dialog around a player: while it is shown, it looks at regular times how far that is.
class VPollingDialog : public QDialog {
  Q_OBJECT

 public:
  virtual void ReTranslate() = 0;  // also called when the language changes

 protected:
  VPollingDialog(QWidget* parent, std::chrono::milliseconds interval);

  virtual void slot_timer_trigger() = 0;
  void AnswerWith(QDialogButtonBox* buttons);
  void WarnWhenShown(const QString& text);  // of what went wrong before it was; empty: of nothing

  bool event(QEvent* event) override;
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  QTimer m_poll;
  CFieldKeys m_fieldKeys{this};
  QString m_warning;
};
