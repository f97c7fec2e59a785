#pragma once

#include <QDialog>
#include <memory>

#include "PreferenceWidget/VRZPreferencePageWidget.h"

class Ui_VRZPreferenceDlg;

// The preferences: names of pages at the left, one page at the right.
class VRZPreferenceDlg final : public QDialog {
  Q_OBJECT

 public:
  explicit VRZPreferenceDlg(QWidget* parent = nullptr);
  ~VRZPreferenceDlg();

  void AddPage(VRZPreferencePageWidget* page);  // the dialog owns it from now on
  VRZPreferencePageWidget* GetPageByFunc(VRZPreferencePageWidget::Function function) const;  // or null
  void swithPageByFuction(VRZPreferencePageWidget::Function function);
  void Retranslate();

 public slots:
  int exec() override;
  void accept() override;

 protected:
  bool event(QEvent* event) override;

 private:
  QList<VRZPreferencePageWidget*> Pages() const;

  const std::unique_ptr<Ui_VRZPreferenceDlg> m_ui;
};
