#pragma once

#include "ProjectData/CItemFile.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/menu/CRZMenuVisibleElem.h"
#include "QtBased/DevUtils/CBaseTime.h"

// The window of a thumbnail: a shape, and where it lies in fractions of the thumbnail's size.
class CRZMenuMaskItem {
 public:
  QString GetMaskFilePath() const { return m_path; }
  void SetMaskFilePath(QString path) { m_path = path; }
  double GetMaskStartOffsetX() const { return m_left; }
  void SetMaskStartOffsetX(double part) { m_left = part; }
  double GetMaskStartOffsetY() const { return m_top; }
  void SetMaskStartOffsetY(double part) { m_top = part; }
  double GetMaskWidthRatio() const { return m_width; }
  void SetMaskWidthRatio(double part) { m_width = part; }
  double GetMaskHeightRatio() const { return m_height; }
  void SetMaskHeightRatio(double part) { m_height = part; }

  QRect WindowIn(const QRect& thumbnail) const;  // the same for editor and disc

 private:
  QString m_path;
  double m_left = 0, m_top = 0, m_width = 1, m_height = 1;
};

// A picture or a film behind a window: a title, a chapter, or what the user chose instead.
class CRZMenuThumbnail : public CRZMenuVisibleElem {
 public:
  enum ThumbnailType {
    e_MainMenuContent = 0,  // these three follow the titles
    e_TitleContent = 1,
    e_ChapterContent = 2,
    e_VideoPortion = 3,  // these three are the user's
    e_VideoFrame = 4,
    e_OwnPicture = 5,
  };

  CRZMenuThumbnail() : CRZMenuVisibleElem(e_Thumbnail) {}
  CRZMenuThumbnail(const CRZMenuThumbnail& other);                         // without parent and children
  CRZMenuThumbnail* Clone() const { return new CRZMenuThumbnail(*this); }  // the caller's

  // What it shows as long as the user wants nothing else: the beginning of a title or a chapter. The picture
  // lies at that place in the frame of the disc, which fills the window. A lone photo stands still: it would
  // fade away with every round.
  void SetDefaultContent(ThumbnailType type, QString picture, QString timeline, const CBaseTime& length,
                         const QRectF& place = wholeFrame, bool isPhoto = false);
  bool IsCustomized() const { return m_content.type >= e_VideoPortion; }
  bool IsPhoto() const { return m_content.isPhoto && !IsCustomized(); }
  void recordDefaultInfo() { m_default = m_content; }
  void resetDefault() override;  // the content; the place stays
  // Takes over what the other one shows, with a copy of its own picture file. Throws, and changes nothing,
  // when that can't be written.
  void SetThumbnailInfo(const CRZMenuThumbnail* other);

  ThumbnailType GetThumbnailType() const { return m_content.type; }
  void SetThumbnailType(ThumbnailType type) { m_content.type = type; }
  QString GetThumbnailPicPath() const { return m_content.picture; }  // what the editor shows
  void SetThumbnailPicPath(QString path) { m_content.picture = path; }
  QRectF GetPicturePlace() const { return IsCustomized() ? wholeFrame : m_content.place; }
  QString GetThumbnailFilePath() const {
    return m_content.file;
  }  // what the disc plays, but for e_VideoFrame
  void SetThumbnailFilePath(QString path) { m_content.file = path; }
  virtual CBaseTime GetTrimStartPoint() const { return m_content.trimStart; }
  virtual void SetTrimStartPoint(const CBaseTime& time);
  virtual CBaseTime GetTrimEndPoint() const { return m_content.trimEnd; }
  virtual void SetTrimEndPoint(const CBaseTime& time);
  virtual CBaseTime GetTrimDuration() const { return m_content.trimEnd - m_content.trimStart; }
  QString GetTmpPicFilePath() const { return m_ownPicture.Path(); }  // the frame of a video that it shows

  QString GetContentName() const { return m_contentName; }  // the title's or chapter's; never drawn
  void SetContentName(QString name) { m_contentName = name; }
  QString GetBGFilePath() const { return m_frame; }  // the picture around the window
  void SetBGFilePath(QString path) { m_frame = path; }
  void SetFullScreen(bool on) { m_fullScreen = on; }
  // In pixels of the thumbnail, once it has a size.
  void SetWindow(const DiscPattern::Rect& window, QString shape);
  CRZMenuMaskItem* GetMaskItem() { return &m_mask; }
  const CRZMenuMaskItem* GetMaskItem() const { return &m_mask; }

 protected:
  struct Content {
    ThumbnailType type = e_MainMenuContent;
    QString picture, file;
    CBaseTime duration, trimStart, trimEnd;
    QRectF place = wholeFrame;
    bool isPhoto = false;
  };
  Content m_content;

 private:
  Content m_default;
  QString m_contentName, m_frame;
  bool m_fullScreen = false;
  CRZMenuMaskItem m_mask;
  CItemFile m_ownPicture{".png"};
};
