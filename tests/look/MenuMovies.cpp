/*
 * Imports films into one project, then walks through the templates in both frame ratios and writes
 * pictures of the menu pages to a folder. For each page it saves moments of the loop and of the
 * intro if there is one, the editor's view and the hover picture, so they can be compared by eye.
 * The project and the style manager live through the whole run, while the menus are built anew for
 * each style and ratio.
 */
#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <cstdio>

#include "ProjectMgr/CRZMenuMgr.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"
#include "pattern/CPatternStore.h"
#include "src/EditorView.h"
#include "src/Project.h"

// menu-movies MENUS OUT FILM...: makes each film a title and saves pictures out of the timelines of every
// page of every template, beside what the editor shows.

namespace {

struct Look {
  QDir out;

  // A source that fails to update is reported and the run goes on; moments are only saved while
  // there is a source. Times are padded to five digits, so 600 ms ends in "-00600.png" and the
  // files sort in order of time.
  void Save(IRZPlaySourceItem& item, const QString& name, const std::vector<unsigned>& times) {
    if (!item.UpdateAVSource())
      std::printf("%s: %s\n", qPrintable(name), GetKavroException()->GetExceptionMsg());
    for (const unsigned ms : times)
      if (item.GetAVSourse())
        PictureOf(item.GetAVSourse(), ms)
            .save(out.filePath(name + QString("-%1.png").arg(ms, 5, 10, QChar('0'))));
    item.FreeAVSource();
  }

  void Save(CRZMenuItem& page, const QString& name) {
    try {
      // An exception here is printed and the page is still saved from what it has, so one bad page
      // does not end the run.
      page.UpdateQvlFile();
    } catch (const CBaseException& e) {
      std::printf("%s: %s\n", qPrintable(name), e.GetExceptionMsg());
    }
    Save(*page.GetMovie(), name + "-loop", {0, 2000, 15000});
    if (page.GetAnimation()) Save(*page.GetAnimation(), name + "-intro", {0, 600, 1200, 1800, 2400, 2960});
    EditorView(page).save(out.filePath(name + "-editor.png"));
    page.UpdateButtonsFGPicFile(720, 576);
    QFile::copy(page.GetButtonsHoverFGPicFile(), out.filePath(name + "-hover.png"));
  }
};

}  // namespace

int main(int argc, char** argv) {
  // Must be set before the application is constructed, because Qt chooses its platform plugin
  // then.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication app(argc, argv);
  if (argc < 4) return std::fputs("menu-movies MENUS OUT FILM...\n", stderr), 2;
  Project project;
  project.data.SetGenerateChapterPolicy(e_ChaptersEvenly);
  for (int i = 3; i < argc; ++i) {
    // No title is created for the first film, only one before each later film.
    if (i > 3) project.data.CreateNewTitleItem(-1);
    for (const QString& failure : project.Import({argv[i]})) std::printf("%s\n", qPrintable(failure));
  }
  CPatternStore store;
  CRZMenuStyleMgr styles;
  styles.SetDVDStyleInterFace(&store);
  styles.SetMenuStylesStorePath(argv[1]);
  for (const SinglePatternID& id : styles.getMenuStyleList()) {
    if (!styles.SwitchToStyle(id)) continue;
    for (const DVDFrameRatio ratio : {e_Ratio4x3, e_Ratio16x9}) {
      for (CRZTitleItem* title : project.data.GetTitleItems()) {
        // The titles are brought to the page's ratio before menus are made from them, and again
        // for each style, since the pass before left them at 16:9.
        title->SwitchSourceMode(e_DVDFrame);
        title->SetFrameRatio(ratio);
        title->UpdateQvlFile();
      }
      CRZMenuMgr menus;
      menus.SetMenuStyleMgr(&styles);
      menus.SetSourDataNode(&project.data);
      menus.SetAVManager(Manager());
      menus.slot_ChangeDVDRatio(ratio);
      menus.SetEnableInstructionMenu(true);
      menus.slot_MenuStyleChanged();
      Look look{QDir(argv[2])};
      look.out.mkpath(".");
      const QString name = QString("%1-%2-").arg(id.id, ratio == e_Ratio16x9 ? "169" : "43");
      QElapsedTimer clock;
      clock.start();
      look.Save(*menus.GetMainMenu(), name + "main");
      look.Save(*menus.GetTitleMenu(0), name + "titles");
      // Index -1 asks for the last page; with a single page it would only repeat the picture
      // above.
      if (menus.GetTitleMenuCount() > 1) look.Save(*menus.GetTitleMenu(-1), name + "titles-last");
      if (CRZMenuItem* chapters = menus.GetTitleMenu(0)->GetContentNode(0)->GetChildMenu(0))
        look.Save(*chapters, name + "chapters");
      look.Save(*menus.GetInstructionMenu(), name + "remark");
      std::printf("%s %lld ms\n", qPrintable(name), clock.elapsed());
    }
  }
  return 0;
}
