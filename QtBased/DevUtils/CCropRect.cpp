/*
 * Holds a crop rectangle relative to the panel's corner and lets the mouse move or resize it.
 * SetCropRect and GetCropRect scale between that space and a reference rectangle. A press in
 * TriggerMouseDown picks the part under the mouse and records the starting point and crop; each
 * TriggerMousePoint until the release then has Drag work out the crop from that start. The mouse
 * has no effect on the crop until SetAutoActivate switches it on.
 */
#include "QtBased/DevUtils/CCropRect.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Reach = 6;      // how near to an edge the mouse takes hold of it
constexpr float Smallest = 10;  // sides of a crop

// Like std::clamp, but lo wins when the range is empty.
float Within(float value, float lo, float hi) { return std::max(lo, std::min(value, hi)); }

}  // namespace

CCropRect::CCropRect(const rect_t& panel)
    : m_left(panel.left),
      m_top(panel.top),
      m_width(panel.right - panel.left),
      m_height(panel.bottom - panel.top),
      m_crop{0, 0, m_width, m_height} {}

void CCropRect::SetPanelRect(const rect_t& panel) {
  const CCropRect fresh(panel);
  if (m_width > 0 && m_height > 0) {
    // The crop grows with the panel: from 400 to 800 wide, a left edge at 50 goes to 100. An old
    // panel without area gives no scale, so the crop then becomes the whole new panel.
    const float x = fresh.m_width / m_width, y = fresh.m_height / m_height;
    m_crop = {m_crop.left * x, m_crop.top * y, m_crop.right * x, m_crop.bottom * y};
  } else {
    m_crop = fresh.m_crop;
  }
  m_left = fresh.m_left;
  m_top = fresh.m_top;
  m_width = fresh.m_width;
  m_height = fresh.m_height;
}

void CCropRect::SetCropRect(const rect_t& crop, const rect_t* reference) {
  const rect_t from = reference ? *reference : rect_t{m_left, m_top, m_left + m_width, m_top + m_height};
  const float width = from.right - from.left, height = from.bottom - from.top;
  if (width <= 0 || height <= 0) return;
  // With a reference 1920 wide and a panel 960 wide, x is 0.5, and a left edge 200 into the
  // reference lies at 100 on the panel.
  const float x = m_width / width, y = m_height / height;
  m_crop = {(crop.left - from.left) * x, (crop.top - from.top) * y, (crop.right - from.left) * x,
            (crop.bottom - from.top) * y};
  // A crop that is too small or turned inside out grows to the right and down from its upper left
  // corner.
  m_crop.right = std::max(m_crop.right, m_crop.left + Smallest);
  m_crop.bottom = std::max(m_crop.bottom, m_crop.top + Smallest);
}

void CCropRect::GetCropRect(rect_t& crop, const rect_t* reference) const {
  const rect_t to = reference ? *reference : rect_t{m_left, m_top, m_left + m_width, m_top + m_height};
  if (m_width <= 0 || m_height <= 0) {
    crop = to;
    return;
  }
  const float x = (to.right - to.left) / m_width, y = (to.bottom - to.top) / m_height;
  crop = {to.left + m_crop.left * x, to.top + m_crop.top * y, to.left + m_crop.right * x,
          to.top + m_crop.bottom * y};
}

CCropRect::Part CCropRect::PartAt(point_t at, bool resizeAllowed) const {
  const rect_t& c = m_crop;
  const bool inWidth = at.x > c.left && at.x<c.right, inHeight = at.y> c.top && at.y < c.bottom;
  if (resizeAllowed) {
    const bool left = std::fabs(at.x - c.left) <= Reach, right = std::fabs(at.x - c.right) <= Reach;
    const bool top = std::fabs(at.y - c.top) <= Reach, bottom = std::fabs(at.y - c.bottom) <= Reach;
    if (top && left) return e_TopLeft;
    if (top && right) return e_TopRight;
    if (bottom && left) return e_BottomLeft;
    if (bottom && right) return e_BottomRight;
    if (left && inHeight) return e_Left;
    if (right && inHeight) return e_Right;
    if (top && inWidth) return e_Top;
    if (bottom && inWidth) return e_Bottom;
  }
  return inWidth && inHeight ? e_Inside : e_None;
}

void CCropRect::TriggerMousePoint(float x, float y, bool resizeAllowed, bool keepAspect) {
  if (!m_autoActivate) return;
  const point_t at{x - m_left, y - m_top};
  if (m_dragging)
    Drag(at, keepAspect);
  else
    m_part = PartAt(at, resizeAllowed);
}

void CCropRect::TriggerMouseDown(bool pressed, float x, float y, bool resizeAllowed, bool keepAspect) {
  // Runs before m_dragging changes: a press finds its part here, and a release still applies the
  // last move.
  TriggerMousePoint(x, y, resizeAllowed, keepAspect);
  m_dragging = pressed && m_part != e_None;
  m_anchor = {x - m_left, y - m_top};
  m_cropBefore = m_crop;
}

bool CCropRect::IsMouseInRect(unsigned& part) const {
  part = m_part;
  return m_part != e_None;
}

void CCropRect::Drag(point_t to, bool keepAspect) {
  const rect_t& old = m_cropBefore;
  const float dx = to.x - m_anchor.x, dy = to.y - m_anchor.y;
  if (m_part == e_Inside) {
    // The shift is limited, not the single edges, so the size stays: a crop from 20 to 80 on a
    // panel 100 wide moves by -20 to 20.
    const float x = Within(dx, -old.left, m_width - old.right),
                y = Within(dy, -old.top, m_height - old.bottom);
    m_crop = {old.left + x, old.top + y, old.right + x, old.bottom + y};
    return;
  }

  const bool left = m_part == e_Left || m_part == e_TopLeft || m_part == e_BottomLeft;
  const bool right = m_part == e_Right || m_part == e_TopRight || m_part == e_BottomRight;
  const bool top = m_part == e_Top || m_part == e_TopLeft || m_part == e_TopRight;
  const bool bottom = m_part == e_Bottom || m_part == e_BottomLeft || m_part == e_BottomRight;
  // How far each side may reach from the edge that stays.
  const float roomX = left ? old.right : m_width - old.left, roomY = top ? old.bottom : m_height - old.top;
  const float oldWidth = old.right - old.left, oldHeight = old.bottom - old.top;
  float width = Within(oldWidth + (left ? -dx : right ? dx : 0), Smallest, roomX);
  float height = Within(oldHeight + (top ? -dy : bottom ? dy : 0), Smallest, roomY);
  if (keepAspect && oldWidth > 0 && oldHeight > 0) {
    const float wanted = left || right ? width / oldWidth : height / oldHeight;
    // The dragged side sets the scale, at a corner the width does, and the room on both axes
    // limits it: a 100x50 crop pulled to 150 wide with room for 60 in height takes 1.2 and becomes
    // 120x60.
    const float scale = std::min({wanted, roomX / oldWidth, roomY / oldHeight});
    width = oldWidth * scale;
    height = oldHeight * scale;
  }
  // An axis that isn't dragged is held at its left or top, so pulling only the right edge with the
  // aspect kept moves the bottom as well.
  m_crop = old;
  if (left)
    m_crop.left = old.right - width;
  else
    m_crop.right = old.left + width;
  if (top)
    m_crop.top = old.bottom - height;
  else
    m_crop.bottom = old.top + height;
}
