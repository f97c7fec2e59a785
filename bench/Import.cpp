// Importing 200 clips with their thumbnails, against ffprobe and one ffmpeg thumbnail for each of them.
#include <QEventLoop>
#include <filesystem>

#include "Bench.h"
#include "ProjectMgr/CRZMediaSrcMgr.h"

int main() {
  const CBenchFolder folder;
  MakeFilm(folder / "film.mp4", 5);
  QStringList clips;
  // From 100 to 299, which makes 200 names of equal length.
  for (int i = 100; i < 300; ++i) {
    const std::string clip = folder / (std::to_string(i) + ".mp4");
    // Hard links give each clip a path of its own without copying the film 200 times.
    std::filesystem::create_hard_link(folder / "film.mp4", clip);
    clips.append(QString::fromStdString(clip));
  }

  const Owned<AVBased::IAVManager> media(CreateAVManager(PROGRAM_DIR, nullptr));
  Compare(
      "import",
      [&] {
        // Data and manager are new in each run, so no clip is there from an earlier one; only the
        // AV manager is shared.
        CRZSourceData data;
        CRZMediaSrcMgr manager;
        data.SetAVManager(media.get());
        manager.SetAVManager(media.get());
        manager.SetMediaSrcDataStructure(&data);
        data.CreateNewTitleItem(-1);
        QEventLoop loop;
        QObject::connect(&manager, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                         &QEventLoop::quit);
        manager.slot_ImportMediaFiles(clips, -1, -1);
        loop.exec();
        // An import that lost clips would look fast, so it ends the benchmark instead.
        if (data.GetTitleItemByIndex(0)->ChildCount() != clips.size()) std::exit(1);
      },
      [&] {
        const std::string picture = folder / "picture.png";
        for (const QString& clip : clips) {
          const std::string path = clip.toStdString();
          // Two processes for each clip, one after the other, so 400 for a run. The picture is
          // overwritten each time, which needs -y.
          Run("ffprobe -v error -show_streams " + path + " >/dev/null");
          Run("ffmpeg -v error -y -i " + path + " -frames:v 1 -vf scale=853:480 " + picture);
        }
      },
      1);
}
