#pragma once

#include <QObject>

class QKeyEvent;
class QLineEdit;

// Lets a time, such as 01:30:00 or 00:00:02.500, be typed as people do: all of it over what was selected,
// with its colons or without, or only the two digits that were clicked. The text stays a whole one all the
// while. Any other text is left to the field.
class CTimeTyping final : public QObject {
 public:
  explicit CTimeTyping(QLineEdit* text);  // belongs to it

  // For a field that gives its keys to the text itself. False: the key isn't one for a time.
  bool Type(const QKeyEvent& event);
  void Clear();  // what is selected, to zeros

  int GetPart() const;        // where the cursor is: 0 the hours, 1 the minutes and so on
  bool SelectPart(int part);  // false: there is none

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
  bool IsTime() const;
  void Put(int part, const QString& digits);

  QLineEdit* const m_text;
  int m_typed = 0;    // digits of the part after which the cursor stands
  int m_cursor = -1;  // there; anywhere else, the user has moved it
};
