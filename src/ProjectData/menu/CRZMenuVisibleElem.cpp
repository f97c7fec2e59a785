/*
 * Places an element and whatever lies on it. SetElemRect limits the size, brings the entrance up
 * to date and then calls itself for the children, down the whole tree. Sizes and places of
 * children are worked out from the template's rectangles and not from the last result, so rounding
 * doesn't add up over many changes.
 */
#include "ProjectData/menu/CRZMenuVisibleElem.h"

#include <algorithm>

namespace {

// QRect::right() names the last pixel, one less than wanted here: left 10 and width 20 must give
// 30, not 29.
DiscPattern::Rect ToTemplate(const QRect& r) {
  return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()};
}

// With an original of 100 and limits of 4 and 0.25, 500 becomes 400 and 10 becomes 25. An original
// of 0 gives 0 for any length.
int Limited(int length, int original, double most, double least) {
  if (length > original * most) length = static_cast<int>(original * most);
  return std::max(length, static_cast<int>(original * least));
}

// Where something lies in a length that was stretched.
int Stretched(int from, int length, int offset, int original) {
  // Something 30 into an original 100 lies at 10 + 200 * 30 / 100 = 70 once that length begins at
  // 10 and is 200 long. The original must not be 0.
  return static_cast<int>(from + static_cast<double>(length) * offset / original);
}

}  // namespace

void CRZMenuVisibleElem::AddChildItem(CRZMenuVisibleElem* child) {
  // The child keeps its rectangle until the next SetElemRect of this element.
  child->SetParent(this);
  m_family.children.emplace_back(child);
}

std::vector<CRZMenuVisibleElem*> CRZMenuVisibleElem::GetChildItems(ElemTypes types) const {
  std::vector<CRZMenuVisibleElem*> children;
  for (const auto& child : m_family.children)
    if (types & child->m_type) children.push_back(child.get());
  return children;
}

void CRZMenuVisibleElem::SetElemRect(const QRect& rect) {
  m_rect = QRect(rect.topLeft(), QSize(Limited(rect.width(), m_orgRect.width(), m_maxZoom, m_minZoom),
                                       Limited(rect.height(), m_orgRect.height(), m_maxZoom, m_minZoom)));
  updateElemAppearanceInfo();
  // Children are placed in proportion to the original size, which must not be zero then.
  if (m_orgRect.isEmpty()) return;
  for (const auto& child : m_family.children) child->SetElemRect(child->PlaceOn(*this));
}

QRect CRZMenuVisibleElem::PlaceOn(const CRZMenuVisibleElem& ground) const {
  const QRect &now = ground.m_rect, &org = ground.m_orgRect;
  const QPoint offset = m_orgRect.topLeft() - org.topLeft();
  const double zoom = ground.GetCurZoomRatio();  // for both sides, so that what lies there keeps its shape
  return {Stretched(now.left(), now.width(), offset.x(), org.width()),
          Stretched(now.top(), now.height(), offset.y(), org.height()),
          static_cast<int>(m_orgRect.width() * zoom), static_cast<int>(m_orgRect.height() * zoom)};
}

void CRZMenuVisibleElem::ZoomElem(double ofWidth, double ofHeight) {
  SetWidth(static_cast<int>(m_orgRect.width() * ofWidth));
  SetHeight(static_cast<int>(m_orgRect.height() * ofHeight));
}

double CRZMenuVisibleElem::GetCurZoomRatio() const {
  return m_orgRect.isEmpty() ? 1 : static_cast<double>(m_rect.width()) / m_orgRect.width();
}

void CRZMenuVisibleElem::updateElemAppearanceInfo() {
  switch (m_appearance) {
    case e_NoRectangle:
      break;
    case e_Position:
      m_startRect = m_rect;
      break;
    case e_GraduallyShow:
      m_startRect = m_rect;
      m_show.at = ToTemplate(m_rect);
      break;
    case e_MoveIn:
      // The start keeps its distance from the resting place: a way from (0, 100) to (50, 100)
      // begins at (20, 100) once the element rests at (70, 100).
      m_startRect = {m_rect.topLeft() - m_orgRect.topLeft() + m_orgStartRect.topLeft(), m_rect.size()};
      m_move.from = ToTemplate(m_startRect);
      m_move.to = ToTemplate(m_rect);
      if (const int frames = m_endTime - m_startTime; frames != 0) {
        // Whole units a frame: 100 in 30 frames gives 3. With equal times the old steps stay.
        const int step = (m_rect.top() - m_startRect.top()) / frames;
        std::fill(std::begin(m_move.step), std::end(m_move.step), step);
      }
  }
}

void CRZMenuVisibleElem::SetRights(const DiscPattern::Flags& flags) {
  m_movable = flags.movable;
  m_resizable = flags.resizable;
  m_selectable = flags.selectable;
}

void CRZMenuVisibleElem::SetHome(const QRect& rect) {
  // Appearance and original rectangle come first, because SetElemRect reads both.
  m_appearance = e_Position;
  m_orgRect = m_orgStartRect = rect;
  SetElemRect(rect);
}

void CRZMenuVisibleElem::SetEntrance(const DiscPattern::Entry& entry) {
  // The setters below end in updateElemAppearanceInfo, which needs times and appearance.
  m_startTime = entry.start;
  m_endTime = entry.end;
  m_appearance = entry.how;
  if (entry.how == e_MoveIn) SetMoveinAction(entry.move);
  if (entry.how == e_GraduallyShow) SetGraduallyShow(entry.show);
  if (entry.how == e_Position) SetHome(FromTemplate(entry.position));
}

void CRZMenuVisibleElem::SetMoveinAction(const DiscPattern::MoveIn& move) {
  m_move = m_orgMove = move;
  m_startRect = m_orgStartRect = FromTemplate(move.from);
  m_orgRect = FromTemplate(move.to);
  SetElemRect(m_orgRect);
}

void CRZMenuVisibleElem::SetGraduallyShow(const DiscPattern::GraduallyShow& show) {
  m_show = m_orgShow = show;
  m_startRect = m_orgStartRect = m_orgRect = FromTemplate(show.at);
  SetElemRect(m_orgRect);
}

void CRZMenuVisibleElem::resetDefault() {
  m_rect = m_orgRect;
  m_startRect = m_orgStartRect;
  if (m_appearance == e_GraduallyShow) m_show = m_orgShow;
  if (m_appearance == e_MoveIn) m_move = m_orgMove;
}
