#include <filesystem>
#include <thread>

#include "Bench.h"
#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

using namespace AVBased;

static void Copy(IAVManager* manager, IProfile* profile, const std::string& film, const std::string& target) {
  const Owned<IAVConverter> converter(CreateAVConverter(manager));
  const int task = converter->AddTask(film.c_str(), target.c_str(), profile, 0, 0);
  converter->Start();
  while (converter->IsRunning()) std::this_thread::sleep_for(std::chrono::milliseconds(2));
  if (task >= 0 && converter->GetTaskInfo(task)->state == tsFinished) return;
  std::fputs("failed: the worker did not finish\n", stderr);
  std::exit(1);
}

int main() {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  const CBenchFolder folder;
  const std::string piece = folder / "piece.mp4", film = folder / "film.mp4", copy = folder / "copy.mp4";
  MakeFilm(piece, 8);
  const std::string repeats = std::to_string(1'000'000'000 / std::filesystem::file_size(piece));
  Run("ffmpeg -v error -stream_loop " + repeats + " -i " + piece + " -c copy " + film);
  KavroBased::replace_file(folder / "copy.xml",
                           "<Profile><Format/><Video/><Audio/><Custom remux='1'/></Profile>");
  const Owned<IProfile> profile(CreateProfile());
  profile->Load((folder / "copy.xml").c_str());
  Compare(
      "copying the streams of 1 GB through the worker, as a ratio to ffmpeg -c copy",
      [&] {
        Copy(manager.get(), profile.get(), film, copy);
        std::filesystem::remove(copy);
      },
      [&] {
        Run("ffmpeg -v error -i " + film + " -c copy " + copy);
        std::filesystem::remove(copy);
      },
      5);
}
