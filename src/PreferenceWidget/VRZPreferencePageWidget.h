#pragma once

#include <QWidget>

// One page of the preferences: shows some settings, and on OK keeps and applies what the user chose.
class VRZPreferencePageWidget : public QWidget {
  Q_OBJECT

 public:
  using QWidget::QWidget;

  virtual void initPageInfo() = 0;  // each time the dialog opens
  virtual void accept() = 0;
  virtual QString GetPageName() const = 0;  // in the user's language
};
