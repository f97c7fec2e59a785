/*
 * Runs whole conversions that copy packets, or in FileCopy bytes, and looks at the files they
 * leave. The usual test makes a film whose pictures carry their numbers, lets a worker convert it
 * with a profile, and reads back those numbers, the offset between sound and picture, or stream
 * facts. Refusals are checked by the reason that FailureOf returns. A range is a start and a
 * length in ms, and at 25 pictures a second one picture lasts 40 ms.
 */
#include "Worker.h"

using namespace testing;

namespace {
// With remux 1 the packets go over as they are; FileCopy uses 2 for the file's bytes.
const std::string streamCopy = "<Video/><Audio/><Custom remux='1'/>";
}

TEST(StreamCopy, HasTheSourcesPacketsInSync) {
  const std::pair<const char*, const char*> cases[] = {{"mp4", "mp4"}, {"mp4", "mkv"}, {"mkv", "mp4"},
                                                       {"mp4", "ts"},  {"ts", "mp4"},  {"ts", "mkv"}};
  for (const auto& [from, to] : cases) {
    SCOPED_TRACE(std::string(from) + " to " + to);
    const Folder folder;
    const std::string source = CountingFilm(std::string("count.") + from), dest = folder / "copy." + to;
    ASSERT_TRUE(Finishes({source, dest, streamCopy}));
    EXPECT_EQ(NumbersOf(dest), Counting(0, 200));
    // Compared with the source and not with 0, since an offset that the source has is to be kept.
    EXPECT_NEAR(OutOfSync(dest, 100), OutOfSync(source, 100), 0.002);
    // A std::string on one side compares the letters; two char pointers would compare addresses.
    if (from == std::string("ts") || to == std::string("ts")) continue;  // those wrap their packets
    for (const char* stream : {"v", "a"})
      EXPECT_EQ(Probe(dest, stream, "packet=data_hash"), Probe(source, stream, "packet=data_hash"));
  }
}

TEST(StreamCopy, BeginsWithTheKeyPictureBeforeItsRange) {
  const Folder folder;
  const std::string dest = folder / "copy.mp4";
  // Key pictures are 75 pictures, or 3 s, apart. A start at 4300 ms is picture 107, so the copy
  // goes back to 75, while 3000 ms is a key picture itself.
  const struct {
    std::string kind;
    int start, first;
  } cases[] = {{"mp4", 1000, 0}, {"mp4", 3000, 75}, {"mkv", 4300, 75}, {"ts", 4300, 75}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind + " from " + std::to_string(c.start));
    const std::string source = CountingFilm("few-keys." + c.kind, 6, "-g 75");
    ASSERT_TRUE(Finishes({source, dest, streamCopy, c.start, 6000 - c.start}));
    EXPECT_EQ(NumbersOf(dest), Counting(c.first, 150));
    EXPECT_NEAR(OutOfSync(dest, 100), OutOfSync(source, 100), 0.002);
    // The sound must go back with the picture and not begin at the range's own start.
    EXPECT_LT(std::stod(Probe(dest, "a", "packet=pts_time").at(0)), 0.03);
  }
  // Dropping the first 20 packets takes key picture 0 away. The next one is 75, beyond the second
  // that is asked for.
  const std::string late = MakeClip("late-key.h264", "-i " + CountingFilm("few-keys.ts", 6, "-g 75") +
                                                         R"( -an -c copy -bsf:v "noise=drop='lt(n,20)'")");
  EXPECT_THAT(FailureOf({late, folder / "none.mkv", streamCopy, 0, 1000}), HasSubstr("no key picture"));
}

