#include "Bench.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

using namespace AVBased;

static bool Read(IAVManager* manager, const std::string& film) {
  const Owned<IAVSource> source(
      manager->CreateSource(film.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  while (source && source->ReadFrame(&sound, &picture, nullptr, dtEither))
    if (picture) LookAt(picture);
  return source && source->Eof();
}

int main() {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  const CBenchFolder folder;
  const std::string film = folder / "film.mp4";
  MakeFilm(film, 60);
  Compare(
      "reading 1080p H.264 to its end, as a ratio to ffmpeg decoding to the same formats",
      [&] {
        if (Read(manager.get(), film)) return;
        std::fprintf(stderr, "failed: %s\n", GetKavroException()->GetExceptionMsg());
        std::exit(1);
      },
      [&] { Run("ffmpeg -v error -i " + film + " -pix_fmt yuv420p -c:a pcm_s16le -f null -"); }, 5);
}
