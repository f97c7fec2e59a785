/*
 * Builds a DVD from a project: it checks the project, measures the titles, encodes each title and
 * its chapter pages, then the main menus, reads the menus back, writes an ISO image if one is
 * wanted and delivers the result. Pages are encoded to files in a folder beside the project, while
 * films are piped into dvdauthor. The member doing_ says what is being worked on and must be set
 * before a step that can throw, because Execute reports it as the error. Progress passes through
 * Advance, which also stops the work once it is cancelled.
 */
#include "disc/build/CDiscJob.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <thread>

#include "KavroBased/CFileStream.h"
#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"
#include "disc/build/CWorkFolder.h"
#include "disc/build/Highlights.h"
#include "disc/build/MenuCheck.h"
#include "disc/build/MissingFiles.h"

using namespace AVBased;
using KavroBased::CChildProcess;

namespace {

constexpr int mostTitles = 99;
constexpr double mostMenuBytes = 1e9;  // of one menu domain: players take a single file, below 1 GiB
constexpr double muxing = 1.03;        // bytes in the file for each one encoded

std::string VolumeLabel(std::string label) {
  constexpr size_t longest = 32;
  if (label.size() <= longest) return label.empty() ? "DVD" : label;
  // If a two-byte character takes bytes 31 and 32, the cut moves from 32 back to 31 and drops it
  // whole.
  size_t end = longest;
  while (end > 0 && (static_cast<unsigned char>(label[end]) & 0xC0) == 0x80) --end;  // not inside a character
  label.resize(end);
  return label;
}

uintmax_t SizeOf(const std::string& folder) {
  uintmax_t size = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file()) size += entry.file_size();
  return size;
}

// Runs all of them on several threads and throws what failed first.
void RunTogether(size_t count, size_t threads, const std::function<void(size_t)>& run) {
  // The threads draw their next index from this counter, so each item is run by one of them.
  std::atomic<size_t> next = 0;
  std::exception_ptr failure;
  std::mutex mutex;
  const auto work = [&] {
    for (size_t i; (i = next++) < count;) {
      try {
        run(i);
      } catch (...) {
        std::lock_guard lock(mutex);
        if (!failure) failure = std::current_exception();
        // Lets the threads draw nothing more; items that have begun still run to their end.
        next = count;
      }
    }
  };
  std::vector<std::thread> workers;
  // Starts at 1 because the calling thread works too: five items on three threads need two
  // workers. All are joined before the failure is thrown, since they use the locals of this
  // function.
  for (size_t i = 1; i < std::min(count, threads); ++i) workers.emplace_back(work);
  work();
  for (std::thread& worker : workers) worker.join();
  if (failure) std::rethrow_exception(failure);
}

}  // namespace

CDiscJob::CDiscJob(IAVManager* manager, DiscProject project, const std::string& projectFile)
    : manager_(manager), project_(std::move(project)), folder_(projectFile + ".menus") {
  // An earlier run that was broken off may have left its files behind.
  KavroBased::delete_dir(folder_.c_str());
  CWorkFolder::RemoveLeftovers(project_.settings.output);
  // hardware_concurrency may return 0 when it doesn't know. With 8 cores, a setting of 16 gives 8,
  // and 0 gives all 8.
  const unsigned all = std::max(1u, std::thread::hardware_concurrency());
  cores_ = project_.settings.cores > 0 ? std::min(all, static_cast<unsigned>(project_.settings.cores)) : all;
}

CDiscJob::~CDiscJob() {
  // The job's thread uses the members, so it must have ended before they are destroyed.
  Cancel();
  Wait();
}

DiscStatus CDiscJob::GetStatus() const {
  std::lock_guard lock(mutex_);
  return status_;
}

void CDiscJob::Begin(DiscStage stage, double total, DiscSubStage subStage) {
  std::lock_guard lock(mutex_);
  status_.stage = stage;
  status_.subStage = subStage;
  status_.percent = 0;
  done_ = 0;
  // At least 1, because Advance divides by it.
  total_ = std::max(total, 1.0);
}

void CDiscJob::Advance(double amount) {
  // Makes each progress report a place where the job can stop: the exception passes through the
  // encoder and ends it.
  helpers_.ThrowIfCancelled();
  std::lock_guard lock(mutex_);
  done_ += amount;
  // Within a stage the percentage doesn't fall, even if amount is negative, and it stops at 100
  // when more is done than was estimated.
  status_.percent = std::clamp(100 * done_ / total_, status_.percent, 100.0);
}

