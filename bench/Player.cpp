// The Source page's player against ffplay: both show the same 1080p film with changed colours and a
// watermark, at its own speed, so what counts is the work it takes and whether any picture is missed. A click
// into the film against ffmpeg, which fetches the same picture. And how many of its pictures a film shows as
// today's phones write it, in 4K and a high dynamic range, here and in the two views of the video editor.
#include <QApplication>
#include <QPaintEvent>
#include <QTimer>

#include "Bench.h"
#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/VRZMainPlayer.h"
#include "ProjectData/CRZVideoItem.h"
#include "Watcher.h"
#include "platform/IAVManager.h"

namespace {

// Their product, 500, is the number of pictures that the 1080p film is expected to show.
constexpr int seconds = 20, rate = 25;
constexpr QSize view(1050, 590);

// Ten seconds of 10-bit HEVC with BT.2020 colours and the HLG transfer curve. Report counts on
// that length.
void MakePhoneFilm(const std::string& path, int pictures) {  // a second
  Run("ffmpeg -v error -f lavfi -i testsrc2=s=3840x2160:d=10:r=" + std::to_string(pictures) +
      ",noise=alls=6:allf=t -f lavfi -i sine=440:r=48000:d=10 -pix_fmt yuv420p10 -c:v libx265 -preset "
      "ultrafast -b:v 60M -x265-params log-level=error:keyint=60:colorprim=bt2020:transfer=arib-std-b67:"
      "colormatrix=bt2020nc -tag:v hvc1 -c:a aac " +
      path);
}

// As it is held for most films. Releases of ffmpeg disagree on how they are asked for it.
void HoldUpright(const std::string& film, const std::string& path) {
  // The streams are copied and only the rotation is noted in the file. If the first form fails,
  // the shell tries the older metadata tag; the first is quiet because its failure is expected,
  // and the second has -y because a file may have been left behind.
  const std::string copy = "-i " + film + " -c copy ";
  Run("ffmpeg -v quiet -display_rotation 90 " + copy + path + " || ffmpeg -v error -y " + copy +
      "-metadata:s:v rotate=90 " + path);
}

// The 10 stands for the film's seconds: 450 pictures seen at 60 a second are 450 of 600, so 75 %.
void Report(const char* where, const std::string& film, int pictures, const Watcher& watcher) {
  std::printf("%s, %s: %.0f %% of its pictures shown\n", where, film.substr(film.rfind('/') + 1).c_str(),
              100. * static_cast<double>(watcher.seen.size()) / (10 * pictures));
  std::fflush(stdout);
}

void PlayPhoneFilm(AVBased::IAVManager* manager, const std::string& path, int pictures) {
  CRZVideoItem film;
  film.SetAVManager(manager);
  film.SetSrcFileFullPath(QString::fromStdString(path));
  film.OpenImporter();
  {
    // The block ends this player and its watcher before the editor opens the same film, so the two
    // never play at once.
    VRZMainPlayer player;
    player.SetAVManager(manager);
    player.resize(view + QSize(0, 76));
    player.show();
    auto* frames = player.findChild<VRZFramePlayer*>();
    Watcher watcher(frames);
    player.SetSourceItem(&film, IRZSourceItem::e_Video);
    player.Play();
    // Waits for the state to leave e_RunPlaying, so it has to come after Play.
    watcher.WaitFor([&] { return frames->GetPlayerRunState() != e_RunPlaying; });
    Report("the Source page's player", path, pictures, watcher);
  }
  VRZVideoEditorDlg editor;
  editor.SetAVManager(manager);
  editor.SetVideoItem(&film);
  editor.resize(1300, 760);
  auto* original = editor.findChild<VRZFramePlayer*>();
  // Both views of the editor are watched, the second one found by its object name. The end is told
  // by the first view alone.
  Watcher watcher(original, editor.findChild<QWidget*>("frmOptPlayer"));
  editor.ShowDialog();
  watcher.WaitFor([&] { return original->GetPlayerRunState() != e_RunPlaying; });
  Report("the video editor", path, pictures, watcher);
}

}  // namespace

