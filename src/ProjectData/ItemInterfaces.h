#pragma once

#include <QMetaType>
#include <QSize>
#include <QString>

#include "QtBased/DevUtils/CBaseTime.h"
#include "platform/IAVManager.h"

// What every piece of a project is to the rest of the program. Nobody deletes an item through these:
// a source item ends with Free(), everything else with its own class.
// Where it isn't said otherwise, the model belongs to the GUI thread.

enum DVDFrameRatio { e_Ratio4x3 = 0, e_Ratio16x9 = 1 };
Q_DECLARE_METATYPE(DVDFrameRatio)

// How a title plays: its children as they are, or each with its edits in the frame of the disc.
enum TitleSourceMode { e_ChildrenAsTheyAre = 0, e_DVDFrame = 1 };

enum RZChapterGenerationPolicy { e_ChapterPerChild = 0, e_ChapterPerInterval = 1, e_ChaptersEvenly = 2 };

// The proportions that a picture is taken to have when it is fitted into the frame of the disc.
enum RZFrameCropZoomType : int {
  e_ZoomKeep = 0,
  e_Zoom4x3 = 4 << 16 | 3,
  e_Zoom16x9 = 16 << 16 | 9,
  e_ZoomFull = -1,  // those of the frame: no black borders
};

inline QSize GetZoomProportions(RZFrameCropZoomType zoom) {  // empty: the type doesn't say
  return zoom == e_Zoom4x3 ? QSize(4, 3) : zoom == e_Zoom16x9 ? QSize(16, 9) : QSize();
}

// Keys for GetInterFace, each with what its answer points to.
inline constexpr char STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME[] =
    "RZ_PLAYSOURCE_INTERFACE";  // IRZPlaySourceItem
inline constexpr char STR_RZ_VIDEOEDITINFO_INTERFACE_NAME[] =
    "RZ_VIDEOEDITINFO_INTERFACE";                                                        // IRZVideoEditInfo
inline constexpr char STR_RZVIDEOZOOMINFO_INTERFACE_NAME[] = "RZ_VIDEO_ZOOM_INTERFACE";  // IRZFrameZoomInfo

struct IRZDataItem {
  virtual QString GetThumbnailPicPath() const = 0;  // the file may not exist yet
  virtual unsigned GetPixelHeight() = 0;            // 0 without a picture
  virtual unsigned GetPixelWidth() = 0;
  virtual unsigned GetViewHeight() = 0;  // as displayed
  virtual unsigned GetViewWidth() = 0;
  virtual void* GetInterFace(const char* name) = 0;  // null: not offered
  virtual CBaseTime GetDuration() const = 0;         // a film's whole length, whatever its trims keep

 protected:
  ~IRZDataItem() = default;
};

// Something that plays. Whoever plays it calls UpdateAVSource when NeedUpdateSource says so, reads
// GetAVSourse, and frees the source before the item goes.
struct IRZPlaySourceItem : IRZDataItem {
  virtual AVBased::IAVSource* GetAVSourse() const = 0;  // the item's; null when there is none
  virtual void FreeAVSource() = 0;
  virtual bool NeedUpdateSource() = 0;
  virtual bool UpdateAVSource() = 0;  // never throws; false: the last exception says why
  virtual void SetAVManager(AVBased::IAVManager* manager) = 0;

 protected:
  ~IRZPlaySourceItem() = default;
};

// An entry of the source list.
struct IRZSourceItem : IRZDataItem {
  enum SourceType { e_Title = 0, e_Video = 1, e_PicGroup = 2, e_NoSource = 64 };

  virtual void Free() = 0;
  virtual IRZSourceItem* CloneSourceItem() = 0;  // the caller's, with files of its own
  virtual SourceType GetSourceType() = 0;
  virtual void setName(QString name) = 0;
  virtual QString Name() const = 0;
  virtual int ContentItemCount() const = 0;  // children of a title, pictures of a slideshow, else 1

 protected:
  ~IRZSourceItem() = default;
};

// Made from one imported file.
struct IRZSourceMetaItem {
  virtual void SetSrcFileFullPath(QString path) = 0;
  virtual QString GetSrcFileFullPath() const = 0;

 protected:
  ~IRZSourceMetaItem() = default;
};

struct IRZFrameZoomInfo {
  virtual RZFrameCropZoomType GetFrameZoomType() const = 0;
  virtual void SetFrameZoomType(RZFrameCropZoomType type) = 0;

 protected:
  ~IRZFrameZoomInfo() = default;
};

inline RZFrameCropZoomType GetFrameZoomTypeOf(IRZDataItem* item) {  // of none: as it is
  const auto* zoom =
      item ? static_cast<IRZFrameZoomInfo*>(item->GetInterFace(STR_RZVIDEOZOOMINFO_INTERFACE_NAME)) : nullptr;
  return zoom ? zoom->GetFrameZoomType() : e_ZoomKeep;
}
