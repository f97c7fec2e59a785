#pragma once

#include <memory>
#include <vector>

#include "ProjectData/CRZPicItem.h"
#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/CRZVideoItem.h"

// The project's titles, in the order of the disc, and a library that keeps a copy of every file imported so
// far: importing it again needs no opening. It owns them all.
class CRZSourceData {
 public:
  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }  // for new titles
  // For all titles, those to come too. Their chapters follow with their next change.
  void SetGenerateChapterPolicy(RZChapterGenerationPolicy policy);
  void SetGenerateChapterCount(int count);
  void SetGenerateChapterInterval(const CBaseTime& interval);

  // Titles. An index below 0 means the last one, or the end. Null, -1 or false: there is none.
  CRZTitleItem* CreateNewTitleItem(int index);
  CRZTitleItem* CloneTitle(int index);      // the copy follows the title, with a name of its own
  bool TitleNameValid(QString name) const;  // not in use
  int GetTitleItemCount() const { return static_cast<int>(m_titles.size()); }
  std::vector<CRZTitleItem*> GetTitleItems() const;
  CRZTitleItem* GetTitleItemByIndex(int index) const;
  CRZTitleItem* GetTitleItemByName(QString name) const;
  int IndexOfTitleItem(const CRZTitleItem* title) const;
  CRZTitleItem* GetSourceItemTitle(const IRZSourceItem* item) const;  // the title that holds it
  CRZTitleItem* takeTitleByIndex(int index);                          // the caller's
  bool takeTitle(CRZTitleItem* title);                                // the caller's
  bool RemoveTitleItem(int index);
  void ClearAllTitles();  // the library stays
  bool MoveTitle(int from, int to);
  void GetNoEmptyTitles(std::vector<CRZTitleItem*>& titles) const;  // appends them
  int IndexOfNoEmptyTitles(const CRZTitleItem* title) const;
  CBaseTime GetTotalDuartion() const;
  // Writes every title as the disc shows it. That comes first in a preview and in a hand-over: menus play the
  // titles too. False: one can't be written, and the last exception says why.
  bool WriteTitlesForDisc(DVDFrameRatio ratio);

  // The library. All of these return its own copy; null for what it doesn't know.
  IRZSourceMetaItem* AddImportedMetaItem(IRZSourceMetaItem* item);
  CRZVideoItem* AddImportedVideoItem(const CRZVideoItem* item);
  CRZPicItem* AddImportedPicItem(const CRZPicItem* item);
  IRZSourceMetaItem* GetImportedItemByFullPath(QString path) const;
  void ForgetImportedItem(QString path);  // no longer what the file holds
  std::vector<CRZVideoItem*> GetImportedVideoItems() const;
  std::vector<CRZPicItem*> GetImportedPicItems() const;

 private:
  void GiveName(CRZTitleItem* title);

  std::vector<std::unique_ptr<CRZTitleItem>> m_titles;
  std::vector<std::unique_ptr<CRZVideoItem>> m_videos;
  std::vector<std::unique_ptr<CRZPicItem>> m_pictures;
  AVBased::IAVManager* m_manager = nullptr;
  int m_nextName = 1;  // never falls: numbers of deleted titles don't come back
  RZChapterGenerationPolicy m_chapterPolicy = e_ChapterPerChild;
  CBaseTime m_chapterInterval = 60;
  int m_chapterCount = 3;
};

bool is_parent_title_of_srcItem(const IRZSourceItem* item, const CRZTitleItem* title);
