/*
 * Builds a DVD from a project: it checks the project, makes the titles and the main menus, then
 * the image and the burned disc if they are wanted, and delivers what is to be kept. Execute runs
 * Build and tidies up whatever the outcome. Menu pages are made beside the titles and fetched by
 * menu number, where the main menu follows the last title. The threads share the status and the
 * progress of the stages under mutex_, while helpers_ tells them of a cancellation.
 */
#include "disc/author/CDiscJob.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <thread>
#include <utility>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "disc/author/MenuCheck.h"
#include "disc/image/IsoImage.h"

using namespace AVBased;
using KavroBased::CChildProcess;

namespace {

// Moves the only titleset of a disc to its place on another.
void AddTitleset(const std::string& from, int number, const std::string& to) {
  char name[16];
  std::snprintf(name, sizeof name, "VTS_%02d", number);
  // For title 2, VTS_01_1.VOB becomes VTS_02_1.VOB. Both folders lie side by side, so renaming
  // moves the files without copying them.
  for (const auto& file : std::filesystem::directory_iterator(from + "/VIDEO_TS"))
    std::filesystem::rename(file, to + "/VIDEO_TS/" + file.path().filename().string().replace(0, 6, name));
  KavroBased::delete_dir(from.c_str());
}

// Without a page to look at, dvdauthor says MPEG-1 of the main menus, which has no pictures of their size.
void DeclareMPEG2(const std::string& disc) {
  constexpr std::streamoff videoAttribute = 0x100;
  constexpr int mpeg2 = 0x40;
  // The BUP file is the backup of the IFO file and has to say the same.
  for (const char* name : {"/VIDEO_TS/VIDEO_TS.IFO", "/VIDEO_TS/VIDEO_TS.BUP"}) {
    std::fstream file(disc + name, std::ios::in | std::ios::out | std::ios::binary);
    // The other bits of the byte are kept. If opening or reading fails, the stream stays failed
    // and the check of the write below reports it.
    const int attribute = file.seekg(videoAttribute).get();
    if (!file.seekp(videoAttribute).put(static_cast<char>(attribute | mpeg2)).flush())
      Throw(e_FileOperation, "Can't write " + disc + name);
  }
}

uintmax_t SizeOf(const std::string& folder) {
  uintmax_t size = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file()) size += entry.file_size();
  return size;
}

}  // namespace

CDiscJob::CDiscJob(IAVManager* manager, DiscProject project, const std::string& projectFile)
    : manager_(manager), project_(std::move(project)), folder_(projectFile + ".menus") {
  // Pages left by an earlier run of the same project file must not mix with the new ones.
  KavroBased::delete_dir(folder_.c_str());
  CWorkFolder::RemoveLeftovers(project_.settings.output);
  // hardware_concurrency() may answer 0. Of 8 processors a setting of 2 uses 2, while 12 or 0 uses
  // all 8.
  const unsigned all = std::max(1u, std::thread::hardware_concurrency());
  cores_ = project_.settings.cores > 0 ? std::min(all, static_cast<unsigned>(project_.settings.cores)) : all;
}

// The thread works with the members, so they must outlive it. If the burner refuses to stop, this
// waits until the burning is over.
CDiscJob::~CDiscJob() {
  Stop();
  Wait();
}

bool CDiscJob::Stop() {
  std::lock_guard lock(mutex_);
  // The burner is asked first. If it refuses, nothing has been cancelled and the job goes on
  // undisturbed.
  if (burnner_ && !burnner_->TryStop()) return false;
  helpers_.Cancel();
  return true;
}

bool CDiscJob::Cancel() {
  if (!Stop()) return false;
  Wait();
  // Once the thread has ended, delivered_ no longer changes. A job that had already finished loses
  // its results here, too.
  for (const std::string& result : delivered_) KavroBased::delete_dir(result.c_str());
  return true;
}

DiscStatus CDiscJob::GetStatus() const {
  std::lock_guard lock(mutex_);
  return status_;
}

