#pragma once

#include <QRectF>
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "ProjectData/CItemFile.h"
#include "ProjectData/CRZChapterItem.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

class CRZPicGroupItem;
class CRZTitleItem;
class CTimelineWriter;

// Tells a title which of its children plays. Called on the thread that reads the title's frames.
class CRZOnSourceItemChanged final : public AVBased::IOnItemChangedCallBack {
 public:
  explicit CRZOnSourceItemChanged(CRZTitleItem* title) : m_title(title) {}
  bool OnItemChanged(AVBased::ISimpleEditTimeLine*, int item, AVBased::IAVSource*) override;  // always true

 private:
  CRZTitleItem* const m_title;
};

// A title of the disc: films and at most one slideshow, in playing order, with its chapters. It plays as one
// timeline. Every change of the children renews length, chapters, thumbnail and timeline, in this order.
// Chapters may be the user's work: they stay as long as every child begins where it did and the title is as
// long as it was. Then only their pictures are dropped, see CChapterPictures.
class CRZTitleItem final : public IRZPlaySourceItem, public IRZSourceItem, public IRZFrameZoomInfo {
 public:
  CRZTitleItem();
  CRZTitleItem(const CRZTitleItem& other);  // deep; writes no timeline
  ~CRZTitleItem();
  CRZTitleItem& operator=(const CRZTitleItem&) = delete;

  CRZTitleItem* Clone() const { return new CRZTitleItem(*this); }
  IRZSourceItem* CloneSourceItem() override { return Clone(); }
  void Free() override { delete this; }

