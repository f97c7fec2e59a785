/*
 * Builds a DVD project from a script of commands and plays it in a navigator without a window.
 * DiscProject runs the script command by command, and Insert hands the project's data, menus and
 * output settings to a navigator and starts the preview. BlindPlayer replaces the screen calls
 * with plain stores, so that tests can read the item, position and mark from its fields.
 */
#pragma once

#include <QTemporaryDir>
#include <sstream>

#include "KavroBased/Texts.h"
#include "Preview/dvd/CDVDNavigator.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "platform/media/import/Clips.h"
#include "road/program/CRoad.h"

// A project made by the commands of the road, parted by semicolons. "film" imports six seconds.
struct DiscProject : CRoad {
  explicit DiscProject(const std::string& script) {
    Run("output " + folder.path().toStdString() +
        "; target folder; quality 2000; template kite-day; aspect 4:3; menu 3; remark off; playback single;"
        "firstplay menu");
    Project().output.SetOptimizeMode(e_PlaySingleChapterAtOnce);
    Run(script);
  }

  void Run(const std::string& script) {
    std::istringstream lines(script);
    for (std::string line; std::getline(lines, line, ';');) {
      std::vector<std::string> words;
      KavroBased::parse_cmd_line(line, words);
      // Only a command that is the single word is replaced; with further words it goes to Do as it
      // stands.
      if (words == std::vector<std::string>{"film"})
        words = {"import",
                 MakeClip("six.mp4", "-f lavfi -i color=red:s=160x120:r=25:d=6 -f lavfi -i sine=d=6")};
      Do(words);
    }
    ChooseMenuMode();
  }

  // The navigator gets pointers into the project, so the project has to outlive it.
  void Insert(CDVDNavigator& player) {
    player.SetSourceData(&Project().data);
    player.SetMenuMgr(&Project().menus);
    player.SetOutputMgr(&Project().output);
    player.StartPreview();
  }

  const QTemporaryDir folder;
};

// A player whose screen only remembers what it was told.
struct BlindPlayer : CDVDNavigator {
  explicit BlindPlayer(DiscProject& project) { project.Insert(*this); }

  void Show(IRZPlaySourceItem* item, unsigned fromMs) override { shown = item, position = fromMs; }
  void JumpTo(unsigned ms) override { position = ms; }
  // A null picture clears the mark, but the place is stored either way.
  void Highlight(const QImage* picture, const QRect& place) override {
    mark = picture ? *picture : QImage();
    marked = place;
  }
  QRect GetPictureRect() const override { return picture; }

  IRZPlaySourceItem* shown = nullptr;
  unsigned position = 0;
  QImage mark;
  QRect marked, picture{0, 0, 720, 576};
};
