/*
 * Checks that resident memory grows by less than 8 MB, both while an hour of film is read and
 * while a short film is opened a thousand times. Each measurement starts after a warm-up, so that
 * what is set up once doesn't count as growth.
 */
#include <unistd.h>

#include <fstream>

#include "platform/media/import/Clips.h"

using namespace AVBased;

namespace {

// The first two fields of statm are counted in pages. With pages of 4096 bytes, 25600 resident
// pages give 100.
long MemoryInMB() {
  long total = 0, resident = 0;
  std::ifstream("/proc/self/statm") >> total >> resident;
  return resident * sysconf(_SC_PAGESIZE) >> 20;
}

}  // namespace

TEST(Hour, ReadAndThrownAwayLeavesMemoryFlat) {
  const std::string film =
      MakeClip("hour.mkv",
               "-f lavfi -i testsrc2=s=320x240:r=25:d=3600 -f lavfi -i sine=d=3600:r=48000 "
               "-c:v libx264 -preset ultrafast -c:a aac");
  const Owned<IAVSource> source = OpenSource(film);
  ASSERT_TRUE(source);
  IRawAudioFrame* audio;
  IRawVideoFrame* video;
  // The sound waits for as long as nobody asks for it.
  for (const DesireType want : {dtVideo, dtAudio, dtEither}) {
    // The round before has read to the end.
    source->Seek(0);
    long before = 0;
    while (source->ReadFrame(&audio, &video, nullptr, want)) {
      // Picture stamps are in milliseconds and sound stamps in units of 100 ns: 120 seconds are
      // 120,000 in one and 1,200,000,000 in the other.
      const auto seconds = video ? video->GetTimeStamp() / 1000 : audio->GetTimeStamp() / 10'000'000;
      if (before == 0 && seconds >= 120) before = MemoryInMB();
    }
    EXPECT_TRUE(source->Eof());
    EXPECT_LT(MemoryInMB() - before, 8) << "asked for " << want;
  }
}

TEST(Hour, OpeningFilmsAgainAndAgainLeavesMemoryFlat) {
  const std::string film = MakeClip("short.mp4",
                                    "-f lavfi -i testsrc2=s=320x240:r=25:d=4 -f lavfi -i sine=d=4 "
                                    "-c:v libx264 -c:a aac");
  long before = 0;
  for (int i = 0; i < 1000; ++i) {
    const Owned<IAVSource> source = OpenSource(film);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    source->Seek(static_cast<unsigned>(i % 4000));
    source->ReadFrame(&audio, &video, nullptr, dtVideo);
    source->ReadFrame(&audio, &video, nullptr, dtAudio);
    // The 799 openings that follow may add less than 8 MB together, so even a leak of 11 KB in
    // each would show.
    if (i == 200) before = MemoryInMB();
  }
  EXPECT_LT(MemoryInMB() - before, 8);
}
