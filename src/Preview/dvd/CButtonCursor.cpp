#include "Preview/dvd/CButtonCursor.h"

#include <algorithm>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"

CButtonCursor::CButtonCursor(const CRZMenuItem* page) {
  if (!page) return;
  const auto append = [&](CRZMenuVisibleElem::ElemType type, std::initializer_list<e_ButtonFunction> order) {
    for (const e_ButtonFunction function : order)
      for (CRZMenuVisibleElem* elem : page->GetVisibleElems(type))
        if (auto* button = static_cast<CRZMenuButton*>(elem); button->GetButtonFunction() == function) {
          m_buttons.push_back(button);
          break;
        }
  };
  m_mainPage = page->GetMenuType() == e_MainMenu;
  m_thumbnails = static_cast<int>(page->GetVisibleElems(CRZMenuVisibleElem::e_ThumbnailButton).size());
  if (!page->GetVisibleElems(CRZMenuVisibleElem::e_TextButton).empty()) {
    append(CRZMenuVisibleElem::e_TextButton, {e_Play, e_Scene, e_Remark});
    return;
  }
  for (int i = 0; i < page->GetContentNodeCount(); ++i)
    if (auto* button = dynamic_cast<CRZMenuThumbnailButton*>(page->GetContentNode(i)->GetNodeViewElem()))
      m_buttons.push_back(button);
  append(CRZMenuVisibleElem::e_Button, {e_UpOneLevel, e_FirstPage, e_PreviousPage, e_NextPage});
}

bool CButtonCursor::Choose(int index) {
  if (index < 0 || index > Last()) return false;
  const QImage* mark = m_buttons[index]->GetButtonPictures()->GetFGHoverPicData()->GetImageData();
  if (!mark || mark->isNull()) return false;
  m_chosen = index;
  return true;
}

bool CButtonCursor::ChooseAt(QPoint point) {
  const auto hit = std::find_if(m_buttons.begin(), m_buttons.end(), [&](const CRZMenuButton* button) {
    return button->GetElemRect().contains(point);
  });
  return Choose(static_cast<int>(hit - m_buttons.begin()));
}

bool CButtonCursor::CanMove(movePosType direction) const {
  if (m_chosen < 0) return false;
  const bool thumbnail = m_chosen < m_thumbnails, first = m_chosen == 0, last = m_chosen == Last();
  switch (direction) {
    case e_Left:
      return !first || !(thumbnail || m_mainPage);
    case e_Up:
      return !thumbnail && !(m_mainPage && first);
    case e_Right:
      return thumbnail || !last;
    case e_Down:
      return thumbnail || (m_mainPage && !last);
  }
  return false;
}

// On a list Up leads to its first entry, and Down to the row of buttons below the entries.
bool CButtonCursor::Move(movePosType direction) {
  if (m_chosen < 0) return false;
  switch (direction) {
    case e_Left:
      return Choose(m_chosen - 1);
    case e_Up:
      return Choose(m_mainPage ? m_chosen - 1 : 0);
    case e_Right:
      return Choose(m_chosen + 1);
    case e_Down:
      return Choose(m_mainPage && m_chosen != Last() ? m_chosen + 1 : m_thumbnails);
  }
  return false;
}
