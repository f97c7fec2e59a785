/*
 * Makes small clips, opens them through the importer and checks what is told of their streams and
 * which frames come out. MakeClip gives the path of a clip; OpenSource or CreateImporterByFile
 * opens it, and MovieInfo lists its streams. The sources are read until ReadFrame returns false,
 * and Eof then tells a regular end from a failure. Film serves both the subtitle test and the
 * seeking test, whose expected numbers rest on its 25 pictures a second and its key picture at
 * each full second.
 */
#include <fstream>
#include <map>

#include "Clips.h"
#include "avsrcutils/MultiUtils.h"

using namespace AVBased;

namespace {

// Four seconds with a key picture each second, two sounds, and a subtitle that outlasts the film.
std::string Film() {
  // The short sound is made for its path: the subtitle text is written beside it.
  const std::string text = MakeClip("one.wav", "-f lavfi -i sine=d=0.1") + ".srt";
  std::ofstream(text)
      << "1\n00:00:01,000 --> 00:00:02,000\nfirst\n\n2\n00:00:03,000 --> 00:00:09,000\nsecond\n";
  // A group of 25 at 25 pictures a second puts key pictures at 0, 1, 2 and 3 s, and the scene
  // threshold of 0 keeps others out. The -map options fix the order: pictures 0, sounds 1 and 2,
  // subtitle 3.
  return MakeClip(
      "streams.mkv",
      "-f lavfi -i testsrc=s=160x120:d=4 -f lavfi -i sine=d=4 -f lavfi -i sine=d=2 -i " + text +
          " -map 0 -map 1 -map 2 -map 3 -c:v libx264 -pix_fmt yuv420p -g 25 -sc_threshold 0 -c:a ac3"
          " -metadata:s:2 language=fra");
}

}  // namespace

TEST(Streams, SubtitlesAreListedAndDoNotLengthenTheFilm) {
  const MovieInfo* movie = nullptr;
  const Owned<IAVSource> source = OpenSource(Film(), &movie);
  ASSERT_EQ(movie->streamCount, 4u);
  EXPECT_EQ(movie->streams[3].type, stSubtitle);
  EXPECT_STREQ(movie->streams[2].language, "fra");
  // The second subtitle ends at 9 s, yet the duration stays that of the pictures and the longer
  // sound.
  EXPECT_NEAR(source->GetDuration(), 4000, 50);
}

TEST(Streams, EndEachAtItsOwnTime) {
  for (const char* name : {"short-second.mkv", "short-second.wmv"}) {
    const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(
        MakeClip(name,
                 "-f lavfi -i testsrc=s=160x120:r=25:d=12 -f lavfi -i testsrc=s=160x120:r=25:d=5 "
                 "-map 0 -map 1")
            .c_str()));
    ASSERT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
    // Stream 1 is the 5 s one; its neighbour of 12 s must not lend it its length.
    EXPECT_NEAR(importer->GetMovieInfo(0)->streams[1].duration, 5, 0.1) << name;
    const Owned<IAVSource> source(importer->CreateRawSource(0, 1, noStream));
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    while (source->ReadFrame(&audio, &video, nullptr, dtVideo)) {
    }
    EXPECT_TRUE(source->Eof()) << GetKavroException()->GetExceptionMsg();
  }
}

// Broadcasts and discs' files tell of a stream only with its packets.
TEST(Streams, AreKnownHoweverLateTheyBegin) {
  // Trimming alone would leave it to the muxer where the stream begins, so asStamped keeps the
  // original times: sound cut with atrim=6 has its first packet at 6 s.
  const std::string plain = "-f lavfi -i testsrc=s=160x120:r=25:d=12 ",
                    rich = "-f lavfi -i testsrc2=s=320x240:r=25:d=12,noise=alls=30:allf=t ",  // 1 MB a second
      sound = "-f lavfi -i sine=r=48000:d=12 ", coded = "-c:v mpeg2video -q:v 4 -g 3 -c:a mp2 ",
                    asStamped = coded + "-copyts -vsync passthrough ";
  // There is neither any in its first seconds nor at its end.
  const std::string whole = MakeClip("rich.mpg", rich + sound + coded),
                    middle = std::filesystem::path(whole).parent_path() / "middle-sound.mpg";
  std::string bytes(std::filesystem::file_size(whole), '\0');
  std::ifstream(whole, std::ios::binary).read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // The length is given because the mark begins with zeros. It is the start code of an MPEG sound
  // packet.
  const std::string mark("\0\0\1\xC0", 4);
  // Only the last byte of the code changes, so packet lengths stay valid. Sound is left between a
  // half and three quarters of the bytes, which at a steady rate is about 6 s to 9 s of 12.
  for (size_t at = 0; (at = bytes.find(mark, at)) != std::string::npos; ++at)
    if (at < bytes.size() / 2 || at > bytes.size() * 3 / 4) bytes[at + 3] = '\xBE';  // padding
  std::ofstream(middle, std::ios::binary) << bytes;

  const std::tuple<std::string, StreamType, int> films[] = {
      {MakeClip("late-sound.ts", rich + sound + "-af atrim=6 " + asStamped), stAudio, 6000},
      {MakeClip("late-latm.ts", rich + sound + "-af atrim=6 " + asStamped + "-c:a aac -mpegts_flags latm"),
       stAudio, 6000},
      {MakeClip("late-sound.mpg", plain + sound + "-af atrim=9 " + asStamped), stAudio, 9000},
      {middle, stAudio, 6000},
      {MakeClip("late-pictures.ts", plain + sound + "-vf trim=9 " + asStamped), stVideo, 9000},
      {MakeClip("late-pictures.mpg", plain + sound + "-vf trim=9 " + asStamped), stVideo, 9000}};
  for (const auto& [path, type, begin] : films) {
    SCOPED_TRACE(path);
    const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(path.c_str()));
    ASSERT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
    const MovieInfo& movie = *importer->GetMovieInfo(0);
    ASSERT_EQ(movie.streamCount, 2u);
    // The comparison serves as an index: 1 if the second stream has the wanted type, otherwise 0.
    const int id = movie.streams[movie.streams[1].type == type].id;
    // The same stream is asked for twice, decoded and compressed, and both must begin at the same
    // time.
    SMItemInfo items[] = {{id, type, false}, {id, type, true}};
    const Owned<IAVSource2> source(importer->CreateRawSource2(0, items, 2));
    ASSERT_TRUE(source) << GetKavroException()->GetExceptionMsg();
    EXPECT_NEAR(source->GetDuration(), 12000, 400);
    // For a stream that begins at 6000 the seeks go to 0, 5000 and 7000, and the first frames are
    // expected at 6000, 6000 and 7000.
    for (const int from : {0, begin - 1000, begin + 1000}) {
      ASSERT_TRUE(source->Seek(static_cast<unsigned>(from)));
      std::map<int, long long> first;  // ms
      // try_emplace keeps the first time of each item. An item that never comes is read as 0 below
      // and fails.
      for (FrameInfo frame; first.size() < 2 && source->ReadFrame(&frame, dtEither, -1);)
        first.try_emplace(frame.stream, TimeOf(frame) / audioTicksPerMs);
      for (const int item : {0, 1}) EXPECT_NEAR(double(first[item]), std::max(begin, from), 150) << from;
    }
  }
}

