/*
 * Checks that a seek lands on the very picture and sound that belong to a time. Each clip is first
 * read from its start, keeping a hash of every picture and, in the first test, all the samples;
 * then the source is sent to many places and what it delivers is compared with those records. Both
 * passes use the same source, so a seek also has to recover from having reached the end and from
 * earlier seeks.
 */
#include <fstream>
#include <map>

#include "Clips.h"

using namespace AVBased;

namespace {

// Goes over the visible bytes of each row only. What lies between the end of a row and the stride
// is undefined and could differ between two equal pictures.
uint64_t Hash(IRawVideoFrame* frame) {
  uint64_t hash = 1469598103934665603u;
  for (unsigned plane = 0; plane < frame->GetBufferCount(); ++plane) {
    unsigned rowBytes, stride, rows;
    const uint8_t* data = frame->GetBuffer(plane, &rowBytes, &stride, &rows);
    for (unsigned y = 0; y < rows; ++y)
      for (unsigned x = 0; x < rowBytes; ++x) hash = (hash ^ data[size_t(y) * stride + x]) * 1099511628211u;
  }
  return hash;
}

// Counts 16-bit values over all channels, so the result matches the places of PlaceOf only for one
// channel, as the clips here have.
const int16_t* Samples(IRawAudioFrame* sound, unsigned* count) {
  unsigned bytes;
  const uint8_t* data = sound->GetBuffer(0, &bytes);
  *count = bytes / 2;
  return reinterpret_cast<const int16_t*>(data);
}

// Turns audio ticks into a sample number at 48 samples a millisecond. Adding half a divisor rounds
// to the nearest sample, so a time that was cut to whole ticks does not land one too early.
size_t PlaceOf(int64_t time) {
  return static_cast<size_t>((time * 48 + audioTicksPerMs / 2) / audioTicksPerMs);
}

// Two recordings in one file: the clock starts anew in the middle.
std::string MakeJoined(const std::string& name, const std::string& film) {
  const std::string part = MakeClip("part.ts", film + "-c:v libx264 -g 50 -c:a mp2");
  const std::string path = std::filesystem::path(part).parent_path() / name;
  // The same 8 seconds are written twice, so every time stamp in the file occurs two times and the
  // expected length is 16 seconds.
  std::ofstream(path, std::ios::binary)
      << std::ifstream(part, std::ios::binary).rdbuf() << std::ifstream(part, std::ios::binary).rdbuf();
  return path;
}

}  // namespace

// What a seek finds is compared with what reading from the start gave for that time. The tone rises all the
// while, so that no two places sound alike.
TEST(FFImporter, SeeksToExactlyThatPictureAndSound) {
  // The tone has 200 + 80 * t hertz, from 200 at the start to 840 after 8 seconds.
  const std::string film =
      "-f lavfi -i testsrc2=s=160x120:r=25:d=8 -f lavfi -i "
      "\"aevalsrc='0.5*sin(2*PI*(200*t+40*t*t))':s=48000:d=8\" ";
  const std::pair<const char*, std::string> clips[] = {
      {"long.mp4", "-c:v libx264 -bf 3 -g 250 -c:a aac"},
      {"open.ts", "-c:v libx264 -g 40 -x264-params open-gop=1 -c:a ac3"},
      {"open.mpg", "-c:v mpeg2video -bf 2 -g 15 -c:a mp2"},
      {"hevc.mkv", "-c:v libx265 -x265-params log-level=0:keyint=50 -c:a aac"},
      {"vp9.webm", "-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -g 60 -c:a libopus"},
      {"old.avi", "-c:v mpeg4 -bf 2 -g 60 -c:a libmp3lame"},
      {"bare.h264", "-an -c:v libx264"},
      {"music.mp3", "-vn -q:a 4"},
      {"music.flac", "-vn"},
      {"music.ogg", "-vn -c:a libvorbis"},
      {"memo.wav", "-vn -c:a adpcm_ms"},
      {"joined.ts", ""},
      {"cut.mxf", "-c:v mpeg2video -bf 2 -g 12 -c:a pcm_s16le"},
  };
  for (const auto& [name, arguments] : clips) {
    SCOPED_TRACE(name);
    const std::string path = arguments.empty() ? MakeJoined(name, film) : MakeClip(name, film + arguments);
    const bool cut = path.ends_with(".mxf");  // which costs it its index
    // Leaves about 6 of the 8 seconds, so places have to be found without an index at the end.
    if (cut) std::filesystem::resize_file(path, std::filesystem::file_size(path) * 3 / 4);
    const Owned<IAVSource> source = OpenSource(path);
    ASSERT_TRUE(source);
    EXPECT_NEAR(source->GetDuration(), arguments.empty() ? 16000 : cut ? 6000 : 8000, 200);
    std::map<int, uint64_t> pictures;
    std::vector<int16_t> sound;
    int64_t soundStart = -1;
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    while (source->ReadFrame(&audio, &video, nullptr, dtEither)) {
      if (video) pictures[video->GetTimeStamp()] = Hash(video);
      if (!audio) continue;
      if (soundStart < 0) soundStart = audio->GetTimeStamp();
      unsigned count;
      const int16_t* samples = Samples(audio, &count);
      // Puts each block at the place its time calls for, by filling a gap with silence or dropping
      // an overlap. Simply appending would shift all later sound after one gap, and the comparison
      // would fail everywhere behind it.
      sound.resize(PlaceOf(audio->GetTimeStamp() - soundStart));
      sound.insert(sound.end(), samples, samples + count);
    }
    bool hasVideo, hasAudio;
    source->HasAV(&hasVideo, &hasAudio);
    // Jumps forwards and backwards, to the start of pictures and between them. The last place
    // exists only in the joined film, and shorter ones skip it.
    for (int ms : {0, 40, 1999, 3961, 7300, 5555, 4000, 7777, 1, 12345}) {
      if (ms > source->GetDuration()) continue;
      source->Seek(static_cast<unsigned>(ms));
      if (hasVideo) {
        ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo)) << ms;
        // Finds the last picture that starts at or before the time, or the first one if none does.
        // For 1999 at 25 pictures a second that is the one from 1960, and it is expected with the
        // time 1999, since it is shown from there on.
        auto shown = pictures.upper_bound(ms);
        if (shown != pictures.begin()) --shown;
        EXPECT_EQ(video->GetTimeStamp(), std::max(shown->first, ms));
        EXPECT_EQ(Hash(video), shown->second) << ms;
      }
      if (hasAudio) {
        ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtAudio)) << ms;
        // Sound may begin later than the first picture, and a seek to before that can only give
        // its first samples.
        EXPECT_NEAR(double(audio->GetTimeStamp()), double(std::max(soundStart, ms * audioTicksPerMs)), 210)
            << ms;
        const size_t place = PlaceOf(audio->GetTimeStamp() - soundStart);
        unsigned count;
        const int16_t* samples = Samples(audio, &count);
        int worst = 0;
        for (size_t i = 0; i < count && place + i < sound.size(); ++i)
          worst = std::max(worst, std::abs(samples[i] - sound[place + i]));
        EXPECT_LT(worst, 1500) << ms;  // one sample beside it, the steepest tone differs by more
      }
    }
  }
}

