/*
 * Keeps the titles and the library of imported files in vectors of unique pointers. The plain
 * pointers handed out stay good while entries move within the list, and end with the entry's
 * removal. Chapter settings are kept here as well as passed on, so that a title created later
 * starts with the same ones as those already there. Before a disc or a preview is made, all titles
 * are written anew in the disc's frame.
 */
#include "ProjectData/CRZSourceData.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "ProjectData/ItemHelpers.h"
#include "ProjectData/ListHelpers.h"

void CRZSourceData::SetGenerateChapterPolicy(RZChapterGenerationPolicy policy) {
  m_chapterPolicy = policy;
  for (const auto& title : m_titles) title->SetGenerateChapterPolicy(policy);
}

void CRZSourceData::SetGenerateChapterCount(int count) {
  m_chapterCount = count;
  for (const auto& title : m_titles) title->SetGenerateChapterCount(count);
}

void CRZSourceData::SetGenerateChapterInterval(const CBaseTime& interval) {
  m_chapterInterval = interval;
  for (const auto& title : m_titles) title->SetGenerateChapterInterval(interval);
}

void CRZSourceData::GiveName(CRZTitleItem* title) {
  QString name;
  // The counter moves on even when a name is taken. If a title was renamed to "Title3" and the
  // counter stands at 3, the new one becomes "Title4" and the counter ends at 5.
  do name = "Title" + QString::number(m_nextName++);
  while (!TitleNameValid(name));
  title->setName(name);
}

CRZTitleItem* CRZSourceData::CreateNewTitleItem(int index) {
  auto title = std::make_unique<CRZTitleItem>();
  GiveName(title.get());
  title->SetAVManager(m_manager);
  title->SetGenerateChapterPolicy(m_chapterPolicy);
  title->SetGenerateChapterInterval(m_chapterInterval);
  title->SetGenerateChapterCount(m_chapterCount);
  const int count = GetTitleItemCount();
  // With three titles, both -1 and 7 give place 3, the end.
  const int place = index < 0 ? count : std::min(index, count);
  return m_titles.insert(m_titles.begin() + place, std::move(title))->get();
}

CRZTitleItem* CRZSourceData::CloneTitle(int index) {
  const CRZTitleItem* title = GetTitleItemByIndex(index);
  if (!title) return nullptr;
  std::unique_ptr<CRZTitleItem> copy(title->Clone());
  GiveName(copy.get());
  copy->SetAVManager(m_manager);
  // The clone has its children and chapters but no timeline files yet. The title's comes first, as
  // the chapters' timelines play parts of it.
  copy->UpdateQvlFile();
  copy->updateChapterQvlFile();
  // Looked up again, since the index passed in may be below 0.
  return m_titles.insert(m_titles.begin() + IndexOfTitleItem(title) + 1, std::move(copy))->get();
}

bool CRZSourceData::TitleNameValid(QString name) const { return !GetTitleItemByName(name); }

std::vector<CRZTitleItem*> CRZSourceData::GetTitleItems() const { return Pointers(m_titles); }

CRZTitleItem* CRZSourceData::GetTitleItemByIndex(int index) const { return EntryOrLast(m_titles, index); }

CRZTitleItem* CRZSourceData::GetTitleItemByName(QString name) const {
  CRZTitleItem* found = nullptr;
  // The functor is passed by value, so it reports its hit through the pointer to found.
  std::ranges::for_each(GetTitleItems(), find_tilte_by_name_func{&found, name, title_item_equal_by_name()});
  return found;
}

int CRZSourceData::IndexOfTitleItem(const CRZTitleItem* title) const { return IndexOf(m_titles, title); }

bool is_parent_title_of_srcItem(const IRZSourceItem* item, const CRZTitleItem* title) {
  return title->IndexOfChild(item) >= 0;
}

CRZTitleItem* CRZSourceData::GetSourceItemTitle(const IRZSourceItem* item) const {
  for (const auto& title : m_titles)
    if (is_parent_title_of_srcItem(item, title.get())) return title.get();
  return nullptr;
}

CRZTitleItem* CRZSourceData::takeTitleByIndex(int index) {
  // The vector needs the real index. In an empty list this stays -1, and the check below ends the
  // call.
  if (index < 0) index = GetTitleItemCount() - 1;
  if (!GetTitleItemByIndex(index)) return nullptr;
  // Released first, or erasing the entry would delete the title that the caller is to own.
  CRZTitleItem* title = m_titles[index].release();
  m_titles.erase(m_titles.begin() + index);
  return title;
}

