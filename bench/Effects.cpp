// Pictures a second out of a 1080p film that is recoloured and carries a watermark, against the ffmpeg
// program with a filter graph that does the same.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

#include "KavroBased/service/Exception.h"
#include "platform/IAVComposite.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

using namespace AVBased;

namespace {

// Any status but 0 ends the whole benchmark, so that a command that failed early is not taken for
// a fast one. The exit skips the removal of the folder at the end of main.
void Run(const std::string& command) {
  if (std::system(command.c_str()) != 0) std::exit(1);
}

template <class F>
double GetSeconds(F work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Decodes the film and changes each picture in place, without encoding or writing it, as the peer
// does with its null output.
void Play(IAVManager& manager, const std::string& film, const std::string& logo) {
  const Owned<IAVSource> source(
      manager.CreateSource(film.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
  const Owned<IVideoFilter> colours(manager.CreateVideoFilter("brightness_contrast")),
      overlay(manager.CreateVideoFilter("VideoComposite"));
  if (!source || !colours || !overlay) {
    std::fprintf(stderr, "%s\n", GetKavroException()->GetExceptionMsg());
    std::exit(1);
  }
  // These three values and the corner below are paired with the peer's filter graph: 10 with 0.05,
  // 20 with 1.2, 30 with 1.3, and 41 with 41:41. A change on one side needs its match on the
  // other.
  colours->SetParameter("brightness", "10");
  colours->SetParameter("contrast", "20");
  colours->SetParameter("saturation", "30");
  tagClipInfo corner;
  corner.x = corner.y = 41;
  static_cast<IAVComposite*>(overlay->GetInterface("IAVComposite"))->AddClip(logo.c_str(), &corner);

  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  while (source->ReadFrame(&audio, &video, nullptr, dtVideo)) {
    // A successful read may come without a picture; that is not the end of the film.
    if (!video) continue;
    colours->ProcessFrameInPlace(nullptr, noVideoTime, video);
    overlay->ProcessFrameInPlace(nullptr, noVideoTime, video);
  }
}

}  // namespace

int main() {
  char folder[] = "/tmp/discloom-bench-XXXXXX";
  // mkdtemp fills in the X's of `folder` itself, so `film` has to be initialised before `logo`,
  // which reads the finished name.
  const std::string film = std::string(mkdtemp(folder)) + "/film.mp4",
                    logo = std::string(folder) + "/logo.png";
  Run("ffmpeg -v error -f lavfi -i testsrc2=s=1920x1080:r=25:d=20 -c:v libx264 -preset veryfast " + film);
  Run("ffmpeg -v error -f lavfi -i testsrc=s=400x200,format=rgba,colorchannelmixer=aa=0.7 -frames:v 1 " +
      logo);

  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  // In turns, because the machine has other work as well.
  std::vector<double> ratios;
  for (int i = 0; i < 7; ++i) {
    const double peer = GetSeconds([&] {
      Run("ffmpeg -v error -i " + film + " -i " + logo +
          " -filter_complex '[0]eq=brightness=0.05:contrast=1.2:saturation=1.3[a];[a][1]overlay=41:41' -f "
          "null -");
    });
    // The peer's time is on top, so more than 1 means that this side is faster: 6 s against 4 s
    // gives 1.5.
    ratios.push_back(peer / GetSeconds([&] { Play(*manager, film, logo); }));
  }
  std::sort(ratios.begin(), ratios.end());
  // Of seven sorted ratios, index 3 is the median, which a single disturbed round hardly moves.
  std::printf("film with effect and watermark / ffmpeg's filter graph: %.2f\n", ratios[ratios.size() / 2]);
  std::filesystem::remove_all(folder);
}
