#pragma once

#include <QLabel>
#include <QMovie>

#include "QtBased/windows/VFloatingDialog.h"

// "Please wait": blocks the whole program and can't be closed by the user, only by accept(). Show it with
// show() and let events go on, or its animation stands still.
class VWaitingBlockDlg : public VFloatingDialog {
  Q_OBJECT
  Q_PROPERTY(QString waitMovie READ getWaitMovie WRITE setWaitMovie)

 public:
  VWaitingBlockDlg(QWidget* parent, QString text);

  QString getWaitMovie() const { return movie_.fileName(); }
  void setWaitMovie(const QString& path);

 public slots:
  void reject() override {}

 private:
  QMovie movie_;
  QLabel* sign_;
};
