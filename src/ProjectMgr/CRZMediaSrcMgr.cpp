/*
 * Keeps the project's titles with their films and slideshows: imports files into them, moves,
 * copies, renames, removes and edits them through m_data, and announces the changes by signals. An
 * import goes from slot_ImportMediaFiles over a short timer to StartImport, whose importer has its
 * own thread; its signals come back as TakeFile for a file and EndImport at the close. Slots that
 * shift children gather the titles concerned in a Change, which renews them when it goes out of
 * scope. m_imports lists the imports under way, and whoever deletes a title must clear it there.
 */
#include "ProjectMgr/CRZMediaSrcMgr.h"

#include <QCollator>
#include <QDir>
#include <QDirIterator>
#include <QTimer>
#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "ProjectMgr/CRZMediaSrcImporter.h"
#include "QtBased/DevUtils/Pictures.h"

// Collects the titles that a change touches. They renew themselves once, at its end, and are then announced.
class CRZMediaSrcMgr::Change {
 public:
  explicit Change(CRZMediaSrcMgr* manager) : m_manager(manager) {}

  // A title is held once however many of its children change, to match the one release in the
  // destructor.
  void Touch(CRZTitleItem* title) {
    if (std::find(m_titles.begin(), m_titles.end(), title) != m_titles.end()) return;
    title->HoldUpdates();
    m_titles.push_back(title);
  }
  void Forget(CRZTitleItem* title) { std::erase(m_titles, title); }  // it is about to go

  ~Change() {
    // All titles are renewed before the first signal goes out, so a listener that looks at another
    // title doesn't find it still on hold.
    for (CRZTitleItem* title : m_titles) {
      title->ReleaseUpdates();
      m_manager->m_chapterPictures.Complete(*title);
    }
    for (CRZTitleItem* title : m_titles) emit m_manager->signal_TitleContentChanged(title->Name());
    m_manager->TreeChanged();
  }

 private:
  CRZMediaSrcMgr* m_manager;
  std::vector<CRZTitleItem*> m_titles;
};

// One call of slot_ImportMediaFiles.
struct CRZMediaSrcMgr::Import {
  // Whoever removes a title sets this to null in each import, as TakeFile and EndImport use it
  // much later.
  CRZTitleItem* title;  // null: it was deleted meanwhile
  // Where the next item goes. TakeFile advances it; a negative one is handed to InsertChild as it
  // is and stays.
  int position;
  QStringList files;
  std::unique_ptr<CRZMediaSrcImporter> importer = nullptr;  // not started yet
  // Needed during the pause before the start, when there is no importer yet that could be told.
  bool cancelled = false;
};

CRZMediaSrcMgr::CRZMediaSrcMgr(QObject* parent) : QObject(parent) {
  connect(&m_chapterPictures, &CChapterPictures::signal_PictureTaken, this,
          &CRZMediaSrcMgr::signal_ChapterPictureTaken);
}

CRZMediaSrcMgr::~CRZMediaSrcMgr() = default;

void CRZMediaSrcMgr::TreeChanged() {
  emit signal_sourceDataChanged();
  emit signal_TitleTotalDurationChanged(m_data->GetTotalDuartion());
}

// Compares addresses and never reads the item, so a pointer to one that is already deleted may be
// passed.
CRZTitleItem* CRZMediaSrcMgr::AsTitle(const IRZSourceItem* item) const {
  for (CRZTitleItem* title : m_data->GetTitleItems())
    if (static_cast<IRZSourceItem*>(title) == item) return title;
  return nullptr;
}

// ---- Import

namespace {

// The files as the file dialog sorts them, "Tape 2" before "Tape 10"; folders stand for what is in them.
QStringList Files(const QStringList& paths) {
  QStringList files;
  for (const QString& path : paths) {
    if (!QFileInfo(path).isDir()) {
      files.append(path);
      continue;
    }
    QDirIterator found(path, QDir::Files, QDirIterator::Subdirectories);
    while (found.hasNext()) files.append(found.next());
  }
  QCollator order;
  order.setNumericMode(true);
  order.setCaseSensitivity(Qt::CaseInsensitive);
  // Stable, so paths that the collator holds for equal, such as two that differ only in case, keep
  // the order they came in.
  std::stable_sort(files.begin(), files.end(), order);
  return files;
}

constexpr int Pause = 50;  // ms: the caller's window comes first

}  // namespace