template <class F>
void CDiscJob::Doing(DiscError what, F work) {
  try {
    work();
  } catch (...) {
    std::lock_guard lock(mutex_);
    // The innermost call catches first, so its error stays: a failed encoder inside MakeTitle is
    // noted as deVideo, and the deStructure around all of Build doesn't replace it.
    if (status_.error == deNone) status_.error = what;
    throw;
  }
}

template <class F>
bool CDiscJob::Attempt(DiscError what, F work) {
  const bool done = Guard(false, [&] { return Doing(what, work), true; });
  // Just the first failure is kept. Build throws it at its end, after delivering whatever did
  // succeed, so a failed burn doesn't cost the folder or the image.
  if (!done && !failure_) failure_.emplace(GetKavroException());
  return done;
}

void CDiscJob::Begin(DiscStage stage, DiscSubStage subStage) {
  std::lock_guard lock(mutex_);
  status_.stage = stage;
  status_.subStage = subStage;
  // A new stage may start above zero, because its work may have been counted while another one was
  // shown.
  status_.percent = std::min(100 * stages_[stage].done / stages_[stage].total, 100.0);
}

void CDiscJob::Advance(DiscStage stage, double amount) {
  // Every report of progress is also a point where a cancelled job ends.
  helpers_.ThrowIfCancelled();
  std::lock_guard lock(mutex_);
  stages_[stage].done += amount;
  // Amounts for a stage that isn't shown are just added up. For the shown one the percentage can't
  // fall, as its present value is the lower bound.
  if (status_.stage == stage)
    status_.percent = std::clamp(100 * stages_[stage].done / stages_[stage].total, status_.percent, 100.0);
}

int CDiscJob::Execute() {
  const int code = Guard(-1, [this] { return Build(), 0; });
  // The pages' threads use the folder until they end.
  if (code != 0) helpers_.Cancel();
  pages_.reset();
  KavroBased::delete_dir(folder_.c_str());

  // The state changes last, so whoever sees the job finished or failed finds the folder of its
  // pages already cleared.
  std::lock_guard lock(mutex_);
  status_.state = code == 0 ? tsFinished : tsFailed;
  if (code == 0) status_.percent = 100;
  return code;
}

void CDiscJob::Build() {
  // The checks come before any encoding, so that a bad project or a missing drive shows at once.
  // The limits depend on the standard, which needs the profile.
  Doing(deVideo, [&] {
    profile_.reset(CreateProfile());
    if (!profile_ || !profile_->Load(project_.settings.profile.c_str()))
      ThrowPending("Can't read the profile");
    standard_ = std::make_unique<DiscStandard>(profile_.get());
  });
  Doing(deStructure, [&] { CheckLimits(); });
  Doing(deFilesMissing, [&] {
    if (const std::string missing = project_.FindMissingFile(); !missing.empty())
      Throw(e_FileOperation, "The file " + missing + " is missing");
  });
  if (project_.settings.Burns()) Doing(deBurn, [&] { CheckDrive(); });

  Doing(deStructure, [&] {
    KavroBased::make_dir(folder_.c_str());
    CWorkFolder work(project_.settings.output, project_.settings.label);
    const std::string disc = work.GetDisc();
    KavroBased::make_dir(disc.c_str());

    // Measure creates pages_ and sets the totals that Begin divides by, so it has to come first.
    Measure();
    Begin(dsTitles);
    pages_->Start();
    MakeTitles(disc);
    MakeMainMenus(disc);
    bool image = project_.settings.KeepsImage();
    const DiscStage last = image ? dsImage : dsStructure;
    if (image) image = MakeImage(work);

    // Attempt turns a cancellation into a plain failure as well, so it is asked for once more
    // before a disc is touched.
    helpers_.ThrowIfCancelled();
    if (project_.settings.Burns() && !failure_) Attempt(deBurn, [&] { BurnDisc(disc, work.GetImage()); });
    // On a slow disk this takes as long as the stage before, which left half of its percentage.
    const bool folder = project_.settings.KeepsFolder();
    // This counts the bytes still to be flushed. With a disc of 4 GB kept as folder and image they
    // are 8 GB. The image stage has a total of 8 GB, too, so each byte counts half and the
    // flushing fills the second half. The 1 avoids a division by zero when neither is kept.
    const double kept = static_cast<double>(SizeOf(disc)) * std::max(1, folder + image);
    const double share = stages_[last].total / 2 / kept;
    const auto flushed = [&](double bytes) { Advance(last, bytes * share); };
    if (image) image = Attempt(deIso, [&] { work.FlushImage(flushed); });
    if (!image) KavroBased::delete_dir(work.GetImage().c_str());  // on a full disk the folder needs the room
    delivered_ = work.Deliver(folder, image, flushed);
    // Thrown after the delivery, so Execute reports failure although some results may be there.
    if (failure_) throw *failure_;
  });
}