  SourceType GetSourceType() override { return e_Title; }
  void setName(QString name) override { m_name = name; }
  QString Name() const override { return m_name; }
  int ContentItemCount() const override { return ChildCount(); }
  void* GetInterFace(const char* name) override;  // as they are: the current child answers
  QString GetThumbnailPicPath() const override { return m_thumbnail.Path(); }
  CBaseTime GetDuration() const override { return m_duration; }
  unsigned GetPixelHeight() override;
  unsigned GetPixelWidth() override;
  unsigned GetViewHeight() override;
  unsigned GetViewWidth() override;

  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }
  bool OpenImporter();   // writes the timeline and opens it. Never throws
  void CloseImporter();  // ends the source too
  AVBased::IAVImporter* GetAVImporter() const { return m_importer.get(); }
  AVBased::IAVSource* GetAVSourse() const override { return m_source.get(); }
  void FreeAVSource() override { m_source.reset(); }
  bool NeedUpdateSource() override { return true; }
  bool UpdateAVSource() override;

  // Take effect with the next UpdateQvlFile.
  void SwitchSourceMode(TitleSourceMode mode) { m_mode = mode; }
  TitleSourceMode GetSourceMode() const { return m_mode; }
  void SetFrameRatio(DVDFrameRatio ratio) { m_ratio = ratio; }
  DVDFrameRatio GetFrameRatio() const { return m_ratio; }
  RZFrameCropZoomType GetFrameZoomType() const override { return m_zoom; }
  void SetFrameZoomType(RZFrameCropZoomType type) override { m_zoom = type; }

  // Children. An index below 0 means the last one, or the end.
  void AppendChild(IRZSourceItem* item) { InsertChild(item, -1); }
  // The title owns the item from now on. A slideshow is merged into one that is there already, and gone
  // afterwards. Beyond the end nothing is inserted. Throws for a film that is no CRZVideoItem.
  void InsertChild(IRZSourceItem* item, int index);
  bool RemoveChild(int index);
  IRZSourceItem* TakeChildByIndex(int index);  // the caller's
  bool TakeChild(IRZSourceItem* item);         // the caller's
  IRZSourceItem* Child(int index) const;
  std::vector<IRZSourceItem*> getChildItems() const;
  int ChildCount() const;
  int IndexOfChild(const IRZSourceItem* item) const;
  CRZPicGroupItem* GetPicGroupItem() const;
  void SetCurSourceItem(IRZSourceItem* item);
  IRZSourceItem* GetCurSourceItem();  // the child that plays, at first the first one

  // For many changes at once: in between only the length is renewed, the last release does the rest.
  void HoldUpdates() { ++m_held; }
  void ReleaseUpdates();

  void UpdateDuration();
  void UpdateTitleContent();  // after a change inside a child
  void updateTitleThumbnaiPic();
  bool UpdateQvlFile();  // the children's timelines, then the title's. Never throws; false: it isn't written
  QString GetQvlFilePath() const { return m_qvl.Path(); }
  // Where the disc shows the picture of a moment: the thumbnail, or that of a chapter. See DiscFrame.h.
  QRectF GetPicturePlace(const CBaseTime& time, bool wide) const;
  bool ShowsOnePhoto(const CBaseTime& from, const CBaseTime& to) const;  // and nothing else

  // Chapters. Pointers to them are valid until the next change of children or chapters.
  // The settings take effect with the next resetChapter.
  void SetGenerateChapterPolicy(RZChapterGenerationPolicy policy) { m_chapterPolicy = policy; }
  RZChapterGenerationPolicy GetGenerateChapterPolicy() const { return m_chapterPolicy; }
  void SetGenerateChapterInterval(const CBaseTime& interval) { m_chapterInterval = interval; }
  CBaseTime GetGenerateChapterInterval() const { return m_chapterInterval; }
  void SetGenerateChapterCount(int count) { m_chapterCount = count; }
  int GetGenerateChapterCount() const { return m_chapterCount; }
  void resetChapter();  // by the policy
  void UpdateChaperAfterChildChanged() { resetChapter(); }
  void DevideChapterBySource();
  void AddChapterBySource(IRZSourceItem* child);  // appends it, where the child begins; writes no timeline
  void updateChapterNames();                      // by their places
  void DevideChaptersByInterval(const CBaseTime& interval);
  static constexpr CBaseTime shortestEvenChapter = 1.05;
  void DevideChaptersEvenly(int count);             // fewer, if they would be shorter than that
  void InsertChapterItem(CRZChapterItem* chapter);  // in its place in time; the title owns it from now on
  void SetChapterList(const CRZChapterItemList_t& list);  // copies them
  int GetChapterCount() const { return static_cast<int>(m_chapters.size()); }
  CRZChapterItemList_t GetChapters() const;
  CRZChapterItem* GetChapter(int index) const;  // below 0: the last one; null: none
  CRZChapterItem* GetChapterByName(QString name) const;
  void updateChapterQvlFile();
  // Only chapters of children come with pictures. This waits for the others'; see CChapterPictures.
  void UpdateChapterThumbnail();

 private:
  friend CRZOnSourceItemChanged;

  struct Places {  // where the children begin
    std::vector<std::pair<const IRZSourceItem*, CBaseTime>> starts;
    CBaseTime end;
    bool operator==(const Places& other) const;
  };

  void UpdateChildQvlInfo(IRZSourceItem* child, CTimelineWriter& timeline) const;
  Owned<IRZSourceItem> Take(int index);
  bool IsShown(IRZSourceItem* child) const;
  void ChildrenChanged(bool first);
  Places GetPlaces() const;
  void FollowPlaces();
  unsigned Size(unsigned inFrame, unsigned (IRZDataItem::*ofChild)());
  CRZChapterItem* AddChapter(const CBaseTime& start);

  QString m_name;
  CItemFile m_thumbnail{".png"}, m_qvl{".qvl"};
  std::atomic<TitleSourceMode> m_mode = e_ChildrenAsTheyAre;  // players ask for sizes on their own threads
  std::atomic<DVDFrameRatio> m_ratio = e_Ratio4x3;
  RZFrameCropZoomType m_zoom = e_ZoomKeep;
  CBaseTime m_duration;

  mutable std::mutex m_childLock;  // the player tells on its own thread which child it has reached
  std::vector<Owned<IRZSourceItem>> m_children;
  IRZSourceItem* m_current = nullptr;
  CRZOnSourceItemChanged m_callback{this};
  int m_held = 0;
  bool m_changed = false, m_firstChanged = false;  // since the last renewal

  Places m_chapterPlaces;  // that the chapters were made for
  std::vector<std::unique_ptr<CRZChapterItem>> m_chapters;
  RZChapterGenerationPolicy m_chapterPolicy = e_ChapterPerChild;
  CBaseTime m_chapterInterval = 60;
  int m_chapterCount = 3;

  AVBased::IAVManager* m_manager = nullptr;
  Owned<AVBased::IAVImporter> m_importer;
  Owned<AVBased::IAVSource> m_source;
};

// Adds up how long items play in a title.
struct count_source_duration {
  CBaseTime* sum;
  void operator()(IRZSourceItem* item) const;
};