// On its way a seek leaves out pictures of H.264, which must never be the one that it is after.
TEST(FFImporter, SeeksToEveryPictureWhateverOrderTheyAreStoredIn) {
  // The uneven films keep a picture if the square of its number leaves less than 3 when divided by
  // 7. Of each seven these are numbers 0, 1, 3, 4 and 6, so the pictures last differently long and
  // no fixed rate can be used to find them.
  const std::string film = "-f lavfi -i testsrc2=s=160x120:r=30000/1001:d=4 -f lavfi -i sine=d=5 ",
                    deep = "-c:v libx264 -g 45 -x264-params bframes=7:b-adapt=0:b-pyramid=normal",
                    uneven = "-vf \"select='lt(mod(n*n,7),3)'\" -vsync vfr ";
  const std::string open = MakeClip("deep.mp4", film + deep + ":open-gop=1");
  // Cut as phones do it: the pictures stay in the file, and its edit list hides them.
  const std::string shortened = MakeClip("shortened.mp4", film + deep);
  {
    std::fstream file(shortened, std::ios::in | std::ios::out | std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    // The list that counts is inside the last moov, as the same letters might occur by chance
    // among the pictures before it. Twelve bytes hold the name, the version with its flags, and
    // the number of entries; the length of the first entry follows. Overwriting it keeps the size
    // of the file and all offsets as they are.
    file.seekp(static_cast<std::streamoff>(bytes.find("elst", bytes.rfind("moov")) + 12));
    file.write("\0\0\x0A\xC8", 4);  // 2760 ms
  }
  // Copying from 0.7 seconds can only begin at a key picture before it, so late.mp4 also holds
  // pictures that are not to be shown.
  for (const std::string& path :
       {open, shortened, MakeClip("late.mp4", "-ss 0.7 -i " + open + " -c copy"),
        MakeClip("deep.mkv", "-i " + open + " -c copy"), MakeClip("uneven.mov", film + uneven + deep),
        MakeClip("uneven.mkv", film + uneven + deep)}) {
    SCOPED_TRACE(path);
    const Owned<IAVSource> source = OpenSource(path);
    ASSERT_TRUE(source);
    std::map<int, uint64_t> pictures;
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    // The sound lasts a second longer than the pictures, so the last reads bring no video.
    while (source->ReadFrame(&audio, &video, nullptr, dtVideo))
      if (video) pictures[video->GetTimeStamp()] = Hash(video);
    // Pictures are about 33 ms apart, so steps of 97 fall on ever different parts of them. Times
    // after the last picture are tried too and have to give that last one.
    for (int ms = 0; ms < source->GetDuration(); ms += 97) {
      source->Seek(static_cast<unsigned>(ms));
      auto shown = pictures.upper_bound(ms);
      if (shown != pictures.begin()) --shown;
      // The two pictures that follow are checked as well, since one left out on the way might be
      // needed to decode them or be due itself.
      for (int i = 0; i < 3 && shown != pictures.end(); ++i, ++shown) {
        ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo)) << ms;
        EXPECT_EQ(Hash(video), shown->second) << ms << " and " << i;
      }
    }
  }
}
