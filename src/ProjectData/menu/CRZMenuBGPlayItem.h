#pragma once

#include "ProjectData/menu/CMenuPreviewItem.h"
#include "ProjectData/menu/CRZMenuBGFrame.h"

// A copy of a page's background that can be played and trimmed.
class CRZMenuBGPlayItem final : public CRZMenuBGFrame, public CMenuPreviewItem {
 public:
  explicit CRZMenuBGPlayItem(const CRZMenuBGFrame& frame = {});

  using CRZMenuBGFrame::GetTrimEndPoint;
  using CRZMenuBGFrame::GetTrimStartPoint;
  void SetTrimStartPoint(const CBaseTime& time) override { CMenuPreviewItem::SetTrimStartPoint(time); }
  void SetTrimEndPoint(const CBaseTime& time) override { CMenuPreviewItem::SetTrimEndPoint(time); }

  // Writes the own files that its mode needs, fitted to the page. Of a video, the picture is the one at that
  // time. Throws when that fails.
  void WriteFiles(const CBaseTime& picture, bool wide);

 private:
  void WriteTimeline(bool wide);
};
