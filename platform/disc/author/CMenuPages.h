#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

#include "disc/author/CMemoryBudget.h"
#include "disc/author/CommandScheme.h"
#include "disc/author/Helpers.h"
#include "disc/author/TimelineEncoder.h"
#include "platform/Owned.h"

// Encodes the pages of several menu domains, with their highlights, into a folder. Each page is drawn on one
// thread, so several are made at once, and ahead of the need for them.
class CMenuPages {
 public:
  struct Settings {
    AVBased::IAVManager* manager = nullptr;
    IProfile* profile = nullptr;
    const DiscStandard* standard = nullptr;
    std::string folder;
    CHelpers* helpers = nullptr;  // cancelling them ends the work here too
    CMemoryBudget* memory = nullptr;
    unsigned threads = 1;
    double titles = 0;  // ms of film that are encoded before the last menu is taken
    std::function<void(size_t menu, double ms)> progress;  // film time made; from any thread
  };

  // menus: in the order in which they will be taken; they outlive this object. Work begins with Start.
  CMenuPages(const std::vector<const DiscMenu*>& menus, Settings settings);
  ~CMenuPages();  // with cancelled helpers this takes only moments

  double GetLength(size_t menu) const { return lengths_[menu]; }  // ms of all its pages
  void Start();
  std::vector<PageVideos> Take(size_t menu);  // waits; throws what a page failed with
  void Drop(size_t menu);                     // its files are no longer needed
  void ThrowIfFailed();

 private:
  struct Page {
    const DiscPage* page;
    size_t menu;
    double length;  // ms
    PageVideos videos;
    bool ready = false;
  };

  void Work();
  bool IsUrgent(const Page& page) const;
  PageVideos Encode(const Page& page, const std::string& name);
  void EncodeLoop(const DiscPage& page, const std::string& name, const TimelineEncoder& encoder);

  const Settings settings_;
  std::vector<Owned<IProfile>> profiles_;  // of each menu
  std::vector<double> lengths_;
  std::vector<Page> pages_;
  std::vector<std::thread> threads_;
  std::mutex mutex_;  // of all below, and of the pages' results
  std::condition_variable changed_;
  size_t next_ = 0, wanted_ = 0;  // pages begun; pages that were asked for
  std::exception_ptr failure_;
};