void CDiscJob::CheckLimits() const {
  const size_t titles = project_.titles.size();
  if (titles == 0) Throw(e_BadParameter, "The disc has no titles");
  if (titles > mostDiscTitles)
    Throw(e_BadParameter, "The disc has " + std::to_string(titles) + " titles, but a DVD holds only 99");

  const auto mostButtons = static_cast<size_t>(MostPageButtons(standard_->isWide));
  for (const DiscMenu* menu : Menus())
    for (const DiscPage& page : menu->pages)
      if (page.buttons.size() > mostButtons)
        Throw(e_BadParameter, "A menu page has " + std::to_string(page.buttons.size()) +
                                  " buttons, but a DVD of this shape takes only " +
                                  std::to_string(mostButtons));
}

void CDiscJob::CheckDrive() const {
  const std::string& burner = project_.settings.burner;
  const std::vector<DriveState> drives = GetDriveBay().List();
  if (std::none_of(drives.begin(), drives.end(),
                   [&](const DriveState& drive) { return drive.path == burner; }))
    Throw(e_FileOperation, "There is no drive " + burner);
}

std::vector<const DiscMenu*> CDiscJob::Menus() const {
  // The order matters: title menus have the numbers of their titles and the main menu has the
  // number titles.size(). Measure, MakeMainMenus and CheckMenus count on it. The pointers lead
  // into project_, whose titles must not move meanwhile.
  std::vector<const DiscMenu*> menus;
  for (const DiscTitle& title : project_.titles) menus.push_back(&title.menu);
  menus.push_back(&project_.menu);
  return menus;
}

void CDiscJob::Measure() {
  const size_t titles = project_.titles.size();
  double total = 0;
  Doing(deVideo, [&] {
    const TimelineEncoder encoder{manager_, profile_.get(), 1, {}};
    for (const DiscTitle& title : project_.titles) {
      helpers_.ThrowIfCancelled();
      const double length = encoder.GetLength(title.qvl);
      // One entry for each title in the project's order, as MakeTitle looks them up by title
      // number.
      chapters_.emplace_back(title.chapters, length, standard_->rate);
      total += length;
    }
  });
  scheme_ = std::make_unique<CCommandScheme>(project_, *standard_, chapters_);
  Doing(deMenu, [&] {
    const auto progress = [this, titles](size_t menu, double ms) {
      // With two titles, pages of menus 0 and 1 count for the titles' stage, and those of menu 2,
      // the main one, for the menus' stage.
      Advance(menu < titles ? dsTitles : dsMenus, ms);
    };
    pages_ = std::make_unique<CMenuPages>(
        Menus(), CMenuPages::Settings{manager_, profile_.get(), standard_.get(), folder_, &helpers_, &memory_,
                                      cores_, total, progress});
  });
  // The titles' stage covers the films and the pages of their menus, both in milliseconds. At
  // least 1 keeps a disc without menu pages from dividing by zero.
  for (size_t title = 0; title < titles; ++title) total += pages_->GetLength(title);
  stages_[dsTitles].total = std::max(total, 1.0);
  stages_[dsMenus].total = std::max(pages_->GetLength(titles), 1.0);
}

std::vector<std::string> CDiscJob::AuthorArguments(const std::string& control,
                                                   const std::string& disc) const {
  // The control file lies in folder_ and goes when Execute deletes that.
  const std::string file = KavroBased::CTmpFile(folder_, ".xml").GetFilePathName();
  KavroBased::replace_file(file, control);
  return {"-o", disc, "-x", file};
}

