/*
 * Worker threads encode the pages in order, outside the mutex, and store the resulting file names
 * under it. Take raises wanted_, which lets them go further ahead, and waits for the pages of one
 * menu. The list of pages, their lengths and the profiles are settled in the constructor, so
 * workers read them without the lock. The first failure is kept, stops further pages and comes out
 * of Take and ThrowIfFailed.
 */
#include "disc/author/CMenuPages.h"

#include <algorithm>
#include <filesystem>

#include "KavroBased/CFileStream.h"
#include "KavroBased/Files.h"
#include "disc/author/Highlights.h"

using KavroBased::CChildProcess;
using KavroBased::CFileStream;

namespace {

constexpr double mostBytes = 1e9;  // of one menu domain: players take a single file, below 1 GiB
constexpr double muxing = 1.03;    // bytes in the file for each one encoded
constexpr size_t ahead = 16;       // pages that may lie ready before they are wanted
constexpr int few = 3;
constexpr int pageMegabytes = 80, filmMegabytes = 60;

// A main page has a film too, which is no button.
int CountFilms(const DiscPage& page) {
  const auto windows = std::ranges::count_if(page.buttons, &DiscButton::ShowsFilm);
  return std::max(static_cast<int>(windows), 1);
}

}  // namespace

CMenuPages::CMenuPages(const std::vector<const DiscMenu*>& menus, Settings settings)
    : settings_(std::move(settings)) {
  const TimelineEncoder encoder{settings_.manager, settings_.profile, 1, {}};
  for (const DiscMenu* menu : menus) {
    double length = 0;
    for (const DiscPage& page : menu->pages) {
      const double own =
          encoder.GetLength(page.loop) + (page.intro.empty() ? 0 : encoder.GetLength(page.intro));
      pages_.push_back({&page, lengths_.size(), own, {}});
      length += own;
    }
    lengths_.push_back(length);

    profiles_.emplace_back(settings_.profile->Clone());
    IVideoParam* video = profiles_.back()->GetVideoParam();
    const int sound = profiles_.back()->GetAudioParam()->GetBitRate() / 1000;
    // Bits per millisecond are kbit/s: a menu of 1,000,000 ms may have 1e9 * 8 / 1.03 / 1e6, about
    // 7767, less the sound. An empty menu counts as 1 ms, so nothing is divided by zero.
    const double fitting = mostBytes * 8 / muxing / std::max(length, 1.0) - sound;  // kbit/s
    if (fitting < video->GetBitRate()) video->SetBitRate(static_cast<int>(fitting));
  }
}

CMenuPages::~CMenuPages() {
  {
    std::lock_guard lock(mutex_);
    // Workers begin no further page but finish the one at hand. They need the mutex to store it,
    // so the joins come after its release.
    next_ = pages_.size();
    changed_.notify_all();
  }
  for (std::thread& thread : threads_) thread.join();
}

void CMenuPages::Start() {
  for (size_t i = 0; i < std::min<size_t>(settings_.threads, pages_.size()); ++i)
    threads_.emplace_back([this] { Work(); });
}

void CMenuPages::Work() {
  std::unique_lock lock(mutex_);
  for (;;) {
    // Before the first Take, the pages with index 0 to 15 may begin; once wanted_ is 5, those up
    // to 20.
    changed_.wait(lock, [this] { return next_ >= pages_.size() || next_ < wanted_ + ahead; });
    if (next_ >= pages_.size()) return;
    const size_t number = next_++;
    Page& page = pages_[number];
    lock.unlock();
    PageVideos videos;
    std::exception_ptr failure;
    try {
      videos = Encode(page, "page" + std::to_string(number + 1));
    } catch (...) {
      failure = std::current_exception();
    }
    lock.lock();
    page.videos = std::move(videos);
    page.ready = true;
    // Ends the other workers too, as soon as their current page is done.
    if (failure) next_ = pages_.size();
    if (failure && !failure_) failure_ = failure;
    changed_.notify_all();
  }
}

void CMenuPages::ThrowIfFailed() {
  std::lock_guard lock(mutex_);
  if (failure_) std::rethrow_exception(failure_);
}

std::vector<PageVideos> CMenuPages::Take(size_t menu) {
  std::vector<PageVideos> videos;
  std::unique_lock lock(mutex_);
  for (size_t i = 0; i < pages_.size(); ++i)
    if (pages_[i].menu == menu) wanted_ = std::max(wanted_, i + 1);
  changed_.notify_all();
  for (Page& page : pages_) {
    if (page.menu != menu) continue;
    // A failure of any page, even of another menu, must end the wait, because pages not yet begun
    // will never become ready.
    changed_.wait(lock, [&] { return page.ready || failure_; });
    if (failure_) std::rethrow_exception(failure_);
    videos.push_back(page.videos);
  }
  return videos;
}