void CRZMediaSrcMgr::slot_ImportMediaFiles(QStringList paths, int titleIndex, int position) {
  if (paths.isEmpty()) return;
  CRZTitleItem* title = m_data->GetTitleItemByIndex(titleIndex);
  if (!title) {
    // This failure is told after the pause too, so the caller never gets the signal in the middle
    // of its own call.
    QTimer::singleShot(Pause, this, &CRZMediaSrcMgr::signal_InitFailed);
    return;
  }
  // The import lies behind a smart pointer, so its address, which the timer and the importer's
  // connections capture, holds while m_imports grows or shrinks around it.
  auto* import = m_imports.emplace_back(new Import{title, position, Files(paths)}).get();
  // Held until EndImport releases it, so the title renews once for the whole list and not for each
  // file.
  title->HoldUpdates();
  QTimer::singleShot(Pause, this, [this, import] { StartImport(import); });
}

// The library has the file as it is now, and what was made of it.
bool CRZMediaSrcMgr::IsKnown(const QString& path) const {
  // Three things must hold: the library has an item for the path, the picture made from it is
  // still on the disk, and size and time of the file are those that TakeFile noted. If one fails,
  // the file is opened anew.
  const IRZSourceMetaItem* item = m_data->GetImportedItemByFullPath(path);
  const auto* film = dynamic_cast<const CRZVideoItem*>(item);
  const auto* picture = dynamic_cast<const CRZPicItem*>(item);
  const QString made = film ? film->GetThumbnailPicPath() : picture ? picture->GetScaledTmpPicPath() : "";
  const auto state = m_states.find(path);
  return QFile::exists(made) && state != m_states.end() && *state == RZFileState(path);
}

void CRZMediaSrcMgr::StartImport(Import* import) {
  std::vector<bool> known;
  for (int i = 0; i < import->files.size(); ++i) {
    const QString& path = import->files[i];
    // Of a path that comes twice in a row only the first is opened. The second counts as known,
    // and as results arrive in order, TakeFile finds the first one's item in the library by then.
    known.push_back((i > 0 && path == import->files[i - 1]) || IsKnown(path));
    // The old item goes before the new opening. Otherwise, if the file now fails and was named
    // twice, TakeFile would use the outdated item for the second.
    if (!known.back()) m_data->ForgetImportedItem(path);
  }
  import->importer = std::make_unique<CRZMediaSrcImporter>(m_manager, import->files, std::move(known));
  // The importer is started even so: it opens nothing, but its ended signal brings EndImport,
  // which releases the title and removes the import.
  if (import->cancelled) import->importer->Cancel();

  // The importer works on its own thread, so these run here, later and in order.
  connect(import->importer.get(), &CRZMediaSrcImporter::beforeFile, this, [this, import](int index) {
    emit signal_BeforeImportSingleFile(QDir::toNativeSeparators(import->files[index]),
                                       static_cast<int>(import->files.size()), index + 1);
  });
  connect(import->importer.get(), &CRZMediaSrcImporter::fileOpened, this,
          [this, import](std::shared_ptr<RZImportedFile> file) { TakeFile(import, *file); });
  connect(import->importer.get(), &CRZMediaSrcImporter::ended, this,
          [this, import](bool cancelled) { EndImport(import, cancelled); });
  import->importer->Start();
}