TEST(StreamCopy, HasAllPicturesUpToTheEndOfItsRange) {
  const Folder folder;
  // Four B pictures between the others make groups of five, which the ends from 50 to 55 step
  // through.
  const std::string dest = folder / "copy.mp4",
                    source = CountingFilm("four-b.mp4", 8, "-bf 4 -x264-params b-adapt=0:b-pyramid=none");
  for (int end = 50; end < 56; ++end) {  // wherever that is between the pictures that others are made from
    ASSERT_TRUE(Finishes({source, dest, streamCopy, 0, end * 40}));
    std::vector<int> numbers = NumbersOf(dest);
    // The picture that the last B pictures refer to may come along from behind the end, but no
    // more than that one.
    if (numbers.back() >= end) numbers.pop_back();
    EXPECT_EQ(numbers, Counting(0, end));
  }
}

TEST(StreamCopy, TellsWhenToShowWhatAVIOnlyTellsWhenToDecode) {
  const Folder folder;
  const std::string source = CountingFilm("count.avi", 8, "-b_strategy 0"), dest = folder / "copy.mkv";
  ASSERT_TRUE(Finishes({source, dest, streamCopy, 3300, 2780}));
  EXPECT_EQ(NumbersOf(dest), Counting(75, 150));
  const std::vector<std::string> stamps = Probe(dest, "v", "frame=pts");
  // Matroska counts in ms here, so 25 pictures a second mean steps of 40, without a gap or a
  // doubled stamp.
  for (size_t i = 1; i < stamps.size(); ++i) ASSERT_EQ(std::stoi(stamps[i]) - std::stoi(stamps[i - 1]), 40);
}

TEST(StreamCopy, IsInSyncInAVIWhichOnlyCountsItsSound) {
  const Folder folder;
  const std::string dest = folder / "copy.avi";
  // 2000 ms falls on a picture, 2310 ms between two, as picture 57 begins at 2280.
  for (const auto& [source, start] : {std::pair(CountingFilm("count.mp4"), 2000),
                                      {CountingFilm("count.mp4"), 2310},
                                      {CountingFilm("ac3.mkv", 8, "-c:a ac3 -bf 0"), 2310},
                                      {CountingFilm("pcm.mov", 8, "-c:a pcm_s16le"), 2310}}) {
    SCOPED_TRACE(source + " from " + std::to_string(start));
    ASSERT_TRUE(Finishes({source, dest, streamCopy, start, 6000 - start}));
    EXPECT_NEAR(OutOfSync(dest, 100), 0, 0.005);
  }
  const std::string xvid = CountingFilm("xvid.avi", 8, "-c:v mpeg4 -q:v 2 -bf 2 -c:a mp3");
  ASSERT_TRUE(Finishes({xvid, dest, streamCopy, 2310, 3690}));
  // An AVI source may have an offset of its own, so that is the measure here.
  EXPECT_NEAR(OutOfSync(dest, 100), OutOfSync(xvid, 100), 0.005);
  ASSERT_TRUE(Finishes({xvid, dest, streamCopy}));
  EXPECT_THAT(Probe(dest, "v", "stream=avg_frame_rate"), ElementsAre("25/1"));
  const std::string plain = CountingFilm("plain.avi", 8, "-c:v mpeg4 -q:v 2 -c:a ac3");
  ASSERT_TRUE(Finishes({plain, dest, streamCopy, 1310}));
  // 0.017 s is still less than half a picture.
  EXPECT_NEAR(OutOfSync(dest, 100), OutOfSync(plain, 100), 0.017);
  EXPECT_THAT(Probe(dest, "v", "stream=avg_frame_rate"), ElementsAre("25/1"));
  for (const std::string codec : {"aac", "ac3", "mp3", "pcm_s16le"}) {
    // The sound begins half a second into the film. AVI has no stamp that could say so, and yet
    // the copy must be in sync.
    const std::string late = CountingFilm("late-" + codec + ".mkv", 8, "-af atrim=start=0.5 -c:a " + codec);
    ASSERT_TRUE(Finishes({late, dest, streamCopy})) << codec;
    EXPECT_NEAR(OutOfSync(dest, 100), 0, 0.005) << codec;
  }
  // Six seconds without sound are refused, not bridged.
  EXPECT_THAT(FailureOf({CountingFilm("late-sound.mkv", 8, "-af atrim=start=6"), dest, streamCopy}),
              HasSubstr("begins late"));
}

