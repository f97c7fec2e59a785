/*
 * Strings films and slideshows together into one timeline, and cuts it into chapters that play
 * parts of it. Adding or taking a child ends in ChildrenChanged, which brings duration, chapters,
 * thumbnail and timeline file back in step, or puts that off while updates are held. Playing
 * writes the timeline first and then opens it. Meanwhile a callback moves the current child, which
 * is why m_childLock guards it. In the disc's mode the title reports the size of the disc's frame,
 * otherwise that of its current child.
 */
#include "ProjectData/CRZTitleItem.h"

#include <QFile>
#include <QImage>
#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CChapterPictures.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "ProjectData/CRZVideoItem.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/ItemHelpers.h"
#include "ProjectData/ListHelpers.h"
#include "QtBased/DevUtils/Pictures.h"

// Adds to the sum and doesn't replace it, so calling it child after child gives their start times.
// A film trimmed to run from 2 s to 7 s adds 5, one without edit information its full length. Null
// and other kinds add nothing.
void count_source_duration::operator()(IRZSourceItem* item) const {
  if (!item) return;
  const IRZVideoEditInfo* edits = GetVideoEditInfo(item);
  if (item->GetSourceType() == IRZSourceItem::e_Video && edits)
    *sum += edits->GetTrimEndPoint() - edits->GetTrimStartPoint();
  else if (item->GetSourceType() == IRZSourceItem::e_Video ||
           item->GetSourceType() == IRZSourceItem::e_PicGroup)
    *sum += item->GetDuration();
}

CRZTitleItem::CRZTitleItem() = default;
CRZTitleItem::~CRZTitleItem() = default;

CRZTitleItem::CRZTitleItem(const CRZTitleItem& other)
    : IRZPlaySourceItem(),
      IRZSourceItem(),
      IRZFrameZoomInfo(),
      m_name(other.m_name),
      m_thumbnail(other.m_thumbnail),
      m_mode(other.m_mode.load()),
      m_ratio(other.m_ratio.load()),
      m_zoom(other.m_zoom),
      m_duration(other.m_duration),
      m_chapterPolicy(other.m_chapterPolicy),
      m_chapterInterval(other.m_chapterInterval),
      m_chapterCount(other.m_chapterCount),
      m_manager(other.m_manager) {
  for (const auto& child : other.m_children) m_children.emplace_back(child->CloneSourceItem());
  for (const auto& chapter : other.m_chapters)
    m_chapters.push_back(std::make_unique<CRZChapterItem>(*chapter));
  // The other title's current child is not one of ours, so the copy begins with its own first one.
  m_current = Child(0);
  // Places hold pointers to children. Taken over from the other title they would never match, and
  // the next change would throw away chapters set by hand.
  m_chapterPlaces = GetPlaces();
}

// ---- As an item

void* CRZTitleItem::GetInterFace(const char* name) {
  // A string_view can't be made from a null pointer.
  const std::string_view wanted = name ? name : "";
  if (wanted == STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME) return static_cast<IRZPlaySourceItem*>(this);
  // In the disc's frame the zoom belongs to the title as a whole, and the children's interfaces
  // are not offered.
  if (m_mode == e_DVDFrame)
    return wanted == STR_RZVIDEOZOOMINFO_INTERFACE_NAME ? static_cast<IRZFrameZoomInfo*>(this) : nullptr;
  std::lock_guard lock(m_childLock);
  return m_current ? m_current->GetInterFace(name) : nullptr;
}

unsigned CRZTitleItem::Size(unsigned inFrame, unsigned (IRZDataItem::*ofChild)()) {
  if (m_mode == e_DVDFrame) return inFrame;
  std::lock_guard lock(m_childLock);
  // An empty title has size 0 outside the disc's mode.
  return m_current ? (m_current->*ofChild)() : 0;
}

unsigned CRZTitleItem::GetPixelWidth() { return Size(discWidth, &IRZDataItem::GetPixelWidth); }
unsigned CRZTitleItem::GetViewWidth() { return Size(discWidth, &IRZDataItem::GetViewWidth); }
unsigned CRZTitleItem::GetPixelHeight() {
  return Size(DiscHeight(m_ratio == e_Ratio16x9), &IRZDataItem::GetPixelHeight);
}
unsigned CRZTitleItem::GetViewHeight() {
  return Size(DiscHeight(m_ratio == e_Ratio16x9), &IRZDataItem::GetViewHeight);
}

// ---- Playing