void CRZMediaSrcMgr::TakeFile(Import* import, RZImportedFile& file) {
  if (!file.reason.isEmpty()) {
    emit signal_OnSingleFileImportFailed(file.path, file.reason, file.code);
    return;
  }
  // A new file leaves a copy in the library, a known one comes as a copy from there. A file that was named
  // twice and failed is neither, and reported already.
  if (file.video || file.picture) m_states.insert(file.path, file.state);
  if (file.video)
    m_data->AddImportedVideoItem(file.video.get());
  else if (file.picture)
    m_data->AddImportedPicItem(file.picture.get());
  else if (IRZSourceMetaItem* known = m_data->GetImportedItemByFullPath(file.path)) {
    // The library keeps its own item and the title gets a copy, so edits in one title don't reach
    // other uses of the file.
    if (const auto* video = dynamic_cast<CRZVideoItem*>(known)) file.video.reset(video->Clone());
    if (const auto* picture = dynamic_cast<CRZPicItem*>(known)) file.picture.reset(picture->Clone());
  }
  CRZTitleItem* title = import->title;
  // Without a title the file has still gone into the library, where a later import can find it;
  // the item itself goes with the file.
  if (!title || (!file.video && !file.picture)) return;

  IRZSourceItem* child = file.video.release();
  if (!child) {
    // Pictures join the slideshow that the title has. If there is none, one is made and named
    // after the picture at hand.
    CRZPicGroupItem* slideshow = title->GetPicGroupItem();
    if (!slideshow) {
      slideshow = new CRZPicGroupItem;
      slideshow->setName(QFileInfo(file.path).completeBaseName());
      slideshow->SetAVManager(m_manager);
      slideshow->SetBGPicFilePath(m_background);
      slideshow->SetWideBGPicFilePath(m_wideBackground);
    }
    slideshow->InsertPicItem(file.picture.release(), -1);
    child = slideshow;
  }
  int& position = import->position;
  // The user may have removed children since the last file: position 5 in a title that is down to
  // 3 children becomes 3.
  position = std::min(position, title->ChildCount());
  // The growth decides how far position advances. A film put at 2 among 4 children makes 5, so the
  // next file goes to 3; a picture added to a slideshow already there leaves 4, and position stays
  // 2.
  const int before = title->ChildCount();
  title->InsertChild(child, position);  // a slideshow that was there only renews the title
  if (position >= 0) position += title->ChildCount() - before;
  emit signal_OnSingleFileImportFinished(file.path);
  TreeChanged();
}

// Runs for a cancelled import as well, since the hold on the title must be released either way.
void CRZMediaSrcMgr::EndImport(Import* import, bool cancelled) {
  if (CRZTitleItem* title = import->title) {
    title->ReleaseUpdates();
    m_chapterPictures.Complete(*title);
    emit signal_TitleContentChanged(title->Name());
    TreeChanged();
  }
  // The import and its importer are gone after this, so only the copied flag may be used below.
  // The importer's destructor waits for its thread, which is possible because this runs on the
  // manager's thread.
  std::erase_if(m_imports, [&](const auto& one) { return one.get() == import; });
  if (cancelled)
    emit signal_OnImportCancelled();
  else
    emit signal_OnAllFilesImportFinished(true);
}

void CRZMediaSrcMgr::slot_CancelImport() {
  for (const auto& import : m_imports) {
    import->cancelled = true;
    // The import stays in the list until its ended signal arrives. One without an importer is
    // still in its pause, and StartImport passes the wish on.
    if (import->importer) import->importer->Cancel();
  }
}

// ---- Titles

void CRZMediaSrcMgr::slot_createTitle(bool askForFiles) {
  const QString name = m_data->CreateNewTitleItem(-1)->Name();
  emit signal_TitleAdded(name);
  TreeChanged();
  if (askForFiles) emit signal_importMediaQuery(-1);
}

void CRZMediaSrcMgr::slot_clearAllTitles() {
  // Running imports go on without a title: their files still reach the library, but TakeFile and
  // EndImport no longer touch what is deleted here.
  for (const auto& import : m_imports) import->title = nullptr;
  m_data->ClearAllTitles();
  emit signal_AllTitleCleared();
  TreeChanged();
}

