#include "main/CBurning.h"

#include <QDir>
#include <QEventLoop>
#include <QTemporaryDir>
#include <QToolButton>

#include "platform/media/import/Clips.h"
#include "src/OutputWidget/User.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

struct Window : QWidget {
  Window() {
    project.output.SetOutputPath(folder.path());
    project.output.SetEnableISO(false);
    QEventLoop loop;
    QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                     &QEventLoop::quit);
    const std::string film = MakeClip("film.mp4", "-f lavfi -i testsrc2=size=320x240:rate=25:duration=1");
    project.sources.slot_ImportMediaFiles({QString::fromStdString(film)}, -1, -1);
    loop.exec();
    burning.emplace(this, services, project);
    show();
    burning->GetPage()->show();
  }
  void Press() { burning->GetPage()->findChild<QToolButton*>("btnOutput")->click(); }
  QStringList Made() const {
    return QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
  }

  const QTemporaryDir folder;
  CServices services{QCoreApplication::applicationDirPath()};
  CProject project{services, QCoreApplication::applicationDirPath()};
  std::optional<CBurning> burning;
};

TEST(Burning, OneButtonMakesADisc) {
  Window window;
  User user({User::Buttons::Ok});
  window.Press();
  EXPECT_THAT(user.said, ElementsAre("Output task complete"));
  EXPECT_THAT(window.Made(), ElementsAre("My DVD"));
  EXPECT_TRUE(QFile::exists(window.folder.filePath("My DVD/VIDEO_TS/VTS_01_1.VOB")));
}

}  // namespace
