/*
 * Shows the output folder and turns the user's choice about the project into a signal. The dialog
 * closes before the signal is emitted, so a receiver can open windows of its own. Opening the
 * folder leaves it open.
 */
#include "OutputWidget/VRZOutputCompleteDlg.h"

#include <QFileDialog>

#include "QtBased/DevUtils/Paths.h"
#include "ui_VRZOutputCompleteDlg.h"

VRZOutputCompleteDlg::VRZOutputCompleteDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VRZOutputCompleteDlg) {
  m_ui->setupUi(getContentWidget());
  // The slots are the dialog's own, while the form is set up on the content widget.
  QMetaObject::connectSlotsByName(this);
  Retranslate();
}

VRZOutputCompleteDlg::~VRZOutputCompleteDlg() = default;

void VRZOutputCompleteDlg::SetOutputpath(const QString& folder) {
  m_outputPath = folder;
  m_ui->edtOutputPath->setText(folder);
}

void VRZOutputCompleteDlg::on_btnOpenPath_clicked() {
  if (!m_outputPath.isEmpty()) OpenFloderWithShell(m_outputPath, "");
}

void VRZOutputCompleteDlg::on_btnNewProject_clicked() {
  accept();
  emit signal_NewProject();
}

void VRZOutputCompleteDlg::on_btnSaveProject_clicked() {
  accept();
  emit signal_SaveProject();
}

void VRZOutputCompleteDlg::on_btnLoadProject_clicked() {
  accept();
  const QString file = QFileDialog::getOpenFileName(this, tr("Load Project", "载入项目"), "",
                                                    tr("Project file(*.prz)", "项目文件(*.prz)"));
  // The dialog has closed by now; cancelling the choice of a file just ends without a signal.
  if (!file.isEmpty()) emit signal_LoadProject(file);
}

bool VRZOutputCompleteDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) Retranslate();
  return VBaseDialog::event(event);
}

void VRZOutputCompleteDlg::Retranslate() {
  m_ui->retranslateUi(getContentWidget());
  // retranslateUi() puts the title on the content widget, from where it is copied to the real
  // window.
  setWindowTitle(getContentWidget()->windowTitle());
}