void CRZMediaSrcMgr::slot_removeSouItems(std::vector<IRZSourceItem*> items) {
  QStringList removedTitles;
  {
    Change change(this);
    // Children of a title that went before are gone as well: the pointers are only compared until one is
    // found.
    for (IRZSourceItem* item : items) {
      if (CRZTitleItem* title = AsTitle(item)) {
        // An earlier item in the list may have been a child of this title and put it into the
        // change, whose destructor would then use a deleted title.
        change.Forget(title);
        for (const auto& import : m_imports)
          if (import->title == title) import->title = nullptr;
        // The name is taken while the title still exists, for the signal below.
        removedTitles.append(title->Name());
        m_data->RemoveTitleItem(m_data->IndexOfTitleItem(title));
      } else if (CRZTitleItem* parent = m_data->GetSourceItemTitle(item)) {
        change.Touch(parent);
        parent->RemoveChild(parent->IndexOfChild(item));
      }
    }
    if (removedTitles.size() == 1) emit signal_TitleRemoved(removedTitles.front());
  }
  // Sent after the block, when the change has renewed the titles that remain.
  if (removedTitles.size() > 1) emit signal_TitlesRemoved();
}

void CRZMediaSrcMgr::slot_RenameSourceItem(IRZSourceItem* item, QString name) {
  if (!item) return;
  const QString before = item->Name();
  const bool isTitle = item->GetSourceType() == IRZSourceItem::e_Title;
  // Signals and lookups tell titles apart by name, so theirs must be valid; a bad one is dropped
  // without a signal. Other items take what they are given.
  if (isTitle && !m_data->TitleNameValid(name)) return;
  item->setName(name);
  if (isTitle) emit signal_TitleNameChanged(before, name);
  emit signal_sourceDataChanged();
}

void CRZMediaSrcMgr::slot_cloneSourceItem(IRZSourceItem* item) {
  if (CRZTitleItem* title = AsTitle(item)) {
    const CRZTitleItem* copy = m_data->CloneTitle(m_data->IndexOfTitleItem(title));
    m_chapterPictures.Complete(*copy);
    emit signal_TitleAdded(copy->Name());
    TreeChanged();
  } else if (CRZTitleItem* parent = m_data->GetSourceItemTitle(item);
             parent && item->GetSourceType() == IRZSourceItem::e_Video) {
    // Only films are copied within a title, each to the place right behind the original; a
    // slideshow is left as it is.
    Change change(this);
    change.Touch(parent);
    parent->InsertChild(item->CloneSourceItem(), parent->IndexOfChild(item) + 1);
  }
}

// ---- Moving

void CRZMediaSrcMgr::slot_move_titles(std::vector<CRZTitleItem*> titles, bool down) {
  // Whoever stands at the end keeps the place, and so does everyone behind.
  std::vector<int> places;
  for (const CRZTitleItem* title : titles)
    if (const int place = m_data->IndexOfTitleItem(title); place >= 0) places.push_back(place);
  // The foremost in the direction of the move goes first. Places 0, 1 and 3 going up: 0 is at the
  // end, which becomes 1; 1 is there too, and the end becomes 2; 3 moves to 2. Each step only
  // swaps neighbours, so the places still to come remain right.
  std::sort(places.begin(), places.end());
  if (down) std::reverse(places.begin(), places.end());
  const int step = down ? 1 : -1;
  int end = down ? m_data->GetTitleItemCount() - 1 : 0;
  bool moved = false;
  for (const int place : places) {
    if (place == end)
      end -= step;
    else
      moved |= m_data->MoveTitle(place, place + step);
  }
  if (!moved) return;
  emit signal_TitlesOrderChanged();
  emit signal_sourceDataChanged();
}

// The item must be in a title. The index counts in the target after the item was taken out, which
// matters when both titles are the same.
void CRZMediaSrcMgr::Move(Change& change, IRZSourceItem* item, CRZTitleItem* to, int index) {
  CRZTitleItem* from = m_data->GetSourceItemTitle(item);
  change.Touch(from);
  change.Touch(to);
  // A slideshow may be merged into another there, and gone: whoever plays it lets go of it first.
  if (from != to && item->GetSourceType() == IRZSourceItem::e_PicGroup)
    emit signal_picGroupItemMoveOutTitle();
  from->TakeChild(item);
  to->InsertChild(item, index);
}