bool CRZTitleItem::OpenImporter() {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    // The old source came from the importer that is about to open another timeline, so it goes
    // first.
    FreeAVSource();
    if (!UpdateQvlFile()) return false;
    if (!m_importer) {
      Owned<AVBased::IAVImporter> importer(m_manager->CreateImporterByName("Tesselin"));
      auto* timeline = static_cast<AVBased::ISimpleEditTimeLine*>(
          NotNull(importer.get())->GetInterface(AVBased::ISimpleEditTimeLineName));
      NotNull(timeline)->SetOnItemChangedCallBack(&m_callback);
      // Kept only once the callback is set. If a step before this throws, the next call starts
      // afresh instead of using an importer that doesn't report the current child.
      m_importer = std::move(importer);
    }
    return m_importer->Open(m_qvl.Path().toUtf8());
  });
}

void CRZTitleItem::CloseImporter() {
  // The source was created by the importer and has to go before it.
  m_source.reset();
  m_importer.reset();
}

bool CRZTitleItem::UpdateAVSource() {
  return Guard(false, [&] {
    if (!OpenImporter()) return false;
    m_source.reset(m_importer->CreateRawSource(0, 0, 0));
    if (!m_source) ThrowPending("The title can't be played");
    return true;
  });
}

bool CRZOnSourceItemChanged::OnItemChanged(AVBased::ISimpleEditTimeLine*, int item, AVBased::IAVSource*) {
  std::lock_guard lock(m_title->m_childLock);
  // UpdateQvlFile adds one item for each child in their order, so the timeline's index is also the
  // child's.
  if (IRZSourceItem* child = m_title->Child(item)) m_title->m_current = child;
  return true;
}

void CRZTitleItem::SetCurSourceItem(IRZSourceItem* item) {
  if (IndexOfChild(item) < 0) return;
  std::lock_guard lock(m_childLock);
  m_current = item;
}

IRZSourceItem* CRZTitleItem::GetCurSourceItem() {
  std::lock_guard lock(m_childLock);
  return m_current;
}

// ---- Children

IRZSourceItem* CRZTitleItem::Child(int index) const { return EntryOrLast(m_children, index); }

std::vector<IRZSourceItem*> CRZTitleItem::getChildItems() const { return Pointers(m_children); }

int CRZTitleItem::ChildCount() const { return static_cast<int>(m_children.size()); }

int CRZTitleItem::IndexOfChild(const IRZSourceItem* item) const { return IndexOf(m_children, item); }

CRZPicGroupItem* CRZTitleItem::GetPicGroupItem() const {
  for (const auto& child : m_children)
    if (child->GetSourceType() == e_PicGroup) return static_cast<CRZPicGroupItem*>(child.get());
  return nullptr;
}

void CRZTitleItem::InsertChild(IRZSourceItem* item, int index) {
  // Other kinds are not taken over and stay the caller's.
  if (!item || (item->GetSourceType() != e_Video && item->GetSourceType() != e_PicGroup)) return;
  // For a child that is already here, this only brings the title in step with its content.
  if (IndexOfChild(item) >= 0) return ChildrenChanged(false);
  // Other methods cast films with static_cast by their source type alone, so a wrong class has to
  // be stopped here.
  if (item->GetSourceType() == e_Video) NotNull(dynamic_cast<CRZVideoItem*>(item));

  CRZPicGroupItem* slideshow = GetPicGroupItem();
  // A title holds one slideshow at most. The pictures of a second are cloned to the end of the
  // first, whatever the index, and the second is freed: the caller must not use it any more.
  if (slideshow && item->GetSourceType() == e_PicGroup) {
    const bool wasEmpty = slideshow->GetPicItemsCount() == 0;
    for (const CRZPicItem* picture : static_cast<CRZPicGroupItem*>(item)->GetPicItems())
      slideshow->InsertPicItem(picture->Clone(), -1);
    item->Free();
    // The first pictures in a slideshow that opens the title also change the title's thumbnail.
    return ChildrenChanged(wasEmpty && Child(0) == slideshow);
  }

  {
    // The playing callback reads the list of children under the same lock.
    std::lock_guard lock(m_childLock);
    if (!insert_a_to_b_by_index(index, item, m_children)) return;
    if (!m_current) m_current = m_children.front().get();
  }
  ChildrenChanged(Child(0) == item);
}

