#include "QtBased/windows/MessageBoxes.h"

#include <QApplication>

#include "QtBased/windows/VRichMessageBox.h"

// A box without a window behind it could open behind a dialog.
void ExecPromptMessageBox(QString text, QDialogButtonBox::StandardButton button, QMessageBox::Icon icon) {
  VRichMessageBox box(QApplication::activeWindow(), button, icon, VRichMessageBox::e_Caption);
  box.SetDefaultButton(button);
  box.SetCaption(text);
  box.exec();
}