void CRZMediaSrcMgr::slot_move_sourceItems(std::vector<IRZSourceItem*> items, bool down) {
  // Both the sorting and Move need the title of an item, so items without one are dropped first.
  std::erase_if(items, [&](IRZSourceItem* item) { return !m_data->GetSourceItemTitle(item); });
  if (items.empty()) return;
  const auto place = [&](IRZSourceItem* item) {
    const CRZTitleItem* title = m_data->GetSourceItemTitle(item);
    return std::pair(m_data->IndexOfTitleItem(title), title->IndexOfChild(item));
  };
  // Order of the tree, by title and then by child, turned round for down: the item ahead has moved
  // off before the one behind it needs the place.
  std::sort(items.begin(), items.end(), [&](auto* a, auto* b) { return place(a) < place(b); });
  if (down) std::reverse(items.begin(), items.end());

  Change change(this);
  // Items that could not move. One that would have to pass them stays as well, which keeps the
  // chosen items in order: with A and B first in the first title, going up, A has no place to go
  // and B stops behind it.
  std::vector<IRZSourceItem*> stuck;
  for (IRZSourceItem* item : items) {
    CRZTitleItem* title = m_data->GetSourceItemTitle(item);
    // The index also fits going down: from 1 to 2 among 3 children, taking the item leaves 2, and
    // inserting at 2 puts it last.
    const int index = title->IndexOfChild(item), next = down ? index + 1 : index - 1;
    if (next >= 0 && next < title->ChildCount()) {
      if (std::find(stuck.begin(), stuck.end(), title->Child(next)) == stuck.end())
        Move(change, item, title, next);
      else
        stuck.push_back(item);
      continue;
    }
    // At the edge of its title the item crosses into the neighbouring one, going down as its first
    // child. In the first or last title there is no neighbour, and it is stuck.
    const int neighbour = m_data->IndexOfTitleItem(title) + (down ? 1 : -1);
    if (neighbour >= 0 && neighbour < m_data->GetTitleItemCount())
      Move(change, item, m_data->GetTitleItemByIndex(neighbour), down ? 0 : -1);
    else
      stuck.push_back(item);
  }
}

void CRZMediaSrcMgr::slot_move_sourceItems_to(QList<IRZSourceItem*> items, IRZSourceItem* target) {
  if (items.empty()) return;
  CRZTitleItem* title = AsTitle(target);
  // Dropped on a title, items go to its end; dropped on a child, they go before it.
  const bool toEnd = title;
  if (!title) title = m_data->GetSourceItemTitle(target);
  if (!title) return;

  // The first item decides whether titles or children are moved. The places of titles are looked
  // up anew for each one, as every move shifts them.
  if (AsTitle(items.front())) {
    bool moved = false;
    for (const IRZSourceItem* item : items)
      moved |= m_data->MoveTitle(m_data->IndexOfTitleItem(AsTitle(item)), m_data->IndexOfTitleItem(title));
    if (!moved) return;
    emit signal_TitlesOrderChanged();
    emit signal_sourceDataChanged();
    return;
  }

  // The place is before the first child from the target on that stays where it is.
  IRZSourceItem* before = toEnd ? nullptr : target;
  while (before && items.contains(before)) {
    const int next = title->IndexOfChild(before) + 1;
    before = next < title->ChildCount() ? title->Child(next) : nullptr;
  }
  Change change(this);
  for (IRZSourceItem* item : items) {
    if (!m_data->GetSourceItemTitle(item)) continue;
    // Looked up for each item, since the one before has shifted the places. As each goes directly
    // before the same child, or to the end, they keep the order of the list.
    int index = before ? title->IndexOfChild(before) : title->ChildCount();
    // Taking the item out shifts those behind it. For A in A B C D to go before D, the index 3
    // becomes 2, which gives B C A D.
    if (const int own = title->IndexOfChild(item); own >= 0 && own < index) --index;
    Move(change, item, title, index);
  }
}

// ---- What editors give back

