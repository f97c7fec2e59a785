/*
 * Makes a page's background playable and writes the files for what the user chose. The mode
 * decides the steps in WriteFiles: the template's default needs none, a video first gives a
 * picture, an own picture is read from the source, and just a video portion gets a timeline.
 */
#include "ProjectData/menu/CRZMenuBGPlayItem.h"

#include "KavroBased/service/Exception.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/DiscFrame.h"
#include "QtBased/DevUtils/Pictures.h"

// The frame is the first base, so its m_source is filled before the preview item is built from it.
CRZMenuBGPlayItem::CRZMenuBGPlayItem(const CRZMenuBGFrame& frame)
    : CRZMenuBGFrame(frame),
      CMenuPreviewItem(
          {m_source.file, m_source.viewPicture, m_source.duration, m_source.trimStart, m_source.trimEnd},
          e_VideoSource) {}

void CRZMenuBGPlayItem::WriteFiles(const CBaseTime& picture, bool wide) {
  if (GetBGMode() == e_TemplateDefault) return;
  const QString own = GetTmpPicFilePath();
  if (GetBGMode() != e_OwnPicture) SavePictureAt(picture, own);
  // For a video this reads and rewrites the picture saved one step before.
  if (!generateBlackBoderImage(GetBGMode() == e_OwnPicture ? GetSourceFilePath() : own, own,
                               {discWidth, DiscHeight(wide)}))
    ThrowPending("Can't write " + own.toStdString());
  if (GetBGMode() == e_VideoPortion) WriteTimeline(wide);
}

void CRZMenuBGPlayItem::WriteTimeline(bool wide) {
  // info.source points into this string, so it must outlive AddItem.
  const std::string path = GetSourceFilePath().toStdString();
  const auto width = static_cast<float>(GetPixelWidth()), height = static_cast<float>(GetPixelHeight());
  const RZBorders borders = BordersForDisc({0, 0, width, height}, GetViewHeight() / height, e_ZoomKeep, wide);
  AVBased::SEItemInfo info;
  info.source = path.c_str();
  info.trim_start = GetTrimStartPoint().ToMillisecond();
  info.trim_end = GetTrimEndPoint().ToMillisecond();
  info.pad_left = info.pad_right = borders.horizontal;
  info.pad_top = info.pad_bottom = borders.vertical;
  CTimelineWriter timeline(GetAVManager());
  timeline->SetItemDeinterlace(timeline.AddItem(info), IsInterlaced());
  timeline.Save(GetQvlFilePath());
}
