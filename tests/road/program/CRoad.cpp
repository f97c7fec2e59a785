/*
 * Carries out the steps of a script on a project, through the same slots that its editors use, and
 * makes the disc. Edits change a clone and hand it to the project's sources, so an edit that
 * throws leaves the project as it was. Import waits in an event loop for signals, while MakeDisc
 * asks the converter for its state every 50 ms and prints the progress. Failures are thrown as
 * exceptions.
 */
#include "CRoad.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <atomic>
#include <fstream>
#include <iostream>

#include "KavroBased/System.h"
#include "KavroBased/service/Exception.h"
#include "KavroBased/service/Logger.h"
#include "ProjectData/CRZPicGroupItem.h"

namespace {

// Set by Interrupt and read in the loop of MakeDisc. It isn't cleared again, so an interrupt
// before the run cancels that too.
std::atomic<bool> interrupted = false;

// From 1, as people count.
template <class T>
T* Numbered(const std::vector<T*>& items, const QString& number) {
  // toInt gives 0 for what isn't a number, so such text becomes -1 and is refused like "0". Of
  // three items, "3" is index 2 and "4" is refused.
  const int index = number.toInt() - 1;
  if (index < 0 || index >= static_cast<int>(items.size()))
    Throw(e_BadIndex, "There is no number " + number.toStdString());
  return items[static_cast<size_t>(index)];
}

const char* NameOf(const AVBased::ConvertTaskInfo& task) {
  constexpr const char* stages[] = {"start", "titles", "menus", "structure", "image"};
  // A stage beyond the list is shown as the last one.
  return stages[std::min<size_t>(task.stage, std::size(stages) - 1)];
}

}  // namespace

void CRoad::Interrupt() { interrupted = true; }

CRoad::CRoad()
    : services_(QCoreApplication::applicationDirPath()),
      project_(services_, QCoreApplication::applicationDirPath()) {
  project_.output.SetEnableDisc(false);  // as without a burner
}

void CRoad::Import(const QString& path) {
  std::string failure;
  QEventLoop loop;
  const CRZMediaSrcMgr& sources = project_.sources;
  // Both connections must stand before the import starts. The reason is only kept here and thrown
  // after the loop, as Qt doesn't support exceptions that leave a slot.
  QObject::connect(&sources, &CRZMediaSrcMgr::signal_OnSingleFileImportFailed, &loop,
                   [&](QString, QString reason, int) { failure = reason.toStdString(); });
  QObject::connect(&sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop, &QEventLoop::quit);
  project_.sources.slot_ImportMediaFiles({path}, -1, -1);
  // The finishing signal must arrive while this runs; a quit before exec has no effect.
  loop.exec();
  if (!failure.empty()) Throw(e_General, failure);
}

// Editors work on a copy and hand it back.

void CRoad::EditFilm(const QString& number, const std::function<void(CRZVideoItem&)>& edit) {
  std::vector<CRZVideoItem*> films;
  // Only films are counted, so other children of the title don't shift the numbers.
  for (IRZSourceItem* child : Title()->getChildItems())
    if (auto* film = dynamic_cast<CRZVideoItem*>(child)) films.push_back(film);
  CRZVideoItem* film = Numbered(films, number);
  const Owned<CRZVideoItem> copy(film->Clone());
  edit(*copy);
  project_.sources.slot_videoEditDlg_accepted(film, copy.get());
}

void CRoad::EditSlideshow(const std::function<void(CRZPicGroupItem&)>& edit) {
  CRZPicGroupItem* slideshow = Title()->GetPicGroupItem();
  if (!slideshow) Throw(e_BadIndex, "The title has no pictures");
  const Owned<CRZPicGroupItem> copy(slideshow->Clone());
  edit(*copy);
  project_.sources.slot_ApplyPicGroupEditResult(copy.get(), slideshow);
}

void CRoad::EditPicture(const QString& number, const std::function<void(CRZPicItem&)>& edit) {
  EditSlideshow([&](CRZPicGroupItem& slideshow) {
    // The number is looked up in the copy, so the original picture stays untouched until the
    // slideshow is handed back. The slideshow's duration is worked out again afterwards, as the
    // edit may have changed the picture's.
    edit(*Numbered(slideshow.GetPicItems(), number));
    slideshow.UpdateDuration();
  });
}

void CRoad::SetChapters(const Words& how) {
  const Owned<CRZTitleItem> copy(Title()->Clone());
  const QString value = how.size() > 1 ? how[1] : "";
  // "at" also takes the last branch, with a count of 1, and its chapters are then added one by
  // one: "at 0 5 10" inserts those at 5 and 10.
  copy->SetGenerateChapterPolicy(how[0] == "each"    ? e_ChapterPerChild
                                 : how[0] == "every" ? e_ChapterPerInterval
                                                     : e_ChaptersEvenly);
  copy->SetGenerateChapterInterval(value.toDouble());
  copy->SetGenerateChapterCount(how[0] == "even" ? value.toInt() : 1);
  copy->resetChapter();
  if (how[0] == "at")
    for (const QString& time : Words(how.begin() + 1, how.end())) {
      if (time.toDouble() == 0) continue;  // that one is there
      auto chapter = std::make_unique<CRZChapterItem>();
      chapter->SetStartPoint(time.toDouble());
      copy->InsertChapterItem(chapter.release());
    }
  project_.sources.slot_setTitleChapters(Title(), copy->GetChapters());
}

void CRoad::ChooseMenuMode() { project_.output.SetMenuMode(MenuModeOf(project_.menus)); }

void CRoad::MakeDisc() {
  ChooseMenuMode();
  CRZOutputMgr& output = project_.output;
  output.UpdateOutputInfo();

  AVBased::IAVConverter& converter = *services_.converter;
  // Leaves the new task as number 0, which the calls below rely on.
  converter.RemoveAllTasks();
  if (converter.AddTask(output.GetOutputConfigFilePath().toUtf8(), "", services_.profile.get(), 0, 0) != 0 ||
      !converter.Start())
    ThrowPending("The disc can't be started");
  std::string told;
  // What goes wrong is told there, by the worker too.
  std::ifstream log(GetKavroLogger()->GetPath());
  // Skips what the log already holds, so that a failure quotes only what is written from here on.
  log.seekg(0, std::ios::end);
  for (;; KavroBased::KavroBased_Sleep(50)) {
    // Only asks for the end. The loop goes on until the converter reports a final state, and a
    // disc that is finished by then counts as finished.
    if (interrupted) converter.Abort(0);
    const AVBased::ConvertTaskInfo& task = *NotNull(converter.GetTaskInfo(0));
    const std::string now =
        std::string(NameOf(task)) + " " + std::to_string(static_cast<int>(task.percent)) + "%";
    // Prints only when the stage or the whole percent changes, not twenty times a second.
    if (now != told) std::cout << now << "\n";
    told = now;
    if (task.state == AVBased::tsFinished) break;
    if (task.state == AVBased::tsCancelled) Throw(e_ProcessState, "cancelled");
    if (task.state == AVBased::tsFailed)
      Throw(e_General,
            "error " + std::to_string(task.error) + "\n" + std::string(std::istreambuf_iterator(log), {}));
  }
  std::cout << "finished\n";
}
