/*
 * Feeds a player from a copy of a thumbnail. The thumbnail base is copied first, and the player
 * base then takes file, picture, length and trim points from that copy.
 */
#pragma once

#include "ProjectData/menu/CMenuPreviewItem.h"
#include "ProjectData/menu/CRZMenuThumbnail.h"

// A copy of a thumbnail that can be played and trimmed.
class CRZMenuThumbnailPlayItem final : public CRZMenuThumbnail, public CMenuPreviewItem {
 public:
  // The order of the two bases matters: m_content has to be filled before the player reads it.
  explicit CRZMenuThumbnailPlayItem(const CRZMenuThumbnail& thumbnail = {})
      : CRZMenuThumbnail(thumbnail),
        CMenuPreviewItem(
            {m_content.file, m_content.picture, m_content.duration, m_content.trimStart, m_content.trimEnd},
            e_TimelineSource) {}

  using CMenuPreviewItem::GetThumbnailPicPath;
  using CRZMenuThumbnail::GetTrimEndPoint;
  using CRZMenuThumbnail::GetTrimStartPoint;
  void SetSourceFilePath(QString path) { SetThumbnailFilePath(path); }
  void SetTrimStartPoint(const CBaseTime& time) override { CMenuPreviewItem::SetTrimStartPoint(time); }
  void SetTrimEndPoint(const CBaseTime& time) override { CMenuPreviewItem::SetTrimEndPoint(time); }
};