TEST(StreamCopy, LastsInAVIAsLongAsBefore) {
  const Folder folder;
  const std::string dest = folder / "copy.avi";
  for (const auto& [name, codec] : {std::pair("adpcm.avi", "adpcm_ima_wav"),
                                    {"ac3.avi", "ac3"},
                                    {"low-mp3.avi", "mp3 -ar 22050"},
                                    {"eac3.mp4", "eac3"},
                                    {"dts.mkv", "dca -strict -2"}}) {
    ASSERT_TRUE(Finishes({CountingFilm(name, 8, std::string("-c:v mjpeg -c:a ") + codec), dest, streamCopy}));
    // In AVI a sound packet's time follows from what comes before it, so a wrong size or rate in
    // the header would move the last one away from 8 s.
    EXPECT_NEAR(std::stod(Probe(dest, "a", "packet=pts_time").back()), 8, 0.1) << name;
  }
  ASSERT_TRUE(Finishes({CountingFilm("count.mp4"), dest, "<Video Codec='mpeg4'/><Audio Codec='dts'/>"}));
  EXPECT_NEAR(std::stod(Probe(dest, "a", "packet=pts_time").back()), 8, 0.1);
}

TEST(StreamCopy, KeepsOpusInSync) {
  const Folder folder;
  const std::string encoded = folder / "encoded.mkv";
  ASSERT_TRUE(Finishes(
      {CountingFilm("count.mp4"), encoded, "<Video Codec='h264' BitRate='500'/><Audio Codec='opus'/>"}));
  // Opus begins with samples that a player has to skip. If the file didn't tell of them, they
  // would show as an offset.
  EXPECT_NEAR(OutOfSync(encoded, 100), 0, 0.002);
  for (const auto& [source, start] :
       {std::pair(encoded, 0), {CountingFilm("opus.mp4", 8, "-c:a libopus"), 2000}}) {
    ASSERT_TRUE(Finishes({source, folder / "copy.mkv", streamCopy, start}));
    EXPECT_NEAR(OutOfSync(folder / "copy.mkv", 100), 0, 0.002) << source;
  }
}

TEST(StreamCopy, KeepsSoundInPacketsThatAreShorterThanTheFilesClockTells) {
  // Decodes to 16-bit samples, to compare what is heard and not how it is packed.
  const auto pcmOf = [](const std::string& path) {
    return OutputOf("ffmpeg -v error -i " + path + " -f s16le -");
  };
  const std::string tone = MakeClip("tone.wav", "-f lavfi -i sine=r=44100:d=3 -ac 2"), pcm = pcmOf(tone);
  // A TrueHD packet has 40 samples here, 0.9 ms, and one of this FLAC 32, 0.7 ms. Matroska's
  // stamps count whole ms, so neighbours can get the same one.
  const std::string trueHD = MakeClip("truehd.mkv", "-i " + tone + " -c:a truehd -strict -2"),
                    flac = MakeClip("flac.mkv", "-i " + tone + " -c:a flac -frame_size 32");
  const std::tuple<std::string, std::string, const char*> cases[] = {
      {trueHD, streamCopy, "a.mkv"},
      {trueHD, streamCopy, "a.mp4"},
      {flac, streamCopy, "a.mkv"},
      {flac, streamCopy, "a.mp4"},
      {tone, "<Audio Codec='truehd'/>", "a.mkv"},
      {tone, "<Audio Codec='mlp'/>", "a.mkv"}};
  for (const auto& [source, profile, name] : cases) {
    SCOPED_TRACE(source + profile + name);
    const Folder folder;
    ASSERT_TRUE(Finishes({source, folder / name, profile}));
    const std::string heard = pcmOf(folder / name);
    // 100 bytes are 25 stereo samples. These codecs lose nothing, so what comes before must be
    // equal to the byte.
    EXPECT_NEAR(static_cast<double>(heard.size()), static_cast<double>(pcm.size()), 100);
    EXPECT_EQ(heard.compare(0, pcm.size() - 100, pcm, 0, pcm.size() - 100), 0);
    EXPECT_NEAR(std::stod(Probe(folder / name, "", "format=duration").at(0)), 3, 0.01);
  }
  const Folder folder;
  ASSERT_TRUE(Finishes({trueHD, folder / "part.mp4", streamCopy, 1003, 1500}));
  EXPECT_NEAR(static_cast<double>(pcmOf(folder / "part.mp4").size()) / 4 / 44100, 1.5, 0.03);
  // Whose stamps must rise, by whole ms.
  EXPECT_THAT(FailureOf({flac, folder / "no.asf", streamCopy}), HasSubstr("some of it is lost"));
}