void CRZMediaSrcMgr::slot_changeVideoSourceStream(IRZSourceItem* item, IRZSourceItem* copy) {
  auto* film = dynamic_cast<CRZVideoItem*>(item);
  const auto* chosen = dynamic_cast<CRZVideoItem*>(copy);
  if (!film || !chosen || film->GetSrcFileFullPath() != chosen->GetSrcFileFullPath()) return;
  CRZTitleItem* title = m_data->GetSourceItemTitle(film);
  if (!title) return;
  const auto take = [&](AVBased::StreamType type) {
    return film->SetCurStreamIndex(type, chosen->GetCurStreamIndex(type));
  };
  // Both are taken before the test below: joined by || in one expression, a changed picture would
  // keep the sound from being taken.
  const bool picture = take(AVBased::stVideo), sound = take(AVBased::stAudio);
  // Only another picture stream changes the thumbnail. A failure to make it ends in Guard, so the
  // change is still announced.
  if (picture) Guard([&] { film->UpdateThumbnail(); });
  if (picture || sound) ContentEdited(title);
}

void CRZMediaSrcMgr::slot_videoEditDlg_accepted(CRZVideoItem* item, CRZVideoItem* edited) {
  if (!item || !edited || item->GetSrcFileFullPath() != edited->GetSrcFileFullPath() ||
      item->EditInfoEqualWith(*edited))
    return;
  CRZTitleItem* title = m_data->GetSourceItemTitle(item);
  if (!title) return;
  item->SetEdits(edited->GetEdits());
  Guard([&] { item->UpdateThumbnail(); });
  ContentEdited(title);
}

void CRZMediaSrcMgr::slot_ApplyPicGroupEditResult(CRZPicGroupItem* edited, CRZPicGroupItem* item) {
  // The lookup comes before the item is read, so one that belongs to no title ends here.
  CRZTitleItem* title = m_data->GetSourceItemTitle(item);
  if (!edited || !title) return;
  if (item->IsSameAs(*edited)) return;
  item->SetPicGroupInfo(*edited);
  // The duration follows from the pictures and settings just taken over, and the title is renewed
  // from it afterwards.
  item->UpdateDuration();
  ContentEdited(title);
}

// For changes within one item. The title is renewed before the signals, so listeners read the new
// thumbnail and duration.
void CRZMediaSrcMgr::ContentEdited(CRZTitleItem* title) {
  title->updateTitleThumbnaiPic();
  title->UpdateTitleContent();
  m_chapterPictures.Complete(*title);
  emit signal_TitleContentChanged(title->Name());
  TreeChanged();
}

void CRZMediaSrcMgr::slot_setTitleChapters(CRZTitleItem* title, CRZChapterItemList_t chapters) {
  if (m_data->IndexOfTitleItem(title) < 0) return;
  // New chapters get new pages, and what the user made of the old ones is lost.
  if (std::ranges::equal(chapters, title->GetChapters(), {}, &CRZChapterItem::GetStartPoint,
                         &CRZChapterItem::GetStartPoint))
    return;
  // Reached only if the start points differ in number or value: 0 and 60 against 0 and 60 has
  // returned above, 0 and 90 replaces the list.
  title->SetChapterList(chapters);
  m_chapterPictures.Complete(*title);
  emit signal_TitleChapterChanged(title->Name());
}

// Makes anew what is gone from the disk; a title whose thumbnail still exists is not rendered
// again.
void CRZMediaSrcMgr::RestorePictures() {
  for (CRZTitleItem* title : m_data->GetTitleItems()) {
    if (!QFile::exists(title->GetThumbnailPicPath())) title->UpdateQvlFile();
    m_chapterPictures.Complete(*title);
  }
}

// The answer is written into the caller's own variable, so this and the next slot must run within
// the call, by a direct connection.
void CRZMediaSrcMgr::slot_QuerySourceDuration(CBaseTime& duration) { duration = m_data->GetTotalDuartion(); }

void CRZMediaSrcMgr::slot_QueryTitleItemByName(CRZTitleItem** title, QString name) {
  *title = m_data->GetTitleItemByName(name);
}
