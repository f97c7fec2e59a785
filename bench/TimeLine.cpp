#include "Bench.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

using namespace AVBased;

// Pictures and sound from one time to another.
static void Read(IAVManager* manager, const std::string& path, unsigned start, int end) {
  const Owned<IAVSource> source(
      manager->CreateSource(path.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  bool read = source && source->Seek(start);
  while (read && source->ReadFrame(&sound, &picture, nullptr, dtEither)) {
    if (!picture) continue;
    LookAt(picture);
    if (picture->GetTimeStamp() >= end) return;
  }
  if (read && source->Eof()) return;
  std::fprintf(stderr, "failed: %s\n", GetKavroException()->GetExceptionMsg());
  std::exit(1);
}

int main() {
  const Owned<IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  const CBenchFolder folder;
  const std::string film = folder / "film.mp4", logo = folder / "logo.png", path = folder / "line.qvl";
  MakeFilm(film, 10);
  Run("ffmpeg -v error -f lavfi -i testsrc=s=300x150 -frames:v 1 " + logo);

  constexpr int spans[][2] = {{1000, 6000}, {3000, 7500}, {500, 4000}, {2000, 9000}};
  const Owned<IAVImporter> importer(manager->CreateImporterByName("Tesselin"));
  auto* line = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  tagClipInfo corner;
  corner.x = corner.y = 40;
  for (const auto& [start, end] : spans) {
    const int item = line->InsertItem(-1, film.c_str(), nullptr, start, end, 0, 0);
    line->InsertItemWaterMark(item, 0, logo.c_str(), nullptr, &corner);
  }
  line->SetFrameRate(25);
  line->SaveToFile(path.c_str());

  Compare(
      "pictures a second out of a timeline of trimmed 1080p clips with a watermark, as a ratio to the clips",
      [&] {
        for (const auto& [start, end] : spans) Read(manager.get(), film, start, end);
      },
      [&] { Read(manager.get(), path, 0, 1 << 30); });
}