TEST(StreamCopy, TellsTheLengthOfAPartOfASong) {
  const Folder folder;
  const std::string song = MakeClip("song.flac", "-f lavfi -i sine=d=8"), part = folder / "part.flac";
  ASSERT_TRUE(Finishes({song, part, streamCopy, 2000, 3000}));
  const size_t samples = OutputOf("ffmpeg -v error -i " + part + " -f s16le -").size() / 2;
  EXPECT_NEAR(static_cast<double>(samples) / 44100, 3, 0.1);
  // The header must count the samples of the part, not the 8 s of the song.
  EXPECT_EQ(Probe(part, "a", "stream=duration_ts").at(0), std::to_string(samples));
  ASSERT_TRUE(Finishes({song, part, streamCopy}));
  EXPECT_EQ(Probe(part, "a", "stream=extradata_hash"), Probe(song, "a", "stream=extradata_hash"));
}

TEST(StreamCopy, WritesOnlyWhatCanBePlayed) {
  const Folder folder;
  ASSERT_TRUE(Finishes({CountingFilm("mpeg4.mp4", 8, "-c:v mpeg4 -q:v 2"), folder / "copy.ts", streamCopy}));
  EXPECT_EQ(NumbersOf(folder / "copy.ts"), Counting(0, 200));
  const std::string open = CountingFilm("open.mp4", 8, "-x264-params open-gop=1:b-adapt=0:keyint=24");
  // 2300 ms is picture 57 and keys come every 24, so the copy begins at 48. In open groups,
  // pictures shown before a key picture can follow it in the file and refer to the group before;
  // none of those may turn up.
  ASSERT_TRUE(Finishes({open, folder / "copy.ts", streamCopy, 2300}));
  EXPECT_EQ(NumbersOf(folder / "copy.ts"), Counting(48, 200));
  const std::string hevc =
      MakeClip("hevc.mp4", "-f lavfi -i color=d=0.2 -c:v libx265 -x265-params log-level=none");
  EXPECT_THAT(FailureOf({hevc, folder / "no.avi", streamCopy}), HasSubstr("can't hold hevc"));
  EXPECT_THAT(
      FailureOf({MakeClip("tone.ogg", "-f lavfi -i sine=d=1 -c:a libvorbis"), folder / "no.avi", streamCopy}),
      HasSubstr("can't hold vorbis"));
  const std::string tone = MakeClip("tone.m4a", "-f lavfi -i sine=d=3 -c:a aac");
  for (const char* name : {"no.wav", "no.ac3"})
    EXPECT_THAT(FailureOf({tone, folder / name, streamCopy}), HasSubstr(" aac"));
  // MPEG-TS has no place for the turn, so a copy would show the film on its side.
  const std::string turned = TurnedClip("turned.mp4", CountingFilm("count.mp4"), 90);
  EXPECT_THAT(FailureOf({turned, folder / "no.ts", streamCopy}), HasSubstr("pictures are turned"));
  // A refusal leaves no file behind.
  EXPECT_FALSE(std::filesystem::exists(folder / "no.ts"));
  const std::string source = CountingFilm("pcm.mov", 8, "-c:a pcm_s16le");
  for (const auto& [name, reason] : {std::pair("no.ts", "can't hold pcm_s16le"),
                                     {"no.mpg", "can't hold h264"},
                                     {"no.m3u8", "is not one file"}})
    EXPECT_THAT(FailureOf({source, folder / name, streamCopy}), HasSubstr(reason));
}

