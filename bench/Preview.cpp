// The Preview page with six titles of 1080p: how long a press takes until the first picture of its page or
// film is in the window, against ffmpeg, which fetches the first picture of one of the films; and how many
// pictures the pages of titles and of chapters show. The first title has six chapters, which begin inside a
// group of 250 pictures. Films that are named on the command line are taken instead.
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
  // Unlike the two below, these replace what is set, so that the program does not work in the
  // user's own home.
  for (const char* name : {"HOME", "XDG_DATA_HOME"}) setenv(name, (folder / "").c_str(), 1);
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  const QApplication app(argc, argv);
  CAppFixedInfo::GetInstance()->ReadInfos();
  const CServices services(PROGRAM_DIR);
  CProject project(services, PROGRAM_DIR);
  std::vector<std::string> films(argv + 1, argv + argc);
  if (films.empty()) MakeFilm(films.emplace_back(folder / "film.mp4"), 12);
  QEventLoop importing;
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &importing,
                   &QEventLoop::quit);
  for (int title = 0; title < 6; ++title) {
    // Fewer films than six are used in turn: two give 0, 1, 0, 1, 0, 1. The path is made absolute
    // because a relative link would be resolved from the folder that holds the link.
    const std::filesystem::path film = std::filesystem::absolute(films[size_t(title) % films.size()]);
    // The title's number in front keeps the names apart when titles share a film, as in 0film.mp4
    // and 1film.mp4.
    const std::string own = folder / std::to_string(title).append(film.filename());
    std::filesystem::create_symlink(film, own);
    // The first import goes without a new title, so only five are created here. Each import is
    // waited for before the next title is made.
    if (title > 0) project.sources.slot_createTitle(false);
    project.sources.slot_ImportMediaFiles({QString::fromStdString(own)}, -1, -1);
    importing.exec();
  }
  CRZTitleItem* first = project.data.GetTitleItemByIndex(0);
  // Chapters and their thumbnails are prepared on a clone; the project's own title gets them
  // through the slot, as it would from a dialog.
  const Owned<CRZTitleItem> divided(first->Clone());
  divided->DevideChaptersEvenly(6);
  divided->UpdateChapterThumbnail();
  project.sources.slot_setTitleChapters(first, divided->GetChapters());
  project.menus.slot_EnableChapterPage(true);
  project.output.SetMenuMode(e_TitleAndChapterMenus);

  VRZDVDPreviewPlayer player;
  player.SetAVManager(services.media.get());
  player.SetSourceData(&project.data);
  player.SetMenuMgr(&project.menus);
  player.SetOutputMgr(&project.output);
  player.resize(1280, 800);
  player.show();
  Watcher watcher(player.findChild<VRZFramePlayer*>());
  const auto msOf = [](auto work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  };
  // Forgets what was seen until now and waits for that many new pictures.
  const auto watch = [&](size_t pictures) {
    watcher.seen.clear();
    watcher.WaitFor([&] { return watcher.seen.size() >= pictures; });
  };
  // The press comes when what `from` leads to has played for a second.
  const auto measure = [&](const char* what, auto from, auto press) {
    std::vector<double> waits, holds, ratios;
    for (int round = 0; round < 5; ++round) {
      player.StartPreview();
      from();
      watch(1);
      // Picture times are in milliseconds and need not begin at 0, so the second of playing is
      // counted from the first one seen.
      const long long first = *watcher.seen.begin();
      watcher.WaitFor([&] { return *watcher.seen.rbegin() >= first + 1000; });
      double held = 0;
      // The inner measurement is the press alone, the outer one the press and the wait for a
      // picture. The watcher is cleared after the press has returned, so pictures of what played
      // before it do not count.
      waits.push_back(msOf([&] { held = msOf(press), watch(1); }));
      holds.push_back(held);
      player.StopPlay();
      // The peer is run in the same round, so that both sides meet a similar load.
      ratios.push_back(waits.back() /
                       msOf([&] { Run("ffmpeg -v error -i '" + films[0] + "' -frames:v 1 -f null -"); }));
    }
    for (std::vector<double>* list : {&waits, &holds, &ratios}) std::ranges::sort(*list);
    // Each list is sorted by itself: of five values, index 2 is the median and the ends are the
    // extremes. The printed ratio and wait may therefore come from different rounds.
    std::printf("%s: %.2f, %.0f ms (%.0f to %.0f), the window held for %.0f\n", what, ratios[2], waits[2],
                waits.front(), waits.back(), holds[2]);
    std::fflush(stdout);
  };
  const auto thumbnail = [&](int index) {
    // Asks for the page at the time of the call, so it gives a node of whatever page the player is
    // on then.
    return player.GetPage()->GetContentNode(index)->GetNodeViewElem();
  };
  const auto mainPage = [&] { player.menuEvent_PlayMainMenu(); };
  const auto titles = [&] { player.menuEvent_SearchTitle(); };
  const auto firstsChapters = [&] { player.menuEvent_SearchChapter(thumbnail(0)); };
  // The page of titles has to come first, because the chapters are reached through a thumbnail on
  // it.
  const auto chapters = [&] { titles(), firstsChapters(); };
  measure("the disc's start", titles, [&] { player.StartPreview(); });
  measure("the main page", titles, mainPage);
  measure("a page of six titles", mainPage, titles);
  measure("a page of six chapters", titles, firstsChapters);
  measure("a title", mainPage, [&] { player.menuEvent_PlayMoive(); });
  // Counted from 0, so 2 is the third chapter's thumbnail on the page that `chapters` has opened.
  measure("a title's third chapter", chapters, [&] { player.menuEvent_PlayChapter(thumbnail(2)); });

  const auto count = [&](const char* what, auto press) {
    press();
    watcher.seen.clear();
    // Ends at the picture of 10 s. At 25 a second they are 40 ms apart, so from 0 to 10000 there
    // are 250 steps and 251 pictures.
    watcher.WaitFor([&] { return !watcher.seen.empty() && *watcher.seen.rbegin() >= 10000; });
    std::printf("%s: %zu of 251 pictures shown\n", what, watcher.seen.size());
  };
  // Needed again, because every round of `measure` ends with StopPlay.
  player.StartPreview();
  count("the page of six titles", titles);
  count("the page of six chapters", chapters);
}
