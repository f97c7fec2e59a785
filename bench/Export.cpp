/*
 * Decodes a film and encodes it again as a PAL DVD stream through the exporter, timed against
 * ffmpeg doing the same. Frames go from the source straight to the exporter's muxer, pictures to
 * stream 0 and sound to stream 1. Any step that fails makes the export return false, which ends
 * the benchmark with the library's message.
 */
#include "Bench.h"
#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/IExporter.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

using namespace AVBased;

static bool Export(IAVManager* manager, const std::string& film, const std::string& target) {
  const Owned<IAVSource> source(manager->CreateSource(film.c_str(), "", nullptr, nullptr, nullptr, nullptr));
  const Owned<IProfile> profile(CreateProfile());
  const Owned<IExporter> exporter(manager->CreateExporter("FFExporter"));
  if (!source || !profile->Load(PROGRAM_DIR "/Profile/PAL.xml")) return false;
  // Changes the loaded profile, so it belongs between Load and SetProfile.
  profile->GetVideoParam()->SetBitRate(6000);  // as ffmpeg's target
  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  // The order counts: profile, then target, then the start of writing. The first failure skips the
  // rest.
  if (!exporter->SetProfile(profile.get()) || !exporter->Open(target.c_str()) || !muxer->BeginWriting())
    return false;
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  while (source->ReadFrame(&sound, &picture, nullptr, dtEither))
    if ((picture && !muxer->WriteVideo(0, picture)) || (sound && !muxer->WriteAudio(1, sound))) return false;
  // The loop also ends when reading fails, so only Eof shows that the whole film was written.
  return source->Eof() && muxer->EndWriting() && exporter->Close();
}

int main() {
  IAVManager* manager = CreateAVManager(PROGRAM_DIR, nullptr);
  const CBenchFolder folder;
  const std::string film = folder / "film.mp4";
  MakeFilm(film, 60);
  Compare(
      "exporting 1080p H.264 to a PAL DVD stream, as a ratio to ffmpeg -target pal-dvd",
      [&] {
        if (Export(manager, film, folder / "ours.mpg")) return;
        std::fprintf(stderr, "failed: %s\n", GetKavroException()->GetExceptionMsg());
        std::exit(1);
      },
      [&] { Run("ffmpeg -v error -y -i " + film + " -target pal-dvd " + (folder / "theirs.mpg")); });
  // A plain pointer here, not an Owned one, so it is released by hand.
  manager->Release();
}