Owned<IRZSourceItem> CRZTitleItem::Take(int index) {
  std::lock_guard lock(m_childLock);
  // The index must be valid, which TakeChildByIndex sees to.
  Owned<IRZSourceItem> child = std::move(m_children[index]);
  m_children.erase(m_children.begin() + index);
  // Still under the lock, so that nobody meets a current child that has left the title.
  if (m_current == child.get()) m_current = m_children.empty() ? nullptr : m_children.front().get();
  return child;
}

IRZSourceItem* CRZTitleItem::TakeChildByIndex(int index) {
  if (index < 0) index = ChildCount() - 1;
  if (!Child(index)) return nullptr;
  // Owned keeps hold of the child during the update, so it is freed and not lost if that throws.
  Owned<IRZSourceItem> child = Take(index);
  ChildrenChanged(index == 0);
  return child.release();
}

bool CRZTitleItem::TakeChild(IRZSourceItem* item) {
  const int index = IndexOfChild(item);
  // Without the check, -1 would take the last child.
  return index >= 0 && TakeChildByIndex(index);
}

bool CRZTitleItem::RemoveChild(int index) {
  const Owned<IRZSourceItem> child(TakeChildByIndex(index));
  return child != nullptr;
}

// ---- Keeping everything in step

void CRZTitleItem::ChildrenChanged(bool first) {
  UpdateDuration();
  // Collected over several changes while updates are held, so one change at the front is enough to
  // renew the thumbnail in the end.
  m_firstChanged |= first;
  m_changed = true;
  if (m_held) return;
  // Needs the new duration, from which chapters by interval or by count are worked out.
  FollowPlaces();
  if (m_firstChanged) updateTitleThumbnaiPic();
  UpdateQvlFile();
  m_changed = m_firstChanged = false;
}

void CRZTitleItem::ReleaseUpdates() {
  // Only the last of nested releases does the work, once for all changes. Passing false loses
  // nothing, as m_firstChanged remembers.
  if (--m_held == 0 && m_changed) ChildrenChanged(false);
}

void CRZTitleItem::UpdateDuration() {
  m_duration = 0;
  for (const auto& child : m_children) count_source_duration{&m_duration}(child.get());
}

// A clip that was trimmed to nothing is left out, unless all are.
bool CRZTitleItem::IsShown(IRZSourceItem* child) const {
  // Relies on an up-to-date m_duration. Of two clips with 0 s and 5 s only the second is shown;
  // with 0 s and 0 s both are.
  CBaseTime length;
  count_source_duration{&length}(child);
  return length.ToMillisecond() > 0 || m_duration.ToMillisecond() == 0;
}

void CRZTitleItem::UpdateTitleContent() {
  // Unlike ChildrenChanged, this doesn't wait for held updates and leaves an existing thumbnail
  // alone.
  UpdateDuration();
  FollowPlaces();
  UpdateQvlFile();
}

void CRZTitleItem::updateTitleThumbnaiPic() {
  if (!m_children.empty()) {
    const auto shown =
        std::ranges::find_if(m_children, [&](const auto& child) { return IsShown(child.get()); });
    m_thumbnail.Follow((shown != m_children.end() ? *shown : m_children.front())->GetThumbnailPicPath());
    return;
  }
  QImage empty(discWidth, DiscHeight(false), QImage::Format_RGB32);
  empty.fill(Qt::white);
  Guard([&] { SavePicture(empty, m_thumbnail.Path()); });
}

QRectF CRZTitleItem::GetPicturePlace(const CBaseTime& time, bool wide) const {
  CBaseTime start, end;
  for (const auto& child : m_children) {
    count_source_duration{&end}(child.get());
    // A border belongs to the child that follows, and clips without length are passed over. With
    // children of 10 s and 20 s, time 15 falls into the second, which is asked for its own time 15
    // - 10 = 5.
    if (end > time) {
      const auto* slideshow = dynamic_cast<const CRZPicGroupItem*>(child.get());
      return slideshow ? slideshow->GetPicturePlace(time - start, wide)
                       : static_cast<const CRZVideoItem*>(child.get())->GetPicturePlace(wide);
    }
    start = end;
  }
  return wholeFrame;
}

bool CRZTitleItem::ShowsOnePhoto(const CBaseTime& from, const CBaseTime& to) const {
  constexpr CBaseTime frame = 0.04;
  CBaseTime start, end;
  for (const auto& child : m_children) {
    count_source_duration{&end}(child.get());
    if (end > from) {
      const auto* slideshow = dynamic_cast<const CRZPicGroupItem*>(child.get());
      // The end itself already belongs to what follows, so the picture one frame earlier is
      // compared: from 0 to 4 that is the one at 3.96. The span may reach past the slideshow's end
      // by less than a frame.
      return slideshow && to < end + frame &&
             slideshow->GetPicItemAt(from - start) == slideshow->GetPicItemAt(to - start - frame);
    }
    start = end;
  }
  return false;
}

