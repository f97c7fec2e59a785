// How long the slideshow editor holds the window with 500 photos of 12 megapixels, against reading one of
// them.
#include <QApplication>
#include <QListWidget>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>

#include "Bench.h"
#include "ProjectMgr/CRZMediaSrcMgr.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  const QApplication app(argc, argv);
  const CBenchFolder folder;
  const QString photo = QString::fromStdString(folder / "photo.jpg");
  Run("ffmpeg -v error -f lavfi -i testsrc2=s=4000x3000,noise=alls=20 -frames:v 1 -q:v 3 " +
      photo.toStdString());

  const Owned<AVBased::IAVManager> media(CreateAVManager(PROGRAM_DIR, nullptr));
  CRZSourceData data;
  CRZMediaSrcMgr manager;
  data.SetAVManager(media.get());
  manager.SetMediaSrcDataStructure(&data);
  CRZPicItem picture;
  picture.SetAVManager(media.get());
  picture.SetSrcFileFullPath(photo);
  picture.LoadPicture();
  auto* slideshow = new CRZPicGroupItem;
  slideshow->SetAVManager(media.get());
  slideshow->SetBGPicFilePath(PROGRAM_DIR "/pictures/blackbg4x3.png");
  for (int i = 0; i < 500; ++i) slideshow->InsertPicItem(picture.Clone(), -1);
  data.CreateNewTitleItem(-1)->AppendChild(slideshow);

  VRZSlideShowEditDlg editor(media.get());
  const auto click = [&](const char* name) { editor.findChild<QAbstractButton*>(name)->click(); };
  const auto measure = [&](const char* what, auto deed) {
    std::chrono::duration<double, std::milli> longest{};
    Compare(
        what,
        [&] {
          const auto start = std::chrono::steady_clock::now();
          deed();
          QApplication::processEvents();
          longest = std::max<decltype(longest)>(longest, std::chrono::steady_clock::now() - start);
        },
        [&] { QImage{photo}; });
    std::printf("  at most %.0f ms\n", longest.count());
  };
  const auto open = [&] {
    editor.SetPicGroupItem(slideshow);
    editor.show();
  };
  int seconds = 4;
  const auto applyToAll = [&] {
    editor.findChild<QSpinBox*>("sbDuration")->setValue(++seconds);
    click("btnEffectApply");
    click("btnTextApply");
  };

  measure("opening", open);
  QScrollBar* bar = editor.findChild<QListWidget*>("lstImages")->verticalScrollBar();
  measure("scrolling to other photos", [&] { bar->setValue(bar->value() + bar->maximum() / 4); });
  measure("applying to all", applyToAll);
  measure("starting to play", [&] {
    click("btnStop");
    click("btnPlay");
  });
  measure("taking the result", [&] {
    editor.accept();
    editor.GetPicGroupItem()->GetPicItem(0)->SetDuaration(++seconds);
    manager.slot_ApplyPicGroupEditResult(editor.GetPicGroupItem(), slideshow);
  });
}