// Call it after Take for the same menu: only then are the names settled, and they are read here
// without the lock.
void CMenuPages::Drop(size_t menu) {
  std::error_code ignored;
  for (const Page& page : pages_)
    if (page.menu == menu)
      for (const std::string& file : {page.videos.intro, page.videos.loop})
        if (!file.empty()) std::filesystem::remove(settings_.folder + "/" + file, ignored);
}

// One processor makes a page in the time that all take for a title some seven times as long.
bool CMenuPages::IsUrgent(const Page& page) const {
  // Pages of every menu but the last are urgent. In the last, with titles of 100,000 ms, a page of
  // 15,000 ms is urgent (105,000) and one of 14,000 ms isn't (98,000).
  return page.menu + 1 < lengths_.size() || settings_.titles < 7 * page.length;
}

PageVideos CMenuPages::Encode(const Page& page, const std::string& name) {
  double reached = 0;
  // Where there are many pages or films, or time enough, each has a processor of its own: that takes less
  // memory and less work.
  const int films = CountFilms(*page.page);
  const unsigned threads = pages_.size() <= few && films < few && IsUrgent(page) ? 2 : 1;
  // One film on two threads asks for 80 + 1 * 60 * 2 = 200 megabytes, held until intro and loop
  // are both made.
  const CMemoryBudget::Share memory(*settings_.memory,
                                    pageMegabytes + films * filmMegabytes * static_cast<int>(threads));
  // The wait for memory doesn't notice a cancellation, so it is looked for here.
  settings_.helpers->ThrowIfCancelled();
  const TimelineEncoder encoder{settings_.manager, profiles_[page.menu].get(), threads,
                                [&](double ms) {
                                  settings_.helpers->ThrowIfCancelled();
                                  settings_.progress(page.menu, ms - reached);
                                  reached = ms;
                                },
                                true};
  PageVideos videos;
  if (!page.page->intro.empty()) {
    videos.intro = name + "-intro.mpg";
    CFileStream file(settings_.folder + "/" + videos.intro, CFileStream::Create);
    encoder.Encode(page.page->intro, {0}, &file);
    // The loop is encoded by a call of its own, whose time starts at 0 again.
    reached = 0;
  }
  videos.loop = name + "-loop.mpg";
  EncodeLoop(*page.page, name, encoder);
  return videos;
}

// Each subpicture stream is added by a spumux of its own; the last of them writes the file.
void CMenuPages::EncodeLoop(const DiscPage& page, const std::string& name, const TimelineEncoder& encoder) {
  const std::string& folder = settings_.folder;
  const std::string path = folder + "/" + name + "-loop.mpg";
  const std::vector<std::string> controls = WriteHighlights(page, *settings_.standard, folder, name);
  if (controls.empty()) {
    CFileStream file(path, CFileStream::Create);
    encoder.Encode(page.loop, {0}, &file);
    return;
  }

  const int file = KavroBased::file_create(path);
  std::vector<std::unique_ptr<CHelper>> chain;  // the one that gets the film stands last
  // Built from the end backwards: of three streams, 2 writes the file, 1 writes into 2, and 0 into
  // 1 and receives the film.
  for (size_t stream = controls.size(); stream-- > 0;) {
    const std::vector<std::string> arguments{"-m", "dvd", "-s", std::to_string(stream), controls[stream]};
    const int next = chain.empty() ? file : chain.back()->Child().In();
    chain.push_back(std::make_unique<CHelper>(*settings_.helpers, "spumux", arguments, folder,
                                              CChildProcess::Pipe, next));
    // The new helper now has this pipe as its output. A copy left open here would keep the older
    // helper waiting for the end of its input.
    if (chain.size() > 1) chain[chain.size() - 2]->Child().CloseIn();
  }
  KavroBased::file_close(file);
  CHelperInput input(*chain.back());
  try {
    encoder.Encode(page.loop, {0}, &input);
  } catch (...) {
    // A helper that died can be what made the encoder fail, so its own failure goes before the
    // encoder's exception.
    for (const auto& helper : chain) helper->ThrowIfFailed();
    throw;
  }
  // In the direction of the film: each helper that ends closes the input of the next one.
  for (; !chain.empty(); chain.pop_back()) chain.back()->Finish();
}
