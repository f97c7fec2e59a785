#include "ProjectData/menu/CRZMenuThumbnail.h"

#include <algorithm>

#include "ProjectData/menu/CRZMenuItem.h"

void CRZMenuMaskItem::SetWindow(const DiscPattern::Rect& window, QSize thumbnail) {
  if (thumbnail.isEmpty()) return;
  const double width = thumbnail.width(), height = thumbnail.height();
  m_left = window.l / width;
  m_top = window.t / height;
  m_width = (window.r - window.l) / width;
  m_height = (window.b - window.t) / height;
}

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

void CRZMenuThumbnail::SetDefaultContent(ThumbnailType type, QString picture, QString timeline,
                                         const CBaseTime& length) {
  m_default = {type, picture, timeline, length, 0, std::min(length, CRZMenuItem::loopLength)};
  if (!IsCustomized()) m_content = m_default;
}

void CRZMenuThumbnail::resetDefault() { m_content = m_default; }

void CRZMenuThumbnail::SetThumbnailInfo(const CRZMenuThumbnail* other) {
  m_content = other->m_content;
  m_ownPicture.CopyFrom(other->GetTmpPicFilePath());
  if (m_content.type == e_VideoPortion || m_content.type == e_VideoFrame)
    m_content.picture = GetTmpPicFilePath();
}

void CRZMenuThumbnail::SetTrimStartPoint(const CBaseTime& time) {
  m_content.trimStart = std::max(time, CBaseTime(0));
}

void CRZMenuThumbnail::SetTrimEndPoint(const CBaseTime& time) {
  m_content.trimEnd = std::max(time, CBaseTime(0));
}
