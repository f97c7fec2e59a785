#pragma once

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QSet>
#include <QTextEdit>

// Enter and Escape end what is typed in a dialog's field, and not the dialog with it: the user wants to see
// what came of it, and Cancel would take back everything else, too. Escape is Cancel where nothing was typed.
class CFieldKeys final : public QObject {
 public:
  explicit CFieldKeys(const QDialog* dialog) : m_dialog(dialog) {
    connect(qApp, &QApplication::focusChanged, this, &CFieldKeys::Follow);
    connect(dialog, &QDialog::finished, this, [this] { m_typedIn.clear(); });
  }

  // A key that no field had a use for. True: it has ended the typing, and is not the dialog's.
  bool Take(const QKeyEvent& event) {
    QWidget* field = m_dialog->focusWidget();
    if (event.key() == Qt::Key_Escape && m_typedIn.contains(field)) {
      field->clearFocus();
      return true;
    }
    return (event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter) && LineOf(field);
  }

 private:
  // Spin boxes and lists to type in have one inside.
  static const QLineEdit* LineOf(const QWidget* field) {
    if (const auto* line = qobject_cast<const QLineEdit*>(field)) return line;
    return field ? field->findChild<const QLineEdit*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
  }

  void Follow() {
    const QWidget* field = m_dialog->focusWidget();  // also while the user looks into another window
    disconnect(m_watched);
    const auto note = [field, this] { m_typedIn.insert(field); };
    if (const auto* text = qobject_cast<const QTextEdit*>(field))
      m_watched = connect(text, &QTextEdit::textChanged, this, note);
    else if (const QLineEdit* line = LineOf(field))
      m_watched = connect(line, &QLineEdit::textEdited, this, note);
  }

  const QDialog* const m_dialog;
  QMetaObject::Connection m_watched;
  QSet<const QWidget*> m_typedIn;  // since the dialog opened: one field serves for all slides
};
