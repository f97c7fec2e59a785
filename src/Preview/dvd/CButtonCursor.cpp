/*
 * Keeps track of the chosen button of a menu page and of where the arrows lead from it. Buttons,
 * links and places share one index, and Choose moves it only to a button with a highlight picture.
 */
#include "Preview/dvd/CButtonCursor.h"

#include <algorithm>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "ProjectMgr/CRZOutputMgr.h"

CButtonCursor::CButtonCursor(const CRZMenuItem& page, const CRZOutputMgr& output)
    : m_links(LinkButtons(output.GetButtonPlaces(page))),
      m_places(output.GetMarkedPlaces(page)),
      m_marks(page.DrawHighlights(&CRZMenuButtonPictures::GetFGHoverPicData, page.GetPageSize())) {
  for (CRZMenuVisibleElem* elem : page.GetVisibleElems(CRZMenuVisibleElem::e_AllButtons)) {
    // The first title or chapter may have got its button after the others.
    if (page.GetContentNodeCount() > 0 && page.GetContentNode(0)->GetNodeViewElem() == elem)
      m_first = static_cast<int>(m_buttons.size());
    m_buttons.push_back(static_cast<CRZMenuButton*>(elem));
  }
}

bool CButtonCursor::Choose(int index) {
  if (index >= std::ssize(m_buttons)) return false;
  const QImage* mark = m_buttons[index]->GetButtonPictures()->GetFGHoverPicData()->GetImageData();
  if (!mark || mark->isNull()) return false;
  m_chosen = index;
  return true;
}

bool CButtonCursor::ChooseAt(QPoint point) {
  const auto hit = std::ranges::find_if(m_places, [&](const QRect& place) { return place.contains(point); });
  // A miss gives the index past the last place, for example 4 for four buttons, which Choose
  // refuses.
  return Choose(static_cast<int>(hit - m_places.begin()));
}

int CButtonCursor::Next(movePosType direction) const {
  // Directions count from 1, so e_Right (3) reads arrows[2]. Needs a chosen button, which CanMove
  // checks first.
  constexpr Arrow arrows[] = {aLeft, aUp, aRight, aDown};
  return m_links[m_chosen][arrows[direction - e_Left]];
}
