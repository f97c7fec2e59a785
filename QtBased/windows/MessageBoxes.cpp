/*
 * Runs a VRichMessageBox in three ways, each setting a default button and a caption before exec()
 * blocks. Where there is a result, anything but 0 counts as yes. The silenceable question also
 * goes through the application's settings, both to decide whether to ask and to pass on its
 * answer.
 */
#include "QtBased/windows/MessageBoxes.h"

#include <QApplication>
#include <QPushButton>

#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/VRichMessageBox.h"

// A box without a window behind it could open behind a dialog.
void ExecPromptMessageBox(QString text, QDialogButtonBox::StandardButton button, QMessageBox::Icon icon) {
  VRichMessageBox box(QApplication::activeWindow(), button, icon, VRichMessageBox::e_Caption);
  box.SetDefaultButton(button);
  box.SetCaption(text);
  box.exec();
}

bool ExecWarningMessageBox(QWidget* over, QString text, QDialogButtonBox::StandardButtons buttons,
                           QDialogButtonBox::StandardButton main) {
  VRichMessageBox box(over, buttons, QMessageBox::Warning, VRichMessageBox::e_Caption);
  box.SetDefaultButton(main);
  box.SetCaption(text);
  return box.exec() != 0;
}

bool ExecVarAttrConfirmMessageBox(QString answerKey, QString showKey, QString text,
                                  QDialogButtonBox::StandardButton yes, QDialogButtonBox::StandardButton no,
                                  QMessageBox::Icon icon, QDialogButtonBox::StandardButton lockButton) {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  if (settings->GetInfoValue(showKey, true).toBool()) {
    VRichMessageBox box(QApplication::activeWindow(), yes | no, icon,
                        VRichMessageBox::e_Caption | VRichMessageBox::e_CheckBox);
    box.SetDefaultButton(no);
    box.SetCaption(text);
    if (QPushButton* locked = box.button(lockButton))
      QObject::connect(box.checkBox(), &QCheckBox::toggled, locked, &QWidget::setDisabled);
    // The result is stored however the box ended, but showKey only if wasAnswered() says so;
    // otherwise the tick is dropped and the question comes again.
    settings->SetInfoValue(answerKey, box.exec() != 0);
    if (box.wasAnswered()) settings->SetInfoValue(showKey, !box.checkBox()->isChecked());
  }
  // Both paths end here, so an answer just given is read back like a remembered one.
  return settings->GetInfoValue(answerKey, true).toBool();
}
