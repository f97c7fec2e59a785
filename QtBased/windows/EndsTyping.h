#pragma once

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>

// Enter ends what is typed in a field, and not the dialog with it: the user wants to see what came of it.
inline bool EndsTyping(const QDialog& dialog, const QKeyEvent& event) {
  const QWidget* field = dialog.focusWidget();
  const auto* list = qobject_cast<const QComboBox*>(field);
  return (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) &&
         (qobject_cast<const QLineEdit*>(field) || qobject_cast<const QAbstractSpinBox*>(field) ||
          (list && list->isEditable()));
}
