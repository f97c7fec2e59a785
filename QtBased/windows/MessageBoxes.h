#pragma once

#include <QDialogButtonBox>
#include <QMessageBox>

// A message with one button, over whatever window is active.
void ExecPromptMessageBox(QString text, QDialogButtonBox::StandardButton button, QMessageBox::Icon icon);

// A warning over a window, or a question with the sign of one: true for OK and Yes.
bool ExecWarningMessageBox(QWidget* over, QString text,
                           QDialogButtonBox::StandardButtons buttons = QDialogButtonBox::Ok,
                           QDialogButtonBox::StandardButton main = QDialogButtonBox::Ok);

// A question that the user can silence. The settings under answerKey and showKey remember the last answer and
// whether to ask at all; a silenced question returns the remembered answer at once. `no` is the default
// button. While "Do not show this message again." is ticked, lockButton can't be pressed, so that no answer
// is remembered that makes the feature unreachable.
bool ExecVarAttrConfirmMessageBox(QString answerKey, QString showKey, QString text,
                                  QDialogButtonBox::StandardButton yes, QDialogButtonBox::StandardButton no,
                                  QMessageBox::Icon icon, QDialogButtonBox::StandardButton lockButton);
