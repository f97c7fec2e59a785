#pragma once

#include <string>
#include <vector>

#include "disc/author/Chapters.h"
#include "disc/author/DiscStandard.h"
#include "disc/project/DiscProject.h"

// An encoded menu page, by file names in the folder that dvdauthor runs in.
struct PageVideos {
  std::string intro, loop;  // the intro may be empty
};

// How a disc hangs together: what plays first, where a button leads, what follows a title, as control files
// for dvdauthor.
//
// Every title is a titleset of its own, with its chapter pages as that set's menus. The main menus begin with
// two program chains without pictures: whoever sets g0 and jumps to the first one gets title g0, or the main
// page for 0. Titles end this way, since they can't name each other.
class CCommandScheme {
 public:
  // All must outlive the scheme. chapters: one for each title.
  CCommandScheme(const DiscProject& project, const DiscStandard& standard,
                 const std::vector<DiscChapters>& chapters)
      : project_(project), standard_(standard), chapters_(chapters) {}

  // The title's film is read from dvdauthor's standard input. title: from 1.
  std::string ForTitle(int title, const std::vector<PageVideos>& pages) const;
  std::string ForMainMenus(const std::vector<PageVideos>& pages) const;  // once all titles stand

 private:
  int TitleCount() const { return static_cast<int>(project_.titles.size()); }
  bool HasMenus() const { return !project_.menu.pages.empty(); }
  int NextTitle(int title) const;
  std::string Command(const DiscButton& button, int ownTitle) const;
  std::string Pages(const DiscMenu& menu, const std::vector<PageVideos>& videos, int ownTitle) const;
  std::string MenuStreams() const;

  const DiscProject& project_;
  const DiscStandard& standard_;
  const std::vector<DiscChapters>& chapters_;
};
