// The Menu page with sixty titles: how long the window's thread is busy for each thing that the user does,
// against a label that is given a page-sized picture file and paints it as large.
#include <QApplication>
#include <QGraphicsView>
#include <QLabel>
#include <QTest>
#include <QTreeWidget>

#include "Bench.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "main/CMenuEditing.h"
#include "main/CurrentSkin.h"

int main(int argc, char** argv) {
  const CBenchFolder folder;
  // The variables have to be set before QApplication and ReadInfos, so that neither works with the
  // user's own home and no screen is needed.
  for (const char* name : {"HOME", "XDG_DATA_HOME"}) qputenv(name, (folder / "").c_str());
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication app(argc, argv);
  CAppFixedInfo::GetInstance()->ReadInfos();
  updateSkin();
  MakeFilm(folder / "film.mp4", 2);
  const CServices services(PROGRAM_DIR);
  CProject project(services, PROGRAM_DIR);
  QEventLoop loop;
  QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                   &QEventLoop::quit);
  project.sources.slot_ImportMediaFiles({QString::fromStdString(folder / "film.mp4")}, -1, -1);
  loop.exec();
  // 59 clones and the title that they are made from give the sixty.
  for (int i = 1; i < 60; ++i) project.sources.slot_cloneSourceItem(project.data.GetTitleItemByIndex(-1));

  // Gives the average for one pass. The event rounds are inside the measured time, so the painting
  // that a step causes is counted with it: 50 ms over 20 passes give 2.5.
  const auto each = [](int times, const auto& work) {
    const double start = OwnMs();
    for (int i = 0; i < times; ++i) {
      work(i);
      for (int turn = 0; turn < 3; ++turn) QCoreApplication::processEvents();  // until it is painted
    }
    return (OwnMs() - start) / times;
  };
  QLabel label;
  label.setScaledContents(true);
  label.setFixedSize(1024, 576);
  label.show();
  const QString ground = project.menus.GetMainMenu()->GetBGFrame()->GetViewPicFilePath();
  // The unit of all figures below, so it has to be measured before `tell` is used. The file is
  // read and decoded anew in each pass.
  const double peer = each(20, [&](int) { label.setPixmap(QPixmap::fromImage(QImage(ground))); });
  const auto tell = [&](const char* what, int times, const auto& work) {
    const double ms = each(times, work);
    std::printf("%s: %.2f (%.1f ms)\n", what, ms / peer, ms);
  };

  // Starts empty, so that building the editor falls into the timed step; the later steps use the
  // same editor.
  std::optional<CMenuEditing> editing;
  tell("opening for the first time", 1, [&](int) {
    editing.emplace(nullptr, services.media.get(), project);
    editing->GetPage()->resize(1280, 700);
    editing->GetPage()->show();
    editing->GetPage()->ShowMenuEditPage();
  });
  // Can be looked up only now, because the step before has created the page.
  auto* tree = editing->GetPage()->findChild<QTreeWidget*>();
  tell("a title page not seen before", project.menus.GetTitleMenuCount(),
       [&](int i) { tree->setCurrentItem(tree->topLevelItem(1 + i)); });

  auto* view = editing->GetPage()->findChild<QGraphicsView*>();
  // The middle of the first title page's first node, turned from scene into view coordinates. The
  // mouse events go to the viewport, which is where a graphics view takes them.
  const QPoint held = view->mapFromScene(
      project.menus.GetTitleMenu(-1)->GetContentNode(0)->GetNodeViewElem()->GetElemRect().center());
  QTest::mousePress(view->viewport(), Qt::LeftButton, {}, held);
  tell("a step of dragging", 100,
       [&](int i) { QTest::mouseMove(view->viewport(), held + QPoint(3 * i, i)); });
  QTest::mouseRelease(view->viewport(), Qt::LeftButton);
  tell("deleting the first title", 1,
       [&](int) { project.sources.slot_removeSouItems({project.data.GetTitleItemByIndex(0)}); });
}
