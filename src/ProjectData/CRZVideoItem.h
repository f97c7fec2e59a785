#pragma once

#include <QRectF>
#include <memory>

#include "ProjectData/CItemFile.h"
#include "ProjectData/IRZVideoEditInfo.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/Owned.h"

class CTimelineWriter;
struct RZBorders;
struct RZMovie;

// An imported film with its chosen streams and its edits. It is opened and first read on the import thread,
// from then on it belongs to the GUI thread; its edits and sizes may be read by any.
class CRZVideoItem final : public IRZPlaySourceItem,
                           public IRZVideoEditInfo,
                           public IRZSourceMetaItem,
                           public IRZSourceItem,
                           public IRZFrameZoomInfo {
 public:
  CRZVideoItem();
  ~CRZVideoItem();
  CRZVideoItem& operator=(const CRZVideoItem&) = delete;

  CRZVideoItem* Clone() const { return new CRZVideoItem(*this); }  // with files of its own, not opened
  IRZSourceItem* CloneSourceItem() override { return Clone(); }
  void Free() override { delete this; }

  SourceType GetSourceType() override { return e_Video; }
  void setName(QString name) override { m_name = name; }
  QString Name() const override { return m_name; }
  int ContentItemCount() const override { return 1; }
  void* GetInterFace(const char* name) override;

  void SetSrcFileFullPath(QString path) override { m_path = path; }
  QString GetSrcFileFullPath() const override { return m_path; }
  QString GetThumbnailPicPath() const override { return m_thumbnail.Path(); }

  CBaseTime GetDuration() const override { return GetFilm().duration; }  // the longer of the chosen streams
  unsigned GetPixelWidth() override { return GetFilm().width; }
  unsigned GetPixelHeight() override { return GetFilm().height; }
  unsigned GetViewWidth() override { return GetFilm().width; }
  unsigned GetViewHeight() override { return GetFilm().viewHeight; }

  RZFrameCropZoomType GetFrameZoomType() const override { return Get(&RZVideoEdits::zoom); }
  void SetFrameZoomType(RZFrameCropZoomType type) override { Set(&RZVideoEdits::zoom, type); }

  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }
  // Opens the file when it isn't open. The first time also learns its streams, which choose themselves, and
  // with them sizes, length, trims and crop. Never throws; false: the last exception says why.
  bool OpenImporter();
  AVBased::IAVImporter* GetImporter() const { return m_importer.get(); }
  void CloseImporter();  // ends the source too; the edits stay
  // The file still holds what it did when it was opened first: as much, and the same streams. Looks into it.
  bool IsFileTheSame() const;

  AVBased::IAVSource* GetAVSourse() const override { return m_source.get(); }
  void FreeAVSource() override { m_source.reset(); }
  bool NeedUpdateSource() override { return !m_source || m_sourceOutdated; }
  bool UpdateAVSource() override;  // the film itself, without edits

  int GetCurMovieID() const;  // -1: none, as long as the file was never opened
  int GetCurVideoStreamID() const { return GetCurStreamID(AVBased::stVideo); }  // -1: none
  int GetCurAudioStreamID() const { return GetCurStreamID(AVBased::stAudio); }
  int GetStreamCount(AVBased::StreamType type) const;
  // Valid as long as this item or a copy of it; null when out of range.
  const AVBased::StreamInfo* GetStreamInfo(AVBased::StreamType type, int index) const;
  int GetCurStreamIndex(AVBased::StreamType type) const;        // -1: none
  bool SetCurStreamIndex(AVBased::StreamType type, int index);  // false: nothing changed

  // Whether a file has what a watermark (stVideo) or another sound (stAudio) needs. It is opened to find out.
  bool CanAdd(const QString& path, AVBased::StreamType needed) const;

  // Takes the thumbnail anew, as the film is edited; of sound alone it is black. Throws when that fails.
  void UpdateThumbnail();
  // Writes the item's own timeline: the trimmed film, and with edits all that the disc must show, fitted
  // into its frame (wide: 16:9). Throws when that fails.
  void UpdateQvlFile(bool edits, bool wide);
  QString GetQvlFilePath() const { return m_qvl.Path(); }
  QRectF GetPicturePlace(bool wide) const;  // in the frame of the disc; see DiscFrame.h

 private:
  CRZVideoItem(const CRZVideoItem& other);
  int GetCurStreamID(AVBased::StreamType type) const;
  void StreamsChanged(bool newPicture);
  RZBorders GetBorders(const RZVideoEdits& edits, bool wide) const;
  void TellFacts(CTimelineWriter& timeline, int item) const;
  void AddWatermarks(CTimelineWriter& timeline, int item, const RZVideoEdits& edits,
                     const RZBorders& borders) const;

  QString m_name, m_path;
  CItemFile m_thumbnail{".png"}, m_qvl{".qvl"};
  std::shared_ptr<const RZMovie> m_movie;
  int m_curVideo = -1, m_curAudio = -1;
  AVBased::IAVManager* m_manager = nullptr;
  Owned<AVBased::IAVImporter> m_importer;
  Owned<AVBased::IAVSource> m_source;
  bool m_sourceOutdated = false;  // another stream was chosen
};
