#pragma once

#include <QLabel>

#include "QtBased/windows/VFloatingDialog.h"

// Name, version and purpose of the program. Any mouse press closes it.
class AboutDialog : public VFloatingDialog {
  Q_OBJECT

 public:
  explicit AboutDialog(QWidget* parent = nullptr, Qt::WindowFlags flags = {});

 protected:
  bool event(QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;

 private:
  void ReTranslate();

  QLabel *version_, *purpose_, *licence_;
};
