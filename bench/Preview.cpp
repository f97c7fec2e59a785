// The Preview page with six titles of 1080p: how long a press takes until the first picture of its page or
// film is in the window, against ffmpeg, which fetches the first picture of one of the films; and how many
// pictures the page of titles shows.
#include <QApplication>
#include <QEventLoop>
#include <QTimer>
#include <filesystem>

#include "Bench.h"
#include "Preview/dvd/VRZDVDPreviewPlayer.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "Watcher.h"
#include "main/CProject.h"

int main(int argc, char** argv) {
  const CBenchFolder folder;
  for (const char* name : {"HOME", "XDG_DATA_HOME"}) setenv(name, (folder / "").c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  const QApplication app(argc, argv);
  CAppFixedInfo::GetInstance()->ReadInfos();
  const CServices services(PROGRAM_DIR);
  CProject project(services, PROGRAM_DIR);
  const std::string film = folder / "film.mp4";
  MakeFilm(film, 12);
  QEventLoop importing;
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &importing,
                   &QEventLoop::quit);
  for (int title = 0; title < 6; ++title) {
    const std::string own = folder / (std::to_string(title) + ".mp4");
    std::filesystem::create_hard_link(film, own);
    if (title > 0) project.sources.slot_createTitle(false);
    project.sources.slot_ImportMediaFiles({QString::fromStdString(own)}, -1, -1);
    importing.exec();
  }
  project.output.SetMenuMode(e_TitleMenus);

  VRZDVDPreviewPlayer player;
  player.SetAVManager(services.media.get());
  player.SetSourceData(&project.data);
  player.SetMenuMgr(&project.menus);
  player.SetOutputMgr(&project.output);
  player.resize(1280, 800);
  player.show();
  Watcher watcher(player.findChild<VRZFramePlayer*>());
  const auto measure = [&](const char* what, auto press) {
    std::vector<double> waits;
    Compare(
        what,
        [&] {
          const auto start = std::chrono::steady_clock::now();
          press();
          watcher.seen.clear();
          watcher.WaitFor([&] { return !watcher.seen.empty(); });
          waits.push_back(
              std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
          player.findChild<VRZFramePlayer*>()->Pause();
        },
        [&] { Run("ffmpeg -v error -i " + film + " -frames:v 1 -f null -"); }, 5);
    std::printf("  %.0f to %.0f ms\n", std::ranges::min(waits), std::ranges::max(waits));
  };
  measure("the main page", [&] { player.StartPreview(); });
  measure("a page of six titles", [&] { player.menuEvent_SearchTitle(); });
  measure("a title", [&] { player.menuEvent_PlayMoive(); });

  player.menuEvent_SearchTitle();
  watcher.seen.clear();
  watcher.WaitFor([&] { return !watcher.seen.empty() && *watcher.seen.rbegin() >= 10000; });
  std::printf("the page of six titles: %zu of 251 pictures shown\n", watcher.seen.size());
}
