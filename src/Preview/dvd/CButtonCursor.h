#pragma once

#include <QImage>
#include <vector>

#include "platform/ButtonLinks.h"

class CRZMenuButton;
class CRZMenuItem;
class CRZOutputMgr;

// The buttons of a menu page in the order that they have on the disc, and the one that is chosen. They stay
// the page's, which must not change meanwhile.
class CButtonCursor {
 public:
  enum movePosType { e_Left = 1, e_Up = 2, e_Right = 3, e_Down = 4 };

  CButtonCursor() = default;                                           // of no page
  CButtonCursor(const CRZMenuItem& page, const CRZOutputMgr& output);  // nothing is chosen yet

  CRZMenuButton* GetChosen() const { return m_chosen < 0 ? nullptr : m_buttons[m_chosen]; }
  // What a player lays over the page to mark it, in page units.
  QRect GetMarkedPlace() const { return m_chosen < 0 ? QRect() : m_places[m_chosen]; }
  QImage GetMark() const { return m_marks.copy(GetMarkedPlace()); }
  bool CanMove(movePosType direction) const { return m_chosen >= 0 && Next(direction) != m_chosen; }

  // False, and the choice stays: there is no button, or it has no picture to mark it with.
  bool ChooseFirst() { return Choose(m_first); }  // that the disc opens the page on
  bool ChooseAt(QPoint point);                    // in page units
  bool Move(movePosType direction) { return CanMove(direction) && Choose(Next(direction)); }

 private:
  bool Choose(int index);
  int Next(movePosType direction) const;

  std::vector<CRZMenuButton*> m_buttons;
  std::vector<ButtonLinks> m_links;
  std::vector<QRect> m_places;
  QImage m_marks;  // of all buttons
  int m_first = 0, m_chosen = -1;
};