TEST(StreamCopy, KeepsWhatTheFileSaysOfItsPictures) {
  const Folder folder;
  // An odd height, oblong pixels, interlaced fields and, below, a turn: each is a fact that a copy
  // could drop while its packets stay intact.
  const std::string odd = MakeClip(
      "odd.mov", "-f lavfi -i testsrc=s=66x49:d=1 -vf setsar=2,setfield=tff -flags +ildct -c:v prores");
  const std::string source = TurnedClip("turned.mov", odd, 90);
  ASSERT_TRUE(Finishes({source, folder / "copy.mov", streamCopy}));
  const std::string facts =
      "stream=codec_tag_string,width,height,pix_fmt,field_order,sample_aspect_ratio,duration:stream_side_"
      "data=rotation";
  EXPECT_EQ(Probe(folder / "copy.mov", "v", facts), Probe(source, "v", facts));
  EXPECT_THAT(FailureOf({source, folder / "copy.mp4", streamCopy}), HasSubstr("can't hold prores"));
}

TEST(StreamCopy, HidesTheBeginningThatItsSourceHides) {
  const Folder folder;
  // Cutting at 2.8 s without encoding keeps the pictures from key picture 0 on in the file and
  // marks the first 70 as hidden.
  const std::string source =
      MakeClip("trimmed.mp4", "-ss 2.8 -i " + CountingFilm("few-keys.mp4", 6, "-g 75") + " -c copy");
  ASSERT_TRUE(Finishes({source, folder / "copy.mp4", streamCopy}));
  EXPECT_EQ(NumbersOf(folder / "copy.mp4"), NumbersOf(source));
}

TEST(StreamCopy, TakesARecordingThatBeginsInMidSound) {
  const Folder folder;
  const std::string whole = CountingFilm("whole.vob", 8, "-c:v mpeg2video -q:v 2 -c:a ac3 -f vob");
  const std::string source = MakeClip("cut.vob", "-ss 2.3 -i " + whole + " -c copy -f vob");
  // Makes sure that the clip really begins with a piece of a packet, as the AC-3 packets are
  // otherwise alike in size.
  ASSERT_NE(Probe(source, "a", "packet=size").at(0), Probe(source, "a", "packet=size").at(1));
  ASSERT_TRUE(Finishes({source, folder / "copy.mkv", streamCopy}));
  EXPECT_EQ(NumbersOf(folder / "copy.mkv"), NumbersOf(source));
}

TEST(StreamCopy, KeepsWhatTheFileSaysOfItself) {
  const Folder folder;
  // The language belongs to the stream, the title and the artist to the file.
  const std::string texts = " -metadata title=Beach -metadata artist=Ann -metadata:s:a:0 language=fra ";
  const std::string film = CountingFilm("texts.mp4", 8, texts),
                    song = MakeClip("texts.m4a", "-f lavfi -i sine=d=1" + texts);
  for (const std::string& source : {film, song}) {
    ASSERT_TRUE(Finishes({source, folder / "copy.mkv", streamCopy}));
    EXPECT_THAT(Probe(folder / "copy.mkv", "a", "stream_tags=language"), ElementsAre("fra"));
    EXPECT_THAT(Probe(folder / "copy.mkv", "", "format_tags=title,artist"),
                UnorderedElementsAre("Beach", "Ann"));
  }
}

TEST(FileCopy, HasTheSourcesBytes) {
  const Folder folder;
  for (const std::string& source :
       {CountingFilm("count.mp4"), MakeClip("photo.png", "-f lavfi -i testsrc -frames 1")}) {
    ASSERT_TRUE(Finishes({source, folder / "copy", "<Custom remux='2'/>"}));
    // EXPECT_EQ would print both files in full on a failure.
    EXPECT_TRUE(BytesOf(folder / "copy") == BytesOf(source));
  }
}