int CDiscJob::Execute() {
  const int code = Guard(-1, [this] {
    try {
      Build();
    } catch (...) {
      // The folder goes before the state is set, so whoever sees the job finished or failed finds
      // it already removed.
      KavroBased::delete_dir(folder_.c_str());
      throw;
    }
    KavroBased::delete_dir(folder_.c_str());
    return 0;
  });
  std::lock_guard lock(mutex_);
  status_.state = code == 0 ? tsFinished : tsFailed;
  if (code == 0)
    status_.percent = 100;
  else
    status_.error = doing_;
  return code;
}

void CDiscJob::Build() {
  CheckProject();
  KavroBased::make_dir(folder_.c_str());
  doing_ = deStructure;
  CWorkFolder work(project_.settings.output, project_.settings.label);
  const std::string disc = work.GetDisc();
  KavroBased::make_dir(disc.c_str());

  MeasureTitles();
  // The scheme keeps references to these members, so they must stay in place while it is used, and
  // chapters_ must be filled before ForTitle reads it.
  scheme_ = std::make_unique<CCommandScheme>(project_, *standard_, chapters_);
  double total = 0;
  // This stage is measured in milliseconds of film and of chapter pages; the main menus have a
  // stage of their own.
  for (size_t i = 0; i < lengths_.size(); ++i) total += lengths_[i] + LengthOf(project_.titles[i].menu);
  Begin(dsTitles, total);
  // In order, since dvdauthor adds one titleset to the folder with each run and buttons name
  // titles by number. The main menus refer to them and come after.
  for (int title = 1; title <= static_cast<int>(project_.titles.size()); ++title) MakeTitle(title, disc);
  MakeMainMenus(disc);
  CheckMenus(disc);
  if (project_.settings.KeepsImage()) MakeImage(disc, work.GetImage());

  // The last chance to stop before the result is delivered.
  helpers_.ThrowIfCancelled();
  doing_ = project_.settings.KeepsImage() ? deIso : deStructure;
  work.Deliver(project_.settings.KeepsFolder(), project_.settings.KeepsImage());
}

void CDiscJob::CheckProject() {
  doing_ = deBurn;
  if (project_.settings.Burns())
    Throw(e_NotOffered, "Burning is not offered yet; make a folder or an ISO image");

  doing_ = deVideo;
  profile_.reset(CreateProfile());
  if (!profile_ || !profile_->Load(project_.settings.profile.c_str())) ThrowPending("Can't read the profile");
  standard_ = std::make_unique<DiscStandard>(profile_.get());

  doing_ = deStructure;
  const size_t titles = project_.titles.size();
  if (titles == 0) Throw(e_BadParameter, "The disc has no titles");
  if (titles > mostTitles)
    Throw(e_BadParameter, "The disc has " + std::to_string(titles) + " titles, but a DVD holds only 99");

  std::vector<const DiscMenu*> menus{&project_.menu};
  for (const DiscTitle& title : project_.titles) menus.push_back(&title.menu);
  // A wide page stores its buttons twice in a table of 36, once for each way of showing it, so
  // half as many fit.
  const size_t mostButtons = standard_->isWide ? 18 : 36;
  std::vector<std::string> timelines;
  for (const DiscTitle& title : project_.titles) timelines.push_back(title.qvl);
  for (const DiscMenu* menu : menus)
    for (const DiscPage& page : menu->pages) {
      if (page.buttons.size() > mostButtons)
        Throw(e_BadParameter, "A menu page has " + std::to_string(page.buttons.size()) +
                                  " buttons, but a DVD of this shape takes only " +
                                  std::to_string(mostButtons));
      timelines.push_back(page.intro);
      timelines.push_back(page.loop);
    }

  doing_ = deFilesMissing;
  for (const std::string& timeline : timelines)
    if (const std::string missing = FindMissingFile(timeline); !missing.empty())
      Throw(e_FileOperation, "The file " + missing + " is missing");
}

void CDiscJob::MeasureTitles() {
  doing_ = deVideo;
  // The empty progress function is no danger to GetLength, which doesn't call it; Encode would.
  const TimelineEncoder encoder{manager_, profile_.get(), 1, {}};
  for (const DiscTitle& title : project_.titles) {
    helpers_.ThrowIfCancelled();
    lengths_.push_back(encoder.GetLength(title.qvl));
    // One entry per title in the project's order: title n is found at n - 1, here and in the
    // scheme.
    chapters_.emplace_back(title.chapters, lengths_.back(), standard_->rate);
  }
}