void CRZTitleItem::UpdateChildQvlInfo(IRZSourceItem* child, CTimelineWriter& timeline) const {
  // The ratio counts only in the disc's mode; otherwise children are written as for 4:3.
  const bool inFrame = m_mode == e_DVDFrame, wide = inFrame && m_ratio == e_Ratio16x9;
  std::string path;
  if (child->GetSourceType() == e_PicGroup) {
    auto* slideshow = static_cast<CRZPicGroupItem*>(child);
    slideshow->UpdateQvlFile(wide);
    path = slideshow->GetQvlFilePath().toStdString();
  } else {
    auto* film = static_cast<CRZVideoItem*>(child);
    film->UpdateQvlFile(inFrame, wide);
    path = film->GetQvlFilePath().toStdString();
  }
  AVBased::SEItemInfo info;
  // The title's timeline nests the child's own, so that one is written first. The path has to live
  // until the item is added.
  info.source = path.c_str();
  info.source_importer = "Tesselin";
  timeline.AddItem(info);
}

bool CRZTitleItem::UpdateQvlFile() {
  const bool written = Guard(false, [&] {
    UpdateDuration();
    CTimelineWriter timeline(m_manager);
    for (const auto& child : m_children) UpdateChildQvlInfo(child.get(), timeline);
    timeline.Save(m_qvl.Path());
    // Makes up for files that are lost or were never written, such as those of a fresh copy.
    // Chapters come after the title's timeline, which they play.
    if (!QFile::exists(m_thumbnail.Path())) updateTitleThumbnaiPic();
    const auto lacksFile = [](const auto& chapter) { return !QFile::exists(chapter->GetQvlFilePath()); };
    if (std::ranges::any_of(m_chapters, lacksFile)) updateChapterQvlFile();
    return true;
  });
  if (!written) m_qvl.Remove();  // or the old title would play as the new one
  return written;
}

// ---- Chapters

// Another sound of a film may be a few ms longer.
bool CRZTitleItem::Places::operator==(const Places& other) const {
  // An end of 60.04 s instead of 60 still counts as the same, 60.2 doesn't. The starts get no such
  // leeway here.
  return starts == other.starts && std::fabs((end - other.end).ToSeconds()) < 0.1;
}

CRZTitleItem::Places CRZTitleItem::GetPlaces() const {
  Places places;
  for (const auto& child : m_children) {
    // The pointer is kept along with the start, so swapping two children of equal length is
    // noticed too.
    places.starts.emplace_back(child.get(), places.end);
    count_source_duration{&places.end}(child.get());
  }
  return places;
}

void CRZTitleItem::FollowPlaces() {
  // Chapters are made anew only when a child has moved or changed its length, and those set by
  // hand are then lost. Otherwise they stay, and only their thumbnails are dropped, as the picture
  // may look different.
  if (GetPlaces() != m_chapterPlaces) return resetChapter();
  for (const auto& chapter : m_chapters) chapter->ForgetThumbnail();
}

void CRZTitleItem::resetChapter() {
  m_chapterPlaces = GetPlaces();
  switch (m_chapterPolicy) {
    case e_ChapterPerChild:
      return DevideChapterBySource();
    case e_ChapterPerInterval:
      return DevideChaptersByInterval(m_chapterInterval);
    case e_ChaptersEvenly:
      return DevideChaptersEvenly(m_chapterCount);
  }
}

CRZChapterItem* CRZTitleItem::AddChapter(const CBaseTime& start) {
  CRZChapterItem* chapter = m_chapters.emplace_back(std::make_unique<CRZChapterItem>()).get();
  chapter->SetStartPoint(start);
  // The chapter is already in the list, so the names count from 1.
  chapter->SetName("Chapter" + QString::number(m_chapters.size()));
  return chapter;
}

void CRZTitleItem::updateChapterNames() {
  for (size_t i = 0; i < m_chapters.size(); ++i) m_chapters[i]->SetName("Chapter" + QString::number(i + 1));
}

void CRZTitleItem::AddChapterBySource(IRZSourceItem* child) {
  const int index = IndexOfChild(child);
  if (index < 0) return;
  CBaseTime start;
  for (int i = 0; i < index; ++i) count_source_duration{&start}(Child(i));
  AddChapter(start)->ThumbnailPicCopyFrom(child->GetThumbnailPicPath());
}

