#pragma once

#include <deque>
#include <string>
#include <vector>

#include "platform/ButtonLinks.h"
#include "platform/IDVDCreator.h"

// What a disc shall hold. Each record is filled by the program through its setter interface, stands in the
// project file as an element of the same name, and is read by the worker that builds the disc.
// Titles, pages, buttons and chapters are numbered from 1 in their order here.

struct DiscButton final : AVBased::ISetDiscButton, ButtonPlace {
  void SetRect(int l, int t, int r, int b) override;
  void SetAction(int newCode, int newTitle, int, int, int newMenu, int newChapter) override;
  bool ShowsFilm() const;  // the title or the chapter that it leads to

  int code = 0;                          // DiscAction
  int title = 0, menu = 0, chapter = 0;  // what it names; 0: nothing
};

enum DiscAction {
  daPlay = 0,
  daRemarks = 1,
  daPlayTitle = 2,
  daPlayChapter = 3,
  daScenes = 4,
  daChapterPages = 5,
  daPreviousPage = 6,
  daNextPage = 7,
  daUp = 8,
  daFirstPage = 9,
};

struct DiscPage final : AVBased::ISetDiscMenuPGC {
  AVBased::ISetDiscButton* AddButton() override { return &buttons.emplace_back(); }
  void SetMenuVideos(const char* newIntro, const char* newLoop) override;
  void SetHighlightPictures(const char* newNormal, const char* newHover, const char* newDown, int, int,
                            double) override;

  std::string intro, loop;          // timelines; the intro may be empty
  std::string normal, hover, down;  // pictures of all buttons in that state
  std::deque<DiscButton> buttons;
};

struct DiscMenu final : AVBased::ISetDiscMenu {
  AVBased::ISetDiscMenuPGC* AddMenuPGC() override { return &pages.emplace_back(); }

  std::deque<DiscPage> pages;
};

struct DiscTitle final : AVBased::ISetDiscTitle, AVBased::ISetDiscTitlePGC {
  AVBased::ISetDiscTitlePGC* GetTitlePGC() override { return this; }
  AVBased::ISetDiscMenu* GetMenuDomain() override { return &menu; }
  void AddChapter(double ms) override { chapters.push_back(ms); }
  void SetQvlFile(const char* path) override;

  std::string qvl;
  std::vector<double> chapters;  // ms
  DiscMenu menu;                 // its chapter pages
};

enum PlaybackMode { pmSingleTitle = 0, pmAll = 1, pmLoopAll = 2, pmLoopTitle = 3 };

struct DiscSettings final : AVBased::ISetDiscSettings {
  void SetSettings(int newMenuMode, int newCreateType, int newPlayback, int newOptimize, int newMaxTasks,
                   int newCores, int newSpeed, const char* newOutput, const char* newProfile,
                   const char* newLabel, const char* newBurner) override;

  bool KeepsFolder() const {
    return createType == 0 || createType == 2 || createType == 5 || createType == 6;
  }
  bool KeepsImage() const { return createType == 1 || createType == 2 || createType == 4 || createType == 6; }
  bool Burns() const { return createType >= 3 && createType <= 6; }

  int menuMode = 0, createType = 2, playback = pmSingleTitle, optimize = 0, maxTasks = 0, cores = 0,
      speed = 0;
  std::string output, profile, label, burner;
  std::string disc;  // fingerprint of the disc last seen in the burner
};

struct DiscProject final : AVBased::IDiscProject, AVBased::ISetDiscProject, AVBased::ISetDiscVMG {
  bool SaveProjectFile(const char* path) override;
  AVBased::ISetDiscProject* GetProjectSetter() override { return this; }
  const char* GetMissingFile() override { return (missing_ = FindMissingFile()).c_str(); }
  AVBased::ISetDiscSettings* GetSettings() override { return &settings; }
  AVBased::ISetDiscVMG* GetVMG() override { return this; }
  AVBased::ISetDiscTitle* AddTitle() override { return &titles.emplace_back(); }
  void Reset() override;
  AVBased::ISetDiscMenu* GetMenuDomain() override { return &menu; }
  void SetFirstPlayNavMode(int mode) override { firstPlay = mode; }

  void Load(const std::string& path);  // throws; then nothing has changed
  std::string FindMissingFile() const;

  DiscSettings settings;
  int firstPlay = 0;  // 0 the main menu, 1 the first title
  DiscMenu menu;      // the main menus
  std::deque<DiscTitle> titles;

 private:
  std::string missing_;
};