double CDiscJob::LengthOf(const DiscMenu& menu) const {
  const TimelineEncoder encoder{manager_, profile_.get(), 1, {}};
  double length = 0;
  for (const DiscPage& page : menu.pages)
    length += encoder.GetLength(page.loop) + (page.intro.empty() ? 0 : encoder.GetLength(page.intro));
  return length;
}

std::vector<std::string> CDiscJob::AuthorArguments(const std::string& control, const std::string& disc) {
  const std::string file = KavroBased::CTmpFile(folder_, ".xml").GetFilePathName();
  // The file lies in the work folder, where the helper runs too, so the control text can name the
  // page videos without a path.
  KavroBased::replace_file(file, control);
  return {"-o", disc, "-x", file};
}

void CDiscJob::MakeTitle(int title, const std::string& disc) {
  const size_t index = static_cast<size_t>(title) - 1;
  // Before dvdauthor starts, since its control file names the finished pages.
  const std::vector<PageVideos> pages =
      EncodePages(project_.titles[index].menu, "title" + std::to_string(title));

  // The film goes straight into the structure: stored twice it would need twice the space.
  doing_ = deVideo;
  CHelper author(helpers_, "dvdauthor", AuthorArguments(scheme_->ForTitle(title, pages), disc), folder_,
                 CChildProcess::Pipe);
  CHelperInput film(author);
  double reached = 0;
  // The encoder reports the time reached, Advance wants what was added: after 1000, a report of
  // 1040 counts as 40.
  const TimelineEncoder encoder{manager_, profile_.get(), cores_, [&](double ms) {
                                  Advance(ms - reached);
                                  reached = ms;
                                }};
  try {
    encoder.Encode(project_.titles[index].qvl, chapters_[index].times, &film);
  } catch (...) {
    if (!author.HasFailed()) throw;
    doing_ = deStructure;  // it took no more of the film
    author.Finish();
  }
  doing_ = deStructure;
  // Closing the input is what tells dvdauthor that the film is complete; the titleset stands when
  // it has ended.
  author.Finish();
}

void CDiscJob::MakeMainMenus(const std::string& disc) {
  Begin(dsMenus, LengthOf(project_.menu));
  const std::vector<PageVideos> pages = EncodePages(project_.menu, "main");
  doing_ = deStructure;
  // Two steps: writing the main menus here and reading the menus back in CheckMenus.
  Begin(dsStructure, 2);
  CHelper author(helpers_, "dvdauthor", AuthorArguments(scheme_->ForMainMenus(pages), disc), folder_);
  author.Finish();
  Advance(1);
}

std::vector<PageVideos> CDiscJob::EncodePages(const DiscMenu& menu, const std::string& name) {
  if (menu.pages.empty()) return {};
  doing_ = deMenu;
  // A copy, so that the lower bit rate for menus doesn't touch the films.
  const Owned<IProfile> profile(profile_->Clone());
  IVideoParam* video = profile->GetVideoParam();
  // Bits per millisecond are kbit/s. Pages of 1000000 ms together may take 8e9 / 1.03 / 1e6, about
  // 7766 kbit/s, from which the sound is taken off. The profile's own rate stays the upper limit.
  const double fitting = mostMenuBytes * 8 / muxing / std::max(LengthOf(menu), 1.0);  // kbit/s
  video->SetBitRate(std::min(video->GetBitRate(),
                             static_cast<int>(fitting) - profile->GetAudioParam()->GetBitRate() / 1000));

  // A page is drawn on one thread, so several are drawn at once.
  std::vector<PageVideos> videos(menu.pages.size());
  // Each page gets two encoding threads, so half as many pages as cores run together: four on
  // eight cores. The vector has its full size beforehand and each run fills its own element, so it
  // needs no lock.
  RunTogether(videos.size(), std::max(1u, cores_ / 2), [&](size_t i) {
    const TimelineEncoder encoder{manager_, profile.get(), 2, {}};
    videos[i] = EncodePage(menu.pages[i], name + "-" + std::to_string(i + 1), encoder);
  });
  return videos;
}