void CRZTitleItem::DevideChapterBySource() {
  m_chapters.clear();
  // Clips of 10 s, 0 s and 20 s give two chapters, at 0 and at 10. One for the empty clip would
  // start where the next does.
  for (const auto& child : m_children)
    if (IsShown(child.get())) AddChapterBySource(child.get());
  updateChapterQvlFile();
}

void CRZTitleItem::DevideChaptersByInterval(const CBaseTime& interval) {
  m_chapters.clear();
  const double length = m_duration.ToSeconds(), step = interval.ToSeconds();
  // An interval of 0 would never end, and the second test keeps the counter within int; in both
  // cases there are no chapters. 150 s in steps of 60 gives 0, 60 and 120, while 120 s gives only
  // 0 and 60, as none may start at the very end.
  if (step > 0 && length / step < std::numeric_limits<int>::max())
    for (int i = 0; i * step < length; ++i) AddChapter(i * step);
  updateChapterQvlFile();
}

void CRZTitleItem::DevideChaptersEvenly(int count) {
  // The count falls until each chapter is long enough or one is left. If the shortest were 10 s,
  // 25 s in 3 parts would be too short at 8.3, and 2 chapters would start at 0 and 12.5.
  m_chapters.clear();
  while (count >= 2 && m_duration.ToSeconds() / count < shortestEvenChapter) --count;
  for (int i = 0; i < count; ++i) AddChapter(m_duration.ToSeconds() / count * i);
  updateChapterQvlFile();
}

void CRZTitleItem::InsertChapterItem(CRZChapterItem* chapter) {
  const auto later = std::find_if(m_chapters.begin(), m_chapters.end(), [&](const auto& one) {
    return chapter_startime_Largger(chapter, one.get());
  });
  // The title owns the chapter from here on.
  m_chapters.emplace(later, chapter);
  // Numbers all chapters anew, which also replaces names given by hand.
  updateChapterNames();
  updateChapterQvlFile();
}

void CRZTitleItem::SetChapterList(const CRZChapterItemList_t& list) {
  // Copied first: the list may hold this title's own chapters.
  std::vector<std::unique_ptr<CRZChapterItem>> copies;
  for (const CRZChapterItem* chapter : list) copies.push_back(std::make_unique<CRZChapterItem>(*chapter));
  // Order and names are taken as they come. The list has to be sorted by start, since each chapter
  // ends where the next begins.
  m_chapters = std::move(copies);
  updateChapterQvlFile();
}

CRZChapterItemList_t CRZTitleItem::GetChapters() const { return Pointers(m_chapters); }

CRZChapterItem* CRZTitleItem::GetChapter(int index) const { return EntryOrLast(m_chapters, index); }

CRZChapterItem* CRZTitleItem::GetChapterByName(QString name) const {
  for (const auto& chapter : m_chapters)
    if (chapter->GetName() == name) return chapter.get();
  return nullptr;
}

void CRZTitleItem::updateChapterQvlFile() {
  if (m_chapters.empty()) return;
  // A failure ends here without reaching the caller. UpdateQvlFile tries again as long as a
  // chapter's file doesn't exist.
  Guard([&] {
    CTimelineWriter timeline(m_manager);
    // Not by CSourceURL: the file may not be written yet, and a "?" in its folder's name would then end the
    // path.
    const std::string source = m_qvl.Path().toStdString() + "?acuracy_seek=1";
    for (size_t i = 0; i < m_chapters.size(); ++i) {
      AVBased::SEItemInfo info;
      info.source = source.c_str();
      info.source_importer = "Tesselin";
      info.trim_start = m_chapters[i]->GetStartPoint().ToMillisecond();
      // With starts at 0 and 60 s, the first chapter plays from 0 to 60000 ms. The last gets no
      // end and runs to that of the title. As chapters refer to the title's file and don't copy
      // its items, they stay right when it is rewritten with the same places.
      if (i + 1 < m_chapters.size()) info.trim_end = m_chapters[i + 1]->GetStartPoint().ToMillisecond();
      timeline->ClearItems();
      timeline.AddItem(info);
      timeline.Save(m_chapters[i]->GetQvlFilePath());
    }
  });
}

void CRZTitleItem::UpdateChapterThumbnail() {
  CChapterPictures pictures;
  pictures.Complete(*this);
  // The work is done on this title, so the call returns only after waiting for it.
  pictures.Wait();
}