int main(int argc, char** argv) {
  // With 0 as the last argument a value from outside is kept, so another platform or driver can be
  // chosen for a run. It has to happen before QApplication reads them.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  setenv("SDL_VIDEODRIVER", "dummy", 0);
  setenv("SDL_AUDIODRIVER", "dummy", 0);
  QApplication app(argc, argv);
  const CBenchFolder folder;
  const std::string path = folder / "film.mp4", logo = folder / "logo.png";
  MakeFilm(path, seconds);
  Run("ffmpeg -v error -f lavfi -i testsrc=s=400x200,format=rgba,colorchannelmixer=aa=0.7 -frames:v 1 " +
      logo);

  const Owned<AVBased::IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  CRZVideoItem film;
  film.SetAVManager(manager.get());
  film.SetSrcFileFullPath(QString::fromStdString(path));
  film.OpenImporter();
  // These settings are matched by the filter of the ffplay command below and have to change
  // together with it.
  film.SetBrightness(10);
  film.SetContrast(20);
  film.SetSaturation(30);
  film.SetEnableImgWatermark(true);
  film.SetImgWatermarkFullPath(QString::fromStdString(logo));
  film.SetImgWatermarkWidth(400);
  film.SetImgWatermarkHeight(200);

  VRZMainPlayer player;
  player.SetAVManager(manager.get());
  // 76 pixels higher than the size that ffplay gets, so 1050 by 666.
  player.resize(view + QSize(0, 76));
  player.show();
  auto* frames = player.findChild<VRZFramePlayer*>();
  Watcher watcher(frames);
  player.SetSourceItem(&film, IRZSourceItem::e_Video);

  // Processor time of the whole process, with all of its threads, not the time that passes.
  const double before = GetCpuSeconds(RUSAGE_SELF);
  player.Play();
  watcher.WaitFor([&] { return frames->GetPlayerRunState() != e_RunPlaying; });
  // The children's time already holds the ffmpeg runs that made the film and the logo, so it too
  // is read before and after. A child counts once it has been waited for, which Run does.
  const double ours = GetCpuSeconds(RUSAGE_SELF) - before, peerBefore = GetCpuSeconds(RUSAGE_CHILDREN);
  Run("ffplay -v error -autoexit -x " + std::to_string(view.width()) + " -y " +
      std::to_string(view.height()) + " -vf 'movie=" + logo +
      "[logo];[in]eq=brightness=0.05:contrast=1.2:saturation=1.3[film];[film][logo]overlay' " + path);
  const double theirs = GetCpuSeconds(RUSAGE_CHILDREN) - peerBefore;
  // 5 s of processor time over the 20 s film would be 25 %.
  std::printf(
      "playing 1080p with effect and watermark: %zu of %d pictures shown, %.0f %% of a processor, "
      "as a ratio to ffplay: %.2f\n",
      watcher.seen.size(), seconds * rate, ours / seconds * 100, ours / theirs);

  // Shared by both sides: the first moves it on, the second fetches the picture at the same place.
  unsigned time = 0;
  Compare(
      "showing the picture of a click, as a ratio to ffmpeg -ss",
      [&] {
        // Jumps forward and wraps at the end of the film: 7340, 14680, then 22020 less 20000,
        // which is 2020.
        time = (time + 7340) % (seconds * 1000);
        // Cleared before the seek, so that a picture from an earlier round cannot end the wait.
        watcher.seen.clear();
        frames->Seek(time);
        watcher.WaitFor([&] { return watcher.seen.contains(time); });
      },
      [&] {
        Run("ffmpeg -v error -ss " + std::to_string(time) + "ms -i " + path + " -frames:v 1 -f null -");
      },
      15);
  // This player lives until the end of main, so the film is taken from it before the others are
  // measured.
  player.SetSourceItem(nullptr, IRZSourceItem::e_NoSource);

  for (const int pictures : {60, 30}) {
    // Here `rate` is text and hides the constant of that name. The slash binds before the plus, so
    // the folder is joined first and the rest appended, as in level60.mp4.
    const std::string rate = std::to_string(pictures), level = folder / "level" + rate + ".mp4",
                      upright = folder / "upright" + rate + ".mp4";
    MakePhoneFilm(level, pictures);
    HoldUpright(level, upright);
    for (const std::string& phoneFilm : {level, upright}) PlayPhoneFilm(manager.get(), phoneFilm, pictures);
  }
}