PageVideos CDiscJob::EncodePage(const DiscPage& page, const std::string& name, const TimelineEncoder& with) {
  // Each page takes its own copy, because progress is bound to the local reached, and other pages
  // run at the same time.
  TimelineEncoder encoder = with;
  double reached = 0;
  encoder.progress = [&](double ms) {
    Advance(ms - reached);
    reached = ms;
  };
  PageVideos videos;
  if (!page.intro.empty()) {
    videos.intro = name + "-intro.mpg";
    KavroBased::CFileStream file(folder_ + "/" + videos.intro, KavroBased::CFileStream::Create);
    encoder.Encode(page.intro, {0}, &file);
    // The loop's time starts at 0 again; without this its first report would take the intro's
    // length off the progress.
    reached = 0;
  }
  videos.loop = name + "-loop.mpg";
  const std::string path = folder_ + "/" + videos.loop;
  const std::vector<std::string> highlights = WriteHighlights(page, *standard_, folder_, name);
  // Without highlights there is nothing to add, and the encoder writes the file itself.
  if (highlights.empty()) {
    KavroBased::CFileStream file(path, KavroBased::CFileStream::Create);
    encoder.Encode(page.loop, {0}, &file);
    return videos;
  }

  // Each subpicture stream is added by a spumux of its own; the last of them writes the file.
  const int file = KavroBased::file_create(path);
  std::vector<std::unique_ptr<CHelper>> chain;
  // Built from the end: with two streams, the spumux for stream 1 starts first and writes the
  // file, then the one for stream 0 writes into its input. The film enters at chain.back().
  for (size_t stream = highlights.size(); stream-- > 0;) {
    const int next = chain.empty() ? file : chain.back()->Child().In();
    chain.push_back(std::make_unique<CHelper>(
        helpers_, "spumux",
        std::vector<std::string>{"-m", "dvd", "-s", std::to_string(stream), highlights[stream]}, folder_,
        CChildProcess::Pipe, next));
    // The spumux just started has this pipe as its output. If it stayed open here as well, the one
    // reading it would wait forever for its end.
    if (chain.size() > 1) chain[chain.size() - 2]->Child().CloseIn();
  }
  KavroBased::file_close(file);
  CHelperInput input(*chain.back());
  encoder.Encode(page.loop, {0}, &input);
  // Finishes in the direction of the data: when the first has ended, the next gets the rest and
  // the end of its input.
  while (!chain.empty()) {
    chain.back()->Finish();
    chain.pop_back();
  }
  return videos;
}

void CDiscJob::CheckMenus(const std::string& disc) {
  const auto check = [&](const DiscMenu& menu, int titleset) {
    // Mirrors the chains that CCommandScheme writes and must change with them. A main menu of one
    // page with an intro and 4 buttons and one page with 2 gives 0, 0, 0, 4, 2.
    std::vector<int> expected(titleset == 0 ? 2 : 0);  // the chains that only dispatch
    for (const DiscPage& page : menu.pages) {
      if (!page.intro.empty()) expected.push_back(0);
      expected.push_back(static_cast<int>(page.buttons.size()));
    }
    // Without pages there is still one chain, which only jumps on.
    if (menu.pages.empty()) expected.push_back(0);
    // dvdauthor may append chains of its own.
    const std::vector<int> counts = CountMenuButtons(disc, titleset);
    if (counts.size() < expected.size() || !std::equal(expected.begin(), expected.end(), counts.begin()))
      Throw(e_MissingStream, "A menu page lost its buttons");
  };
  check(project_.menu, 0);
  for (size_t i = 0; i < project_.titles.size(); ++i) check(project_.titles[i].menu, static_cast<int>(i) + 1);
  // The second of the two steps that MakeMainMenus announced.
  Advance(1);
}

void CDiscJob::MakeImage(const std::string& disc, const std::string& image) {
  doing_ = deIso;
  // The image is about as large as the folder, so the size it has reached serves as progress.
  Begin(dsImage, static_cast<double>(SizeOf(disc)), dssIso);
  CHelper writer(helpers_, "genisoimage",
                 {"-quiet", "-dvd-video", "-input-charset", "utf-8", "-V",
                  VolumeLabel(project_.settings.label), "-o", image, disc},
                 folder_);
  // Looks at the file every 200 ms until the program ends. Until the image exists its size can't
  // be read, and the round is skipped.
  for (double written = 0; !writer.Child().Wait(200);) {
    std::error_code notYet;
    const uintmax_t size = std::filesystem::file_size(image, notYet);
    if (notYet) continue;
    Advance(static_cast<double>(size) - written);
    written = static_cast<double>(size);
  }
  // Wait has only told that the program ended; this throws if it failed.
  writer.Finish();
}
