// The video editor against ffplay: both show a 1080p film beside itself with an effect and two watermarks, at
// its own speed. And how long a slider takes to show in the output view, against ffmpeg doing one picture.
#include <QSpinBox>

#include "Bench.h"
#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "ProjectData/CRZVideoItem.h"
#include "Watcher.h"

int main(int argc, char** argv) {
  constexpr int seconds = 12, rate = 25;
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  for (const char* driver : {"SDL_VIDEODRIVER", "SDL_AUDIODRIVER"}) setenv(driver, "dummy", 0);
  QApplication app(argc, argv);
  const CBenchFolder folder;
  const std::string path = folder / "film.mp4", logo = folder / "logo.png";
  MakeFilm(path, seconds);
  Run("ffmpeg -v error -f lavfi -i testsrc=s=400x200 -frames:v 1 " + logo);

  const Owned<AVBased::IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  CRZVideoItem film;
  film.SetAVManager(manager.get());
  film.SetSrcFileFullPath(QString::fromStdString(path));
  film.OpenImporter();
  RZVideoEdits edits = film.GetEdits();
  edits.effect = e_GaussBlur;
  edits.brightness = 10;
  edits.imageOn = edits.textOn = true;
  edits.imagePath = QString::fromStdString(logo);
  edits.imageWidth = 400;
  edits.imageHeight = 200;
  film.SetEdits(edits);

  VRZVideoEditorDlg editor;
  editor.SetAVManager(manager.get());
  editor.SetVideoItem(&film);
  editor.resize(1300, 760);
  auto* original = editor.findChild<VRZFramePlayer*>();
  auto* output = editor.findChild<QWidget*>("frmOptPlayer");
  Watcher left(original), right(original, output);
  const double before = GetCpuSeconds(RUSAGE_SELF);
  editor.ShowDialog();
  right.WaitFor([&] { return original->GetPlayerRunState() != e_RunPlaying; });
  const double ours = GetCpuSeconds(RUSAGE_SELF) - before, peerBefore = GetCpuSeconds(RUSAGE_CHILDREN);
  const std::string filters = " -vf 'movie=" + logo +
                              "[logo];[in]split[a][b];[b]eq=brightness=0.05,gblur[c];[c][logo]overlay,"
                              "drawtext=text=Text[d];[a][d]hstack,scale=1260:-2' ";
  Run("ffplay -v error -autoexit" + filters + path);
  std::printf(
      "editing 1080p: %zu and %zu of %d pictures in the two views, %.0f %% of a processor, as a ratio to "
      "ffplay: %.2f\n",
      left.seen.size(), right.seen.size(), seconds * rate, ours / seconds * 100,
      ours / (GetCpuSeconds(RUSAGE_CHILDREN) - peerBefore));

  auto* brightness = editor.findChild<QSpinBox*>("edtEffectBrightnessShow");
  const auto lightness = [&] {
    return output->grab({output->rect().center(), QSize(1, 1)}).toImage().pixelColor(0, 0).lightness();
  };
  Compare(
      "showing a slider's result, as a ratio to ffmpeg",
      [&] {
        const int was = lightness();
        brightness->setValue(brightness->value() > 0 ? -60 : 60);
        right.WaitFor([&] { return std::abs(lightness() - was) > 20; });
      },
      [&] { Run("ffmpeg -v error -i " + path + filters + "-frames:v 1 -f null -"); }, 15);
}
