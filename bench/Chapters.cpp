// How long new chapters hold the window up, against the time until all of their pictures are there.
#include <QElapsedTimer>
#include <QEventLoop>

#include "Bench.h"
#include "ProjectMgr/CRZMediaSrcMgr.h"

int main() {
  const CBenchFolder folder;
  MakeFilm(folder / "film.mp4", 20);
  const Owned<AVBased::IAVManager> media(CreateAVManager(PROGRAM_DIR, nullptr));
  CRZSourceData data;
  CRZMediaSrcMgr manager;
  data.SetAVManager(media.get());
  manager.SetAVManager(media.get());
  manager.SetMediaSrcDataStructure(&data);
  CRZTitleItem* title = data.CreateNewTitleItem(-1);
  QEventLoop loop;
  QObject::connect(&manager, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop, &QEventLoop::quit);
  manager.slot_ImportMediaFiles({QString::fromStdString(folder / "film.mp4")}, -1, -1);
  loop.exec();

  // Pictures still awaited. Each signal takes one off, and the one that brings it to 0 ends the
  // loop that had waited for the import before.
  int missing = 0;
  QObject::connect(&manager, &CRZMediaSrcMgr::signal_ChapterPictureTaken, [&] {
    if (--missing == 0) loop.quit();
  });
  for (const int count : {3, 18}) {
    QElapsedTimer clock;
    clock.start();
    // The first reading goes in negated, so that adding the second one leaves what was spent in
    // between.
    double busy = -OwnMs();
    // The division is done on a clone, within the measured time; the title gets the result through
    // the slot.
    const Owned<CRZTitleItem> copy(title->Clone());
    copy->DevideChaptersEvenly(count);
    manager.slot_setTitleChapters(title, copy->GetChapters());
    const double held = static_cast<double>(clock.nsecsElapsed()) / 1e6;
    busy += OwnMs();
    // Set after the slot has returned, so it relies on pictures being reported from the event
    // loop, not from within the slot.
    missing = count - 1;  // the first one has the title's
    loop.exec();
    const double all = static_cast<double>(clock.nsecsElapsed()) / 1e6;
    std::printf("%d chapters: %.3f (%.0f ms of %.0f, busy for %.0f)\n", count, held / all, held, all, busy);
  }
}