bool CRZSourceData::takeTitle(CRZTitleItem* title) {
  const int index = IndexOfTitleItem(title);
  // The check matters: -1 would make takeTitleByIndex take the last title.
  return index >= 0 && takeTitleByIndex(index);
}

bool CRZSourceData::RemoveTitleItem(int index) {
  const std::unique_ptr<CRZTitleItem> title(takeTitleByIndex(index));
  return title != nullptr;
}

void CRZSourceData::ClearAllTitles() { m_titles.clear(); }

bool CRZSourceData::MoveTitle(int from, int to) {
  const int count = GetTitleItemCount();
  // Here an index below 0 is refused and doesn't mean the last title.
  if (from < 0 || to < 0 || from >= count || to >= count || from == to) return false;
  std::unique_ptr<CRZTitleItem> title(takeTitleByIndex(from));
  // The place counts in the list without the title: moving 0 to 2 in A, B, C leaves B, C and then
  // gives B, C, A.
  m_titles.insert(m_titles.begin() + to, std::move(title));
  return true;
}

void CRZSourceData::GetNoEmptyTitles(std::vector<CRZTitleItem*>& titles) const {
  for (const auto& title : m_titles)
    if (title->ChildCount()) titles.push_back(title.get());
}

int CRZSourceData::IndexOfNoEmptyTitles(const CRZTitleItem* title) const {
  // Counts only titles with content: after one empty title, the next filled one has index 0.
  std::vector<CRZTitleItem*> titles;
  GetNoEmptyTitles(titles);
  return IndexOf(titles, title);
}

CBaseTime CRZSourceData::GetTotalDuartion() const {
  CBaseTime total;
  for (const auto& title : m_titles) total += title->GetDuration();  // 0 for those without content
  return total;
}

bool CRZSourceData::WriteTitlesForDisc(DVDFrameRatio ratio) {
  CBaseException failure;  // the first; titles that follow may clear it
  for (const auto& title : m_titles) {
    // Ratio and mode come before the writing, as they decide how the children are written. The
    // title stays in this mode afterwards.
    title->SetFrameRatio(ratio);
    title->SwitchSourceMode(e_DVDFrame);
    // One failure doesn't stop the loop, so the remaining titles are still written.
    if (!title->UpdateQvlFile() && failure.GetCode() == 0) failure.Copy(GetKavroException());
  }
  if (failure.GetCode() != 0) GetKavroException()->Copy(&failure);
  return failure.GetCode() == 0;
}

IRZSourceMetaItem* CRZSourceData::AddImportedMetaItem(IRZSourceMetaItem* item) {
  if (auto* video = dynamic_cast<CRZVideoItem*>(item)) return AddImportedVideoItem(video);
  // For null or another kind of item the cast gives null, and so does the call.
  return AddImportedPicItem(dynamic_cast<CRZPicItem*>(item));
}

CRZVideoItem* CRZSourceData::AddImportedVideoItem(const CRZVideoItem* item) {
  // The library stores a clone, so the item passed in stays the caller's.
  return item ? m_videos.emplace_back(item->Clone()).get() : nullptr;
}

CRZPicItem* CRZSourceData::AddImportedPicItem(const CRZPicItem* item) {
  return item ? m_pictures.emplace_back(item->Clone()).get() : nullptr;
}

IRZSourceMetaItem* CRZSourceData::GetImportedItemByFullPath(QString path) const {
  IRZSourceMetaItem* found = nullptr;
  const find_tilte_by_name_func find{&found, path, source_item_equal_by_path()};
  std::ranges::for_each(GetImportedVideoItems(), find);
  // Pictures are searched only when no video has this path.
  if (!found) std::ranges::for_each(GetImportedPicItems(), find);
  return found;
}

void CRZSourceData::ForgetImportedItem(QString path) {
  const auto isIt = [&](const auto& item) { return item->GetSrcFileFullPath() == path; };
  // Pointers that the library returned for this path are dead after this.
  std::erase_if(m_videos, isIt);
  std::erase_if(m_pictures, isIt);
}

std::vector<CRZVideoItem*> CRZSourceData::GetImportedVideoItems() const { return Pointers(m_videos); }

std::vector<CRZPicItem*> CRZSourceData::GetImportedPicItems() const { return Pointers(m_pictures); }
