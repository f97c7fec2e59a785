/*
 * Keeps two descriptions of what a thumbnail shows, the present one and the default, and copies
 * one over the other when the user's choice is undone or the default changes. A description may
 * name the thumbnail's own picture file, so copying between thumbnails has to redirect that path.
 * The window is kept in fractions, so it follows when the thumbnail is resized.
 */
#include "ProjectData/menu/CRZMenuThumbnail.h"

#include <algorithm>

#include "ProjectData/menu/CRZMenuItem.h"

// Corners are rounded, sizes cut off: at left 10 and width 100, fractions of 0.1 and 0.339 give
// left 20 and width 33.
QRect CRZMenuMaskItem::WindowIn(const QRect& thumbnail) const {
  return {qRound(thumbnail.left() + m_left * thumbnail.width()),
          qRound(thumbnail.top() + m_top * thumbnail.height()), static_cast<int>(thumbnail.width() * m_width),
          static_cast<int>(thumbnail.height() * m_height)};
}

CRZMenuThumbnail::CRZMenuThumbnail(const CRZMenuThumbnail& other)
    : CRZMenuVisibleElem(other),
      m_content(other.m_content),
      m_default(other.m_default),
      m_contentName(other.m_contentName),
      m_frame(other.m_frame),
      m_fullScreen(other.m_fullScreen),
      m_mask(other.m_mask),
      m_ownPicture(other.m_ownPicture) {
  if (m_content.picture == other.GetTmpPicFilePath()) m_content.picture = GetTmpPicFilePath();
}

void CRZMenuThumbnail::SetWindow(const DiscPattern::Rect& window, QString shape) {
  m_mask.SetMaskFilePath(shape);
  const double width = GetWidth(), height = GetHeight();
  // Without a size there is nothing to divide by: the new shape is kept, the old fractions stay.
  if (width <= 0 || height <= 0) return;
  m_mask.SetMaskStartOffsetX(window.l / width);
  m_mask.SetMaskStartOffsetY(window.t / height);
  m_mask.SetMaskWidthRatio((window.r - window.l) / width);
  m_mask.SetMaskHeightRatio((window.b - window.t) / height);
}

void CRZMenuThumbnail::SetDefaultContent(ThumbnailType type, QString picture, QString timeline,
                                         const CBaseTime& length, const QRectF& place, bool isPhoto) {
  m_default = {type, picture, timeline, length, 0, std::min(length, CRZMenuItem::loopLength), place, isPhoto};
  if (!IsCustomized()) m_content = m_default;
}

void CRZMenuThumbnail::resetDefault() { m_content = m_default; }

void CRZMenuThumbnail::SetThumbnailInfo(const CRZMenuThumbnail* other) {
  if (other == this) return;
  // The file comes before the content, so that a throw leaves the content untouched.
  if (!m_ownPicture.CopyFrom(other->GetTmpPicFilePath())) m_ownPicture.Remove();
  m_content = other->m_content;
  if (m_content.type == e_VideoPortion || m_content.type == e_VideoFrame)
    m_content.picture = GetTmpPicFilePath();
}

void CRZMenuThumbnail::SetTrimStartPoint(const CBaseTime& time) {
  m_content.trimStart = std::max(time, CBaseTime(0));
}

void CRZMenuThumbnail::SetTrimEndPoint(const CBaseTime& time) {
  m_content.trimEnd = std::max(time, CBaseTime(0));
}
