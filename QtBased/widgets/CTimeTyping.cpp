/*
 * Overwrites the digits of a time in place, so that the text keeps its length and its separators.
 * Keys come through the event filter or a direct call of Type, which fills one part and selects
 * the next when it is full. Between keys, m_typed and m_cursor remember a half-typed part; a
 * selection or a moved cursor makes typing start anew.
 */
#include "QtBased/widgets/CTimeTyping.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>

namespace {

constexpr int fraction = 3;  // the part of the milliseconds

// Each earlier part takes two digits and a separator: the parts start at 0, 3, 6 and 9.
int Start(int part) { return 3 * part; }
int Length(int part) { return part == fraction ? 3 : 2; }

}  // namespace

CTimeTyping::CTimeTyping(QLineEdit* text) : QObject(text), m_text(text) { text->installEventFilter(this); }

bool CTimeTyping::IsTime() const {
  static const QRegularExpression time(R"(^\d\d:\d\d:\d\d(\.\d{3})?$)");
  return time.match(m_text->text()).hasMatch();
}

int CTimeTyping::GetPart() const {
  const int place = m_text->hasSelectedText() ? m_text->selectionStart() : m_text->cursorPosition();
  // In 01:30:00 a cursor at 4 gives 4 / 3 = 1, the minutes. Behind the milliseconds it stands at
  // 12, which would give 4 without the cap.
  return std::min(place / 3, m_text->text().size() > Start(fraction) ? fraction : fraction - 1);
}

bool CTimeTyping::SelectPart(int part) {
  if (part < 0 || Start(part) >= m_text->text().size()) return false;
  m_text->setSelection(Start(part), Length(part));
  m_typed = 0;
  return true;
}

void CTimeTyping::Put(int part, const QString& digits) {
  m_text->setSelection(Start(part), Length(part));
  m_text->insert(digits);
}

void CTimeTyping::Clear() {
  // Both are read before Put changes the selection. With 01:30 selected, end is 5: parts 0 and 1
  // are cleared, part 2 starts at 6 and stays.
  const int first = GetPart(), end = m_text->hasSelectedText() ? m_text->selectionEnd() : 0;
  for (int part = first; part == first || Start(part) < end; ++part) Put(part, QString(Length(part), '0'));
  SelectPart(first);
}

bool CTimeTyping::Type(const QKeyEvent& event) {
  const QString typed = event.text();
  if (typed.size() != 1 || !IsTime()) return false;
  if (m_text->hasSelectedText() || m_text->cursorPosition() != m_cursor) m_typed = 0;
  const int part = m_typed ? (m_cursor - 1) / 3 : GetPart();

  if (const QChar key = typed.front(); !key.isDigit()) {
    // The one after full digits was passed already.
    const int next = m_typed ? part + 1 : part;
    if (next == 0 || m_text->text().mid(Start(next) - 1, 1) != key) return false;
    return SelectPart(next);
  }

  if (m_text->selectedText().size() > Length(part)) Clear();
  // Two digits fill from the right: 5 gives 05, then 7 gives 57. Milliseconds fill from the left:
  // 5 gives 500, then 2 gives 520.
  const QString old = m_text->text().mid(Start(part), Length(part));
  // 5 is 05 seconds, but .5 is 500 milliseconds.
  Put(part, part == fraction ? (old.left(m_typed) + typed).leftJustified(3, '0')
            : m_typed        ? old.right(1) + typed
                             : '0' + typed);
  m_cursor = m_text->cursorPosition();
  // After the last part there is none to select, so it is selected again and the next digit starts
  // it over.
  if (++m_typed == Length(part) && !SelectPart(part + 1)) SelectPart(part);
  return true;
}

bool CTimeTyping::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::MouseButtonRelease && !m_text->hasSelectedText() && IsTime())
    SelectPart(GetPart());
  // True keeps the key from the field, which would otherwise insert it as well.
  return event->type() == QEvent::KeyPress && Type(*static_cast<QKeyEvent*>(event));
}