TEST(Streams, HaveTheirBitRatesInMatroskaToo) {
  const std::string path =
      MakeClip("rates.mkv",
               "-f lavfi -i testsrc2=s=320x240:r=25:d=6 -f lavfi -i anoisesrc=d=6:r=48000"
               " -c:v libx264 -c:a libopus -b:a 96k -vbr off");
  const MovieInfo* movie = nullptr;
  const Owned<IAVSource> source = OpenSource(path, &movie);
  const double pictures = movie->streams[0].bitRate, sound = movie->streams[1].bitRate;
  EXPECT_NEAR(sound, 96000, 5000);
  // Both rates together must make up the file: its bytes times 8 over 6 seconds.
  EXPECT_NEAR(pictures + sound, double(std::filesystem::file_size(path)) * 8 / 6, 10000);
}

TEST(Streams, HaveTheRateThatAnUnevenMPEG1KeepsToItself) {
  const std::string path = MakeClip("rates.mpg",
                                    "-f lavfi -i testsrc2=s=320x240:r=25:d=6 -f lavfi -i sine=d=6:r=48000"
                                    " -c:v mpeg1video -q:v 4 -c:a mp2 -b:a 128k");
  const MovieInfo* movie = nullptr;
  const Owned<IAVSource> source = OpenSource(path, &movie);
  // A fixed quantiser lets the rate of the pictures vary, so it is checked against the file size,
  // with the constant 128000 of the sound added.
  EXPECT_NEAR(movie->streams[0].bitRate + 128000, double(std::filesystem::file_size(path)) * 8 / 6, 20000);
}

TEST(Streams, ComeInTheOrderOfTheirTimesFromASeek) {
  const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(Film().c_str()));
  // frame.stream is the place in this list, not the id: item 1 is stream 2, item 2 is stream 1,
  // and the pictures come as items 0 and 4.
  SMItemInfo items[] = {{0, stVideo, true},
                        {2, stAudio, false},
                        {1, stAudio, true},
                        {3, stSubtitle, false},
                        {0, stVideo, false}};
  const Owned<IAVSource2> source(importer->CreateRawSource2(0, items, 5));
  ASSERT_TRUE(source) << GetKavroException()->GetExceptionMsg();
  ASSERT_TRUE(source->Seek(1500));
  std::vector<long long> times[5];
  long long latest = 0;
  for (FrameInfo frame; source->ReadFrame(&frame, dtEither, -1);) {
    const long long ms = TimeOf(frame) / audioTicksPerMs;
    EXPECT_EQ(frame.compressed, items[frame.stream].compress);
    // Streams are interleaved, so a frame may be up to 400 ms behind the latest one.
    EXPECT_GT(ms, latest - 400);
    latest = std::max(latest, ms);
    times[frame.stream].push_back(ms);
  }
  EXPECT_TRUE(source->Eof()) << GetKavroException()->GetExceptionMsg();
  // Compressed pictures can begin only at a key picture, here the one at 2000, which leaves 2 s of
  // 25 pictures.
  ASSERT_EQ(times[0].size(), 50u);
  EXPECT_NEAR(times[0].front(), 2000, 10);
  EXPECT_EQ(times[1].front(), 1500);
  // An AC-3 packet lasts 1536 samples, about 35 ms at 44.1 kHz, so the first one from 1500 on lies
  // within 1499 to 1535.
  EXPECT_NEAR(times[2].front(), 1517, 18);
  ASSERT_EQ(times[3].size(), 2u);
  // The first subtitle runs from 1000 to 2000 and is under way at the seek, so it is stamped with
  // the seek time.
  EXPECT_EQ(times[3].front(), 1500);
  // Decoded pictures begin with number 37, shown from 1480 to 1520, and go on to 99.
  EXPECT_EQ(times[4].size(), 63u);

  // Subtitles cannot be had compressed.
  SMItemInfo wrong{3, stAudio, true};
  EXPECT_FALSE(importer->CreateRawSource2(0, &wrong, 1));
}
