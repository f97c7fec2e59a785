#pragma once

#include <QImage>
#include <QRectF>
#include <memory>
#include <vector>

#include "ProjectData/CItemFile.h"
#include "ProjectData/CRZMusicPlayItem.h"
#include "ProjectData/CRZPicItem.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/Owned.h"

// A slideshow: pictures one after another over a background, with transitions, captions and music.
class CRZPicGroupItem final : public IRZPlaySourceItem, public IRZSourceItem {
 public:
  CRZPicGroupItem() = default;
  CRZPicGroupItem(const CRZPicGroupItem& other);
  virtual ~CRZPicGroupItem() = default;
  CRZPicGroupItem& operator=(const CRZPicGroupItem&) { return *this; }  // nothing: see SetPicGroupInfo
  CRZPicGroupItem* Clone() const { return new CRZPicGroupItem(*this); }
  IRZSourceItem* CloneSourceItem() override { return Clone(); }
  void Free() override { delete this; }
  void SetPicGroupInfo(const CRZPicGroupItem& edited);  // takes over pictures, music and thumbnail
  bool IsSameAs(const CRZPicGroupItem& other) const;    // in all that an editor can change

  SourceType GetSourceType() override { return e_PicGroup; }
  void setName(QString name) override { m_name = name; }
  QString Name() const override { return m_name; }
  int ContentItemCount() const override { return GetPicItemsCount(); }
  void* GetInterFace(const char* name) override;
  QString GetThumbnailPicPath() const override { return m_thumbnail.Path(); }
  CBaseTime GetDuration() const override { return m_duration; }
  unsigned GetPixelHeight() override { return m_size.height(); }
  unsigned GetPixelWidth() override { return m_size.width(); }
  unsigned GetViewHeight() override { return m_size.height(); }
  unsigned GetViewWidth() override { return m_size.width(); }

  // Pictures. An index below 0 means the last one, or the end.
  void InsertPicItem(CRZPicItem* picture, int index);  // the slideshow owns it from now on
  bool RemovePicItem(int index);
  bool MovePicItem(int from, int to);     // changes nothing but the order. Both count from 0
  bool takePicItem(CRZPicItem* picture);  // the caller's
  CRZPicItem* takePicItem(int index);     // the caller's
  CRZPicItem* GetPicItem(int index) const;
  std::vector<CRZPicItem*> GetPicItems() const;
  int GetPicItemsCount() const { return static_cast<int>(m_pictures.size()); }
  const CRZPicItem* GetPicItemAt(const CBaseTime& time) const;  // after the end, the last one
  int IndexOfPicItem(const CRZPicItem* picture) const;
  void ClearPicItems();
  void SetCurPicItemIndex(int index);
  void SetCurPicItem(const CRZPicItem* picture) { m_current = IndexOfPicItem(picture); }
  void UpdateDuration();  // after a picture's time changed
  void UpdateThumbnailImgData();

  // For 4:3; gives the slideshow its size. An empty path only ends the renewing of the thumbnail.
  void SetBGPicFilePath(QString path);
  void SetWideBGPicFilePath(QString path) { m_wideBackgroundPath = path; }
  void SetBackGroundMusicFile(QString path);
  CRZMusicPlayItem* GetBackGroundMusicItem() { return &m_music; }
  bool GetEnableBGMusic() const { return m_musicOn; }
  void SetEnableBGMusic(bool on) { m_musicOn = on; }

  // Plays the current picture's transition. It stays this slideshow's; null without a picture.
  CRZPicGroupItem* GetEffectPlayItem();

  void SetAVManager(AVBased::IAVManager* manager) override;
  bool OpenImporter();  // writes the timeline for 4:3 and opens it. Never throws
  void CloseImporter();
  AVBased::IAVSource* GetAVSourse() const override { return m_source.get(); }
  void FreeAVSource() override { m_source.reset(); }
  bool NeedUpdateSource() override { return true; }
  bool UpdateAVSource() override;
  void UpdateQvlFile(bool wide);  // throws when that fails
  QString GetQvlFilePath() const { return m_qvl.Path(); }
  // Where the disc shows what the 4:3 background holds at a time; see DiscFrame.h.
  QRectF GetPicturePlace(const CBaseTime& time, bool wide) const;

 private:
  void PicturesChanged(bool first);

  QString m_name;
  std::vector<std::unique_ptr<CRZPicItem>> m_pictures;
  int m_current = -1;  // the picture that the editor has chosen
  CBaseTime m_duration;
  bool m_musicOn = false;
  CRZMusicPlayItem m_music;
  QString m_backgroundPath, m_wideBackgroundPath;
  QImage m_background;
  QSize m_size{0, 0};  // of the last background that was there
  CItemFile m_thumbnail{".png"}, m_qvl{".qvl"};
  std::unique_ptr<CRZPicGroupItem> m_effectPreview;
  AVBased::IAVManager* m_manager = nullptr;
  Owned<AVBased::IAVImporter> m_importer;
  Owned<AVBased::IAVSource> m_source;
};