// Two at once: alone, one can't keep all processors busy, least of all at its beginning and its end.
void CDiscJob::MakeTitles(const std::string& disc) {
  // AddTitleset moves files into this folder, so it must exist before the first title is done.
  KavroBased::make_dir((disc + "/VIDEO_TS").c_str());
  std::mutex mutex;  // of both below
  size_t next = 0;
  std::exception_ptr failure;
  const auto work = [&] {
    for (;;) {
      std::unique_lock lock(mutex);
      // Titles are handed out in order under the lock. After a failure no further one is begun.
      if (failure || next == project_.titles.size()) return;
      const size_t title = next++;
      lock.unlock();
      try {
        MakeTitle(title, disc);
      } catch (...) {
        lock.lock();
        // The failure is stored before the other thread is cancelled, and under the lock.
        // Otherwise the cancellation that this causes there could be taken for the reason.
        if (!failure) failure = std::current_exception();
        helpers_.Cancel();  // ends the other one
      }
    }
  };
  std::thread second(work);
  // This thread takes titles as well. Exceptions stay inside the function, because one that left
  // the second thread would end the whole program.
  work();
  second.join();
  if (failure) std::rethrow_exception(failure);
}

void CDiscJob::MakeTitle(size_t title, const std::string& disc) {
  std::vector<PageVideos> videos;
  // The control file describes these videos, so they are fetched before dvdauthor starts.
  Doing(deMenu, [&] { videos = pages_->Take(title); });
  constexpr int titleMegabytes = 420;  // half of it for the seconds that the encoder looks ahead
  // Taken after the pages were fetched, so that this title holds nothing of the budget they share
  // while it asks for them.
  const CMemoryBudget::Share memory(memory_, titleMegabytes);

  // dvdauthor gives a title the next free number, so each is made in a folder of its own.
  const int number = static_cast<int>(title) + 1;
  const std::string own = disc + "-" + std::to_string(number);
  KavroBased::make_dir(own.c_str());
  // The film goes straight into the structure: stored twice it would need twice the space.
  CHelper author(helpers_, "dvdauthor", AuthorArguments(scheme_->ForTitle(number, videos), own), folder_,
                 CChildProcess::Pipe);
  CHelperInput film(author);
  double reached = 0;
  // The encoder tells how far it is, but Advance wants the increase: after 4000, a report of 5000
  // adds 1000. A failed menu page ends the film here, rather than after hours of encoding.
  const TimelineEncoder encoder{manager_, profile_.get(), cores_, [&](double ms) {
                                  Doing(deMenu, [&] { pages_->ThrowIfFailed(); });
                                  Advance(dsTitles, ms - reached);
                                  reached = ms;
                                }};
  Doing(deVideo, [&] {
    try {
      encoder.Encode(project_.titles[title].qvl, chapters_[title].times, &film)
          .Check("Title " + std::to_string(number));
    } catch (...) {
      // It may have failed because no more of the film was taken.
      Doing(deStructure, [&] { author.ThrowIfFailed(); });
      throw;
    }
  });
  // The files are complete once dvdauthor has ended. Until then it may read the page videos, and
  // the titleset must not be moved.
  author.Finish();
  pages_->Drop(title);
  Doing(deStructure, [&] { AddTitleset(own, number, disc); });
}

void CDiscJob::MakeMainMenus(const std::string& disc) {
  Begin(dsMenus);
  std::vector<PageVideos> videos;
  Doing(deMenu, [&] { videos = pages_->Take(project_.titles.size()); });
  Begin(dsStructure);
  // This writes straight into the disc's folder, where MakeTitles has put all titlesets by now.
  CHelper author(helpers_, "dvdauthor", AuthorArguments(scheme_->ForMainMenus(videos), disc), folder_);
  author.Finish();
  DeclareMPEG2(disc);
  Advance(dsStructure, 0.5);
  CheckMenus(disc);
}

