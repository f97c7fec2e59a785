#pragma once

#include <QPoint>
#include <vector>

class CRZMenuButton;
class CRZMenuItem;

// The buttons of a menu page in the order in which the arrows reach them, and the one that is chosen. They
// stay the page's, which must not change meanwhile.
class CButtonCursor {
 public:
  enum movePosType { e_Left = 1, e_Up = 2, e_Right = 3, e_Down = 4 };

  explicit CButtonCursor(const CRZMenuItem* page = nullptr);  // nothing is chosen yet

  CRZMenuButton* GetChosen() const { return m_chosen < 0 ? nullptr : m_buttons[m_chosen]; }
  bool CanMove(movePosType direction) const;

  // False, and the choice stays: there is no button, or it has no picture to mark it with.
  bool ChooseFirst() { return Choose(0); }
  bool ChooseAt(QPoint point);  // in page units
  bool Move(movePosType direction);

 private:
  bool Choose(int index);
  int Last() const { return static_cast<int>(m_buttons.size()) - 1; }

  std::vector<CRZMenuButton*> m_buttons;
  int m_thumbnails = 0;
  bool m_mainPage = false;  // its buttons count as standing one below the other
  int m_chosen = -1;
};
