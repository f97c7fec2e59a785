#pragma once

#include <QSize>

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"
#include "ProjectData/TrimRules.h"
#include "platform/Owned.h"

// Makes the working copy of a background or a thumbnail playable, without sound, and holds its trim points to
// the rules. It works on the fields of that copy: nothing is held twice.
class CMenuPreviewItem : public IRZPlaySourceItem {
 public:
  enum SourceType { e_NothingOpened = 0, e_VideoSource = 1, e_PictureSource = 2, e_TimelineSource = 3 };

  CMenuPreviewItem(const CMenuPreviewItem&) = delete;
  virtual ~CMenuPreviewItem() = default;

  QString GetThumbnailPicPath() const override;  // what a stopped player shows
  unsigned GetPixelHeight() override { return m_pixels.height(); }
  unsigned GetPixelWidth() override { return m_pixels.width(); }
  unsigned GetViewHeight() override { return m_viewHeight; }
  unsigned GetViewWidth() override { return m_pixels.width(); }
  void* GetInterFace(const char*) override { return nullptr; }
  CBaseTime GetDuration() const override { return m_fields.duration; }

  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }
  // Never throws. False: the last exception says why, or there is no path. Another path counts after
  // CloseImporter.
  bool OpenImporter();
  void CloseImporter();
  SourceType GetSourceType() const { return m_type; }
  AVBased::IAVSource* GetAVSourse() const override { return m_playing.get(); }
  void FreeAVSource() override { m_playing.reset(); }
  bool NeedUpdateSource() override { return true; }
  bool UpdateAVSource() override;

  void SetMaxTrimLength(const CBaseTime& length);  // 0 at first
  void SetTrimStartPoint(const CBaseTime& time) { SetTrim(Rules().WithStart(GetTrim(), time)); }
  CBaseTime GetTrimStartPoint() const { return m_fields.trimStart; }
  void SetTrimEndPoint(const CBaseTime& time) { SetTrim(Rules().WithEnd(GetTrim(), time)); }
  CBaseTime GetTrimEndPoint() const { return m_fields.trimEnd; }

  // Pictures of the open file, as wide as the disc. They leave the player alone, and throw when they fail.
  QSize GetSnapshotSize() const;
  void SavePictureAt(const CBaseTime& time, const QString& path);
  void TakeFirstPicture();  // for the stopped player, instead of the copy's own

 protected:
  struct Fields {
    const QString &file, &picture;
    CBaseTime &duration, &trimStart, &trimEnd;
  };
  // timelines: the type that they are told as.
  CMenuPreviewItem(const Fields& fields, SourceType timelines) : m_fields(fields), m_timelines(timelines) {}

  AVBased::IAVManager* GetAVManager() const { return m_manager; }
  bool IsInterlaced() const { return m_interlaced; }

 private:
  CTrimRules Rules() const { return {m_fields.duration, m_longest}; }
  RZTrim GetTrim() const { return {m_fields.trimStart, m_fields.trimEnd}; }
  void SetTrim(const RZTrim& trim);
  Owned<AVBased::IAVSource> NewSource() const;

  const Fields m_fields;
  const SourceType m_timelines;
  CBaseTime m_longest;
  SourceType m_type = e_NothingOpened;
  int m_movie = -1, m_stream = -1, m_viewHeight = 0;
  QSize m_pixels{0, 0};
  bool m_interlaced = false;
  CItemFile m_firstPicture{".png"};
  AVBased::IAVManager* m_manager = nullptr;
  Owned<AVBased::IAVImporter> m_importer;
  Owned<AVBased::IAVSource> m_playing;
};
