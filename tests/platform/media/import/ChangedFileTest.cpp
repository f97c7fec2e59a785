/*
 * Changes film files on disk while sources have them open, and checks that the sources survive and
 * then show what the file holds. The first test puts copies of four films through eight changes
 * each, uses one source that has already read and one that has only been opened, then restores the
 * file and expects both to work again. The second overwrites a black film with a white one and
 * looks at the frames. Failures are explained by the shared last error message.
 */
#include <functional>

#include "Clips.h"

using namespace AVBased;
namespace fs = std::filesystem;

namespace {

std::string Reason() { return GetKavroException()->GetExceptionMsg(); }

// Whether the next read gives a frame. Like every player it may ask for either kind.
bool Reads(IAVSource* source, DesireType want) {
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  return source->ReadFrame(&audio, &video, nullptr, want);
}

// All that a player does with a film: it plays, stands, is sought in and starts over, whatever fails.
void Use(IAVSource* source) {
  // Results are ignored, since any of these calls may fail on a spoilt file; the program only has
  // to live through them. 1500 lies within the two-second films but past the end of the larger
  // one, which lasts a second.
  for (const unsigned ms : {0, 1500, 0}) {
    source->Seek(ms);
    for (const DesireType want : {dtVideo, dtAudio, dtEither, dtVideo}) Reads(source, want);
  }
}

}  // namespace

TEST(FFImporter, AFileMayBecomeAnythingWhileItPlays) {
  // Mapping input 1 first makes sound the first stream, so stream order differs between the films.
  const std::string picture = "-f lavfi -i testsrc2=s=160x120:r=25:d=2 ", sound = "-f lavfi -i sine=d=2 ",
                    soundFirst = picture + sound + "-map 1 -map 0 -c:v libx264 -c:a aac";
  const std::string films[] = {
      MakeClip("changed.mp4", picture + sound + "-c:v libx264 -c:a aac"), MakeClip("changed.mkv", soundFirst),
      MakeClip("changed.ts", soundFirst),
      // Only pictures that are partly clear keep an odd last column and row.
      MakeClip("changed.mov", picture + sound + "-vf scale=161:121 -pix_fmt argb -c:v qtrle -c:a aac")};
  const std::string song = MakeClip("song.mka", sound + "-c:a aac");
  const std::string larger = MakeClip("larger.mp4",
                                      "-f lavfi -i testsrc2=s=320x180:r=50:d=1 -f lavfi -i "
                                      "sine=sample_rate=48000:d=1 -ac 6 -c:v libx265 -x265-params "
                                      "log-level=0 -c:a aac");
  const std::string silent = MakeClip("silent.mkv", picture + "-c:v libx264");

  // The path is captured by copy, so the returned function does not depend on the argument.
  const auto become = [](const std::string& other) {
    return
        [other](const fs::path& path) { fs::copy_file(other, path, fs::copy_options::overwrite_existing); };
  };
  // The last three are valid media that no longer match what was opened: no pictures, no sound, or
  // another codec, size, frame rate and channel count.
  const std::pair<const char*, std::function<void(const fs::path&)>> changes[] = {
      {"gone", [](const fs::path& path) { fs::remove(path); }},
      {"empty", [](const fs::path& path) { fs::resize_file(path, 0); }},
      {"cut off", [](const fs::path& path) { fs::resize_file(path, fs::file_size(path) / 2); }},
      {"a folder",
       [](const fs::path& path) {
         fs::remove(path);
         fs::create_directory(path);
       }},
      {"a text", [](const fs::path& path) { std::system(("seq 100000 > '" + path.string() + "'").c_str()); }},
      {"a song", become(song)},
      {"a silent film", become(silent)},
      {"a larger film", become(larger)},
  };
  for (const std::string& film : films)
    for (const auto& [name, change] : changes) {
      SCOPED_TRACE(fs::path(film).filename().string() + " becomes " + name);
      // The changes are made to a copy, because MakeClip hands out the same film again by name.
      const std::string path = fs::path(film).parent_path() / ("now-" + fs::path(film).filename().string());
      // The round before may have left a folder here, which a plain remove could not clear if it
      // had content, and copy_file refuses an existing target.
      fs::remove_all(path);
      fs::copy_file(film, path);
      const Owned<IAVSource> playing = OpenSource(path), standing = OpenSource(path);
      ASSERT_TRUE(playing && standing);
      ASSERT_TRUE(Reads(playing.get(), dtVideo) && Reads(playing.get(), dtAudio));
      change(path);
      Use(playing.get());
      Use(standing.get());
      if (name == std::string("gone")) {
        // A deleted file can stay readable through an open handle, so the source has to notice
        // that the path is gone. Either the seek or the read may report it, and the message has to
        // name the file.
        EXPECT_FALSE(playing->Seek(0) && Reads(playing.get(), dtVideo));
        EXPECT_THAT(Reason(), testing::HasSubstr("now-changed"));
      }

      fs::remove_all(path);
      fs::copy_file(film, path);
      // The sources are not opened again: a seek must be enough to recover, even for the one that
      // had read nothing before the change.
      for (IAVSource* source : {playing.get(), standing.get()}) {
        EXPECT_TRUE(source->Seek(1000)) << Reason();
        EXPECT_TRUE(Reads(source, dtVideo) && Reads(source, dtAudio)) << Reason();
      }
    }
}

// The user exports it once more while the program shows it.
TEST(FFImporter, AFilmThatWasExportedAgainIsShownAsItIsNow) {
  const auto make = [](const char* name, const char* colour, const std::string& codec) {
    return MakeClip(name, "-f lavfi -i color=" + std::string(colour) + ":s=160x120:r=25:d=2 " + codec);
  };
  // This file gets overwritten below, so no other test may rely on its name. The two films differ
  // in size and coding settings, so decoding with what was learnt from the old one would not do.
  const std::string path = make("export.mp4", "black", "-c:v libx264 -x264-params cabac=0");
  const std::string again = make("again.mp4", "white", "-s 320x240 -c:v libx264 -bf 3");
  const Owned<IAVSource> source = OpenSource(path);
  ASSERT_TRUE(source && Reads(source.get(), dtVideo));
  fs::copy_file(again, path, fs::copy_options::overwrite_existing);
  for (const unsigned ms : {1000, 0, 1500}) {
    ASSERT_TRUE(source->Seek(ms)) << Reason();
    IRawAudioFrame* audio = nullptr;
    IRawVideoFrame* video = nullptr;
    ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo)) << Reason();
    unsigned width = 0, height = 0;
    video->GetDimension(&width, &height);
    // The new film is 320 by 240, but frames keep the size that the source had when it was opened.
    EXPECT_EQ(std::pair(width, height), std::pair(160u, 120u));
    // The first byte tells the films apart: white is 235 as YUV brightness or 255 as BGRA, black
    // 16 or 0.
    EXPECT_GT(*video->GetBuffer(0, nullptr, nullptr, nullptr), 200) << ms;
  }
}
