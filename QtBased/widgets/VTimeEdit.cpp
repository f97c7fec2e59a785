/*
 * Keeps a time field to the form HH:mm:ss and edits it one two-digit part at a time. Selecting,
 * clearing and typing in a part go to m_typing, which works on the spin box's own line edit; other
 * keys go straight to QAbstractSpinBox, past QTimeEdit's handling. When the base interprets the
 * text, validate() judges it, dateTimeFromText() converts it and fixup() replaces what can't
 * count.
 */
#include "QtBased/widgets/VTimeEdit.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <algorithm>

#include "QtBased/widgets/CTimeTyping.h"

VTimeEdit::VTimeEdit(QWidget* parent) : QTimeEdit(parent), m_typing(new CTimeTyping(lineEdit())) {
  setDisplayFormat("HH:mm:ss");
  // Holds back the change signals while digits are typed, until Enter or the loss of focus.
  setKeyboardTracking(false);
  // The base would take half a time whenever the cursor goes on to the next part.
  disconnect(lineEdit(), &QLineEdit::cursorPositionChanged, this, nullptr);
}

// ---- Keys

void VTimeEdit::focusInEvent(QFocusEvent* event) {
  QTimeEdit::focusInEvent(event);
  // Not on the seconds: a whole time may be typed, whichever way the field was reached.
  if (event->reason() == Qt::BacktabFocusReason) m_typing->SelectPart(0);
}

void VTimeEdit::keyPressEvent(QKeyEvent* event) {
  const int part = m_typing->GetPart();
  const bool plain = !(event->modifiers() & ~Qt::KeypadModifier);
  switch (event->key()) {
    case Qt::Key_Backspace:
    case Qt::Key_Delete:
      return m_typing->Clear();
    case Qt::Key_Left:
    case Qt::Key_Right:
      // Arrows with Shift, Ctrl or Alt go on to the base; the keypad's count as plain.
      if (!plain) break;
      m_typing->SelectPart(event->key() == Qt::Key_Left ? part - 1 : part + 1);
      return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      QAbstractSpinBox::keyPressEvent(event);
      m_typing->SelectPart(part);
      return;
    default:
      if (m_typing->Type(*event)) return;
      // A letter is no part of a time.
      if (plain && !event->text().isEmpty() && event->text().front().isPrint()) return;
  }
  QAbstractSpinBox::keyPressEvent(event);
}

bool VTimeEdit::focusNextPrevChild(bool next) {
  return m_typing->SelectPart(m_typing->GetPart() + (next ? 1 : -1)) ||
         QAbstractSpinBox::focusNextPrevChild(next);
}

void VTimeEdit::stepBy(int steps) {
  interpretText();
  const int part = m_typing->GetPart();
  const int unit = part == 0 ? 3600 : part == 1 ? 60 : 1;
  const auto seconds = [](const QTime& time) { return QTime(0, 0).secsTo(time); };
  // Steps in seconds since midnight, which gives the carry: 00:59:59 with one step up in the
  // minutes is 3599 + 60 = 3659, or 01:00:59. The clamp comes before addSecs(), which would wrap
  // round at midnight.
  const int stepped =
      std::clamp(seconds(time()) + steps * unit, seconds(minimumTime()), seconds(maximumTime()));
  setTime(QTime(0, 0).addSecs(stepped));
  m_typing->SelectPart(part);
}

QAbstractSpinBox::StepEnabled VTimeEdit::stepEnabled() const {
  StepEnabled enabled;
  enabled.setFlag(StepUpEnabled, time() < maximumTime());
  enabled.setFlag(StepDownEnabled, time() > minimumTime());
  return enabled;
}

// ---- What is typed

QDateTime VTimeEdit::dateTimeFromText(const QString& text) const {
  return QDateTime(date(), QTime::fromString(text, displayFormat()));
}

QValidator::State VTimeEdit::validate(QString& text, int&) const {
  const QTime typed = QTime::fromString(text, displayFormat());
  const bool inside = minimumTime() <= typed && typed <= maximumTime();
  // Text of full length that is no time, such as 25:00:00, is Intermediate, so fixup() may still
  // replace it.
  return typed.isValid() && (inside || correctionMode() == CorrectToNearestValue) ? QValidator::Acceptable
         : text.size() == displayFormat().size()                                  ? QValidator::Intermediate
                                                                                  : QValidator::Invalid;
}

// Puts back the last value that counted.
void VTimeEdit::fixup(QString& text) const { text = textFromDateTime(dateTime()); }
