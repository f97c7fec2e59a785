#pragma once

#include <memory>

#include "QtBased/windows/VBaseDialog.h"

class Ui_VRZOutputCompleteDlg;

// Shows where a disc was written, and asks what to do with the project. Whoever is connected does it.
class VRZOutputCompleteDlg final : public VBaseDialog {
  Q_OBJECT

 public:
  explicit VRZOutputCompleteDlg(QWidget* parent = nullptr);
  ~VRZOutputCompleteDlg();

  void SetOutputpath(const QString& folder);

 signals:  // after the window has closed
  void signal_NewProject();
  void signal_SaveProject();
  void signal_LoadProject(QString file);

 protected:
  bool event(QEvent* event) override;

 private slots:
  void on_btnNewProject_clicked();
  void on_btnSaveProject_clicked();
  void on_btnLoadProject_clicked();
  void on_btnReturn_clicked() { accept(); }
  void on_btnOpenPath_clicked();

 private:
  void Retranslate();

  const std::unique_ptr<Ui_VRZOutputCompleteDlg> m_ui;
  QString m_outputPath;
};