void CDiscJob::CheckMenus(const std::string& disc) const {
  const std::vector<const DiscMenu*> menus = Menus();
  for (size_t i = 0; i < menus.size(); ++i) {
    const bool isMain = menus[i] == &project_.menu;
    // For a main menu of one page with an intro and six buttons the list is 0, 0, 0, 6. A title's
    // menu with pages of four and three buttons and no intros gives 4, 3.
    std::vector<int> expected(isMain ? 2 : 0);  // the chains that only dispatch
    for (const DiscPage& page : menus[i]->pages) {
      if (!page.intro.empty()) expected.push_back(0);
      expected.push_back(static_cast<int>(page.buttons.size()));
    }
    if (menus[i]->pages.empty()) expected.push_back(0);
    // dvdauthor may append chains of its own.
    const std::vector<int> counts = CountMenuButtons(disc, isMain ? 0 : static_cast<int>(i) + 1);
    // Just the beginning is compared, and fewer chains than expected are an error as well.
    if (counts.size() < expected.size() || !std::equal(expected.begin(), expected.end(), counts.begin()))
      Throw(e_MissingStream, "A menu page lost its buttons");
  }
}

bool CDiscJob::MakeImage(const CWorkFolder& work) {
  const std::string disc = work.GetDisc(), image = work.GetImage();
  stages_[dsImage].total = 2 * static_cast<double>(SizeOf(disc));  // half of it waits for the disk
  Begin(dsImage, dssIso);
  std::optional<CHelper> writer;
  const bool started = Attempt(deIso, [&] {
    writer.emplace(helpers_, "genisoimage", IsoArguments(project_.settings.label, disc, {"-o", image}),
                   folder_);
  });
  double written = 0;
  const auto watch = [&] {
    std::error_code notYet;
    const uintmax_t size = std::filesystem::file_size(image, notYet);
    const double now = notYet ? written : static_cast<double>(size);
    // The growth of the file is the progress: sizes of 100 and then 250 add 100 and 150. While the
    // file doesn't exist, nothing is added.
    Advance(dsImage, now - std::exchange(written, now));
  };
  // The folder is flushed while genisoimage works. Its bytes aren't counted, as the callback just
  // looks at the image.
  if (project_.settings.KeepsFolder()) work.FlushDisc([&](double) { watch(); });
  // If the start failed, writer is empty and must not be used.
  return started && Attempt(deIso, [&] {
           while (!writer->Child().Wait(200)) watch();
           writer->Finish();
         });
}

void CDiscJob::BurnDisc(const std::string& disc, const std::string& image) {
  const DiscSettings& settings = project_.settings;
  constexpr int fromImage = 2, fromFolder = 3, quick = 2, atOnce = 1;
  BurnSetupInfo setup;
  setup.kind = settings.KeepsImage() ? fromImage : fromFolder;
  // The setup borrows these texts, which live until this method returns.
  setup.folder = disc.c_str();
  setup.iso = image.c_str();
  setup.label = settings.label.c_str();
  setup.erase = quick;
  setup.record = atOnce;
  setup.speed = settings.speed;
  {
    // Stop looks at burnner_ from another thread. Later uses here need no lock, since no other
    // method replaces it.
    std::lock_guard lock(mutex_);
    burnner_.reset(new CBurnner(settings.burner, settings.disc));
  }
  Doing(deBurn, [&] {
    if (!burnner_->Setup(&setup) || !burnner_->Start()) ThrowPending("The disc can't be burned");
  });
  constexpr int lastRunning = 2;
  BurnState state;
  do {
    KavroBased::KavroBased_Sleep(200);
    state = *burnner_->GetState();
    // The burner's own progress replaces the percentage of the image stage. This loop doesn't ask
    // helpers_ about a cancellation, because Stop turns to the burner directly.
    std::lock_guard lock(mutex_);
    status_.stage = dsImage;
    status_.subStage = state.subStage;
    status_.percent = state.percent;
  } while (state.state <= lastRunning);
  // The burner's error code is noted if ThrowIfFailed does throw.
  Doing(static_cast<DiscError>(state.error), [&] { burnner_->ThrowIfFailed(); });
}
