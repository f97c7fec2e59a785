#pragma once

#include <QTimeEdit>

class CTimeTyping;

// A time of hours, minutes and seconds that can be typed as a whole, or only the two digits that were
// clicked. It counts when it is complete: with Enter, when the field is left, or by interpretText(). The
// arrows step the part where the cursor is, and carry over into the next.
class VTimeEdit : public QTimeEdit {
  Q_OBJECT

 public:
  explicit VTimeEdit(QWidget* parent = nullptr);

  void stepBy(int steps) override;

 protected:
  void focusInEvent(QFocusEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  bool focusNextPrevChild(bool next) override;  // the next part, after the last one the next field
  StepEnabled stepEnabled() const override;
  QValidator::State validate(QString& text, int& cursor) const override;
  void fixup(QString& text) const override;
  QDateTime dateTimeFromText(const QString& text) const override;

 private:
  CTimeTyping* const m_typing;
};
