/*
 * Runs the real converter on small films made by FFmpeg, with profiles that list several streams
 * and chapters, and checks what it wrote or why it refused. A test makes a clip, describes the
 * wanted streams with Streams(), often joins clips with SaveTimeline(), and hands a Task to
 * Finishes() or FailureOf(). The result is then read back by Probe(), NumbersOf(), OutOfSync() and
 * SubtitlesOf(). Since pictures carry their numbers and clicks mark full seconds, expected values
 * follow from 25 pictures a second. Outputs lie in a Folder that is deleted when its scope ends.
 */
#include "Worker.h"

using namespace testing;
using namespace AVBased;

namespace {

// Two sounds, of which the second ends early, subtitles and chapters.
std::string RichFilm() {
  // The texts are needed just while the clip is made: the folder is deleted after the return value
  // has been built.
  const Folder folder;
  std::ofstream(folder / "a.srt")
      << "1\n00:00:01,000 --> 00:00:03,000\nfirst\n\n2\n00:00:05,000 --> 00:00:05,500\nsecond\n";
  std::ofstream(folder / "chapters") << ";FFMETADATA1\n[CHAPTER]\nTIMEBASE=1/1\nSTART=0\nEND=4\ntitle=One\n"
                                        "[CHAPTER]\nTIMEBASE=1/1\nSTART=4\nEND=8\ntitle=Two\n";
  // Inputs 0 and 1 are pictures and sound, 2 the subtitles, 3 the chapters. The order of -map
  // makes the subtitles stream 0, the pictures 1, the English sound 2 and the French one, cut at 6
  // s, 3. The URLs in the tests below rely on these ids.
  return MakeClip("rich.mkv",
                  CountingInputs("25", 8, 8) + "-i " + folder / "a.srt" + " -i " + folder / "chapters" +
                      " -map 2 -map 0 -map 1 -map 1 -map_chapters 3 -filter:a:1 atrim=end=6 -c:a flac"
                      " -c:s srt -c:a:0 pcm_s16le -c:v libx264 -qp 10 -g 25 -sc_threshold 0"
                      " -metadata:s:a:0 language=eng -metadata:s:a:1 language=fra");
}

std::string Streams(const std::string& streams, const std::string& chapters = "") {
  // An empty chapter list keeps the chapters of the source; a filled one replaces them.
  return "<Custom MultiStream='1'><StreamParams>" + streams + "</StreamParams><ChapterParams>" + chapters +
         "</ChapterParams></Custom>";
}

std::string SubtitlesOf(const std::string& path) {
  // Turned into SRT, subtitles of different codecs can be compared as the same kind of text.
  return OutputOf("ffmpeg -v error -i " + path + " -map 0:s -f srt -");
}

}  // namespace

TEST(MultiStream, WritesWhatTheProfileLists) {
  const Folder folder;
  const std::string dest = folder / "film.mkv";
  // The source is named without a query, so the entries take its streams by kind and in order: the
  // first AudioParam gets the English sound, the second the French. A Language given in the
  // profile wins over that of the source, even for a copied stream.
  ASSERT_TRUE(Finishes(
      {RichFilm(), dest,
       Streams(
           "<VideoParam Remux='1'/><AudioParam AudioCodecName='ac3' AudioBitrate='192000' Language='deu'/>"
           "<AudioParam Remux='1'/><SubtitleParam Remux='1' Language='spa'/>")}));
  // The order is that of the profile, although the subtitles come first in the source. The
  // pictures have no language and so yield one value.
  EXPECT_THAT(Probe(dest, "", "stream=codec_name:stream_tags=language"),
              ElementsAre("h264", "ac3", "deu", "flac", "fra", "subrip", "spa"));
  EXPECT_THAT(Probe(dest, "", "chapter=start_time:chapter_tags=title"),
              ElementsAre("0.000000", "One", "4.000000", "Two"));
  // Equal hashes of all packets show that the pictures were copied and not encoded again.
  EXPECT_EQ(Probe(dest, "v", "packet=data_hash"), Probe(RichFilm(), "v", "packet=data_hash"));
  // Picture 100 stands at 4 s, where a click begins and the shorter sound still runs.
  for (const int sound : {0, 1}) EXPECT_NEAR(OutOfSync(dest, 100, sound), 0, 0.005);
  EXPECT_THAT(SubtitlesOf(dest), AllOf(HasSubstr("first"), HasSubstr("00:00:05,0"), HasSubstr("second")));
}

TEST(MultiStream, WritesTheRangeOfWhatTheURLListsInTwoPasses) {
  const Folder folder;
  const std::string dest = folder / "film.mp4";
  // Each compress belongs to the id before it. Sound 3 is listed before 2, so French comes out
  // first. The numbers at the end are the start and the length in ms and the passes.
  ASSERT_TRUE(
      Finishes({RichFilm() + "?movieid=0&vstreamid=1&compress=0&astreamid=3&compress=0&astreamid=2&compress=0"
                             "&subtitleid=0&compress=0",
                dest,
                Streams("<VideoParam VideoCodecName='h264' VideoBitrate='200' FourCC='avc3'/><AudioParam "
                        "AudioCodecName='aac'/>"
                        "<AudioParam AudioCodecName='alac'/><SubtitleParam SubtitleCodecName='mov_text'/>",
                        "<ChapterParam start='0' end='5000' name='Mine'/>"),
                2000, 5000, 2}));
  EXPECT_THAT(Probe(dest, "a", "stream=codec_name:stream_tags=language"),
              ElementsAre("aac", "fra", "alac", "eng"));
  EXPECT_THAT(Probe(dest, "v", "stream=codec_tag_string"), ElementsAre("avc3"));
  EXPECT_THAT(Probe(dest, "", "chapter_tags=title"), ElementsAre("Mine"));
  // From 2 s for 5 s at 25 pictures a second: 2 * 25 = 50 up to, but without, 7 * 25 = 175.
  EXPECT_EQ(NumbersOf(dest), Counting(50, 175));
  for (const int sound : {0, 1}) EXPECT_NEAR(OutOfSync(dest, 100, sound), 0, 0.005);
  // The first text, at 1 to 3 s, loses the second before the range and moves to 0 to 1 s; the
  // other moves from 5 to 3 s.
  EXPECT_THAT(SubtitlesOf(dest),
              AllOf(HasSubstr("00:00:00,000 --> 00:00:01,000"), HasSubstr("00:00:03,000 --> 00:00:03,500")));
}

TEST(MultiStream, JoinsTheClipsOfATimeline) {
  // Sound 2 is encoded and sound 3 and the subtitles are copied in both rounds; just the pictures
  // change. The URL's compress and the profile's Remux have to change together.
  for (const std::string copied : {"0", "1"}) {
    SCOPED_TRACE("pictures copied: " + copied);
    const Folder folder;
    const std::string timeline = folder / "film.qvl", dest = folder / "film.mkv";
    const std::string clip = RichFilm() + "?movieid=0&vstreamid=1&compress=" + copied +
                             "&astreamid=2&compress=0&astreamid=3&compress=1&subtitleid=0&compress=1";
    // 4000 ms is picture 100, a key picture, so copying can begin exactly there. The joint lies at
    // 3 s of the result.
    SaveTimeline(timeline, {{clip, 4000, 7000}, {clip, 0, 2000}});
    ASSERT_TRUE(Finishes(
        {timeline, dest,
         Streams(
             "<VideoParam VideoCodecName='h264' VideoBitrate='300' Remux='" + copied +
                 "'/><AudioParam AudioCodecName='flac'/><AudioParam Remux='1'/><SubtitleParam Remux='1'/>",
             "<ChapterParam start='3000' end='5000' name='Second'/>")}));
    std::vector<int> numbers = Counting(100, 175);
    for (const int number : Counting(0, 50)) numbers.push_back(number);
    EXPECT_EQ(NumbersOf(dest), numbers);
    // One picture from each clip: 125 is shown at 1 s of the result, 25 at 3 + 1 = 4 s. A shift
    // that arises at the joint shows in the second.
    for (const int picture : {125, 25}) EXPECT_NEAR(OutOfSync(dest, picture), 0, 0.005);
    // This sound ends at 6 s, a second before its first clip does, so the pieces of the streams
    // differ in length at the joint.
    EXPECT_NEAR(OutOfSync(dest, 125, 1), 0, 0.005);
    // The text at 5 s comes at 5 - 4 = 1 s. The one at 1 to 3 s is cut by the end of its clip at 2
    // s and moves behind the joint, to 4 to 5 s.
    EXPECT_THAT(SubtitlesOf(dest), AllOf(HasSubstr("00:00:01,000 --> 00:00:01,500"),
                                         HasSubstr("00:00:04,000 --> 00:00:05,000")));
    EXPECT_THAT(Probe(dest, "", "chapter_tags=title"), ElementsAre("Second"));
  }
}

TEST(MultiStream, TakesWhatTheProfileLeavesOpenFromEachTrackOfATimeline) {
  const Folder folder;
  const std::string clip =
      MakeClip("tracks.mkv",
               "-f lavfi -i color=s=64x48:r=25:d=1 -f lavfi -i anullsrc=cl=mono:r=44100:d=1 "
               "-f lavfi -i anullsrc=cl=5.1:r=48000:d=1 -map 0 -map 1 -map 2 -c:a flac "
               "-metadata:s:a:0 language=eng -metadata:s:a:1 language=fra");
  // Neither AudioParam gives a sample rate or channels. The two tracks differ in both, so values
  // taken from the wrong track would show.
  const Task task{folder / "film.qvl", folder / "film.mkv",
                  Streams("<VideoParam VideoCodecName='mpeg4'/><AudioParam AudioCodecName='flac'/>"
                          "<AudioParam AudioCodecName='flac'/>")};
  SaveTimeline(task.source,
               {{clip + "?movieid=0&vstreamid=0&compress=0&astreamid=1&compress=0&astreamid=2&compress=0"}});
  ASSERT_TRUE(Finishes(task));
  EXPECT_THAT(Probe(task.dest, "a", "stream=sample_rate,channels:stream_tags=language"),
              ElementsAre("44100", "1", "eng", "48000", "6", "fra"));
}

TEST(MultiStream, ClearsTheSubtitlesOfABroadcast) {
  const Folder folder;
  std::ofstream(folder / "a.xml") << "<subpictures format='PAL'><stream><spu start='00:00:01.00' "
                                     "end='00:00:02.00' image='"
                                  << folder / "a.png"
                                  << "'/></stream></subpictures>";
  OutputOf("ffmpeg -v error -f lavfi -i color=white:s=200x40,format=rgba -frames:v 1 " + folder / "a.png");
  const std::string film = MakeClip("gray.mpg", "-f lavfi -i color=gray:s=720x576:r=25:d=4 -target pal-dvd");
  OutputOf("spumux -m dvd " + folder / "a.xml" + " < " + film + " 2>/dev/null > " + folder / "a.mpg");
  // The first subtitle packet comes late in the stream. A large probe size lets FFmpeg find its
  // parameters before it writes the header.
  OutputOf("ffmpeg -v error -probesize 50M -i " + folder / "a.mpg" +
           " -map 0:v -map 0:s -c:v mpeg4 -c:s copy " + folder / "a.mkv");

  const std::string streams = Streams(
      "<VideoParam VideoCodecName='mpeg2video' VideoBitrate='1000'/>"
      "<SubtitleParam SubtitleCodecName='dvbsub'/>");
  ASSERT_TRUE(Finishes({folder / "a.mkv", folder / "a.ts", streams}));
  // The second run reads what the first wrote, so DVB subtitles are tested as input too.
  ASSERT_TRUE(Finishes({folder / "a.ts", folder / "again.ts", streams}));
  // A DVD subtitle carries its end time in its one packet. In DVB the picture is taken away by a
  // packet of its own, hence one at 1 s and one at 2 s.
  for (const std::string name : {"a.ts", "again.ts"})
    EXPECT_THAT(Probe(folder / name, "s", "packet=pts_time"),
                ElementsAre(StartsWith("1.0"), StartsWith("2.0")));
}

TEST(MultiStream, CopiesAClipOfATimelineFromItsFirstKeyPictureThatIsShown) {
  const Folder folder;
  const std::string timeline = folder / "film.qvl", dest = folder / "film.mkv";
  // It begins with ten pictures that its edit list hides.
  const std::string clip = MakeClip("edited.mov", "-ss 1.4 -i " + CountingFilm("count.mp4") + " -c copy") +
                           "?movieid=0&vstreamid=0&compress=1";
  // Time 0 of the clip is 1.4 s of the counting film, so 600 ms is 2 s or picture 50, a key
  // picture, and 1600 ms is picture 75. The second clip starts at picture 35, but the first key
  // picture shown is again 50. Both give 50 to 74, together 50 pictures.
  SaveTimeline(timeline, {{clip, 600, 1600}, {clip, 0, 1600}});
  ASSERT_TRUE(Finishes({timeline, dest, Streams("<VideoParam Remux='1'/>")}));
  const std::vector<int> numbers = NumbersOf(dest);
  EXPECT_EQ(numbers.size(), 50u);
  EXPECT_THAT(numbers, Each(AllOf(Ge(50), Lt(75))));
  // 0 to 500 ms is 1.4 to 1.9 s of the film, between the key pictures at 1 and 2 s, so nothing in
  // it can start a copy.
  SaveTimeline(timeline, {{clip, 600, 1600}, {clip, 0, 500}});
  EXPECT_THAT(FailureOf({timeline, dest, Streams("<VideoParam Remux='1'/>")}), HasSubstr("no key picture"));
}

TEST(MultiStream, CopiesEachClipOfATimelineFromTheKeyPictureBeforeItsStart) {
  const Folder folder;
  const std::string clip =
      CountingFilm("few-keys.mp4", 6, "-g 75") + "?movieid=0&vstreamid=0&compress=1&astreamid=1&compress=1";
  const std::string inner = folder / "inner.qvl", outer = folder / "outer.qvl", cut = folder / "cut.qvl",
                    dest = folder / "film.mp4";
  // Key pictures stand at 0 and 75. The first clip starts at picture 5 and is copied from 0, the
  // second starts at 100 and is copied from 75. The timeline still counts 2.8 + 2 = 4.8 s, though
  // 6 s of pictures are written.
  SaveTimeline(inner, {{clip, 200, 3000}, {clip, 4000, 6000}});
  SaveTimeline(outer, {{inner}});
  SaveTimeline(cut, {{inner, 0, 4800}});
  // The starts count in the timeline: 4000 ms lies 1.2 s into the second clip, at 5.2 s of the
  // film, and goes back to picture 75. From 2800 ms for 1800 ms ends at 4 + 1.8 = 5.8 s, which is
  // picture 145. The last three cases put one timeline inside another.
  const struct {
    std::string source;
    int start, length;  // of the timeline, which tells 4.8 s
    int first, end;
  } cases[] = {{inner, 0, -1, 0, 150},   {inner, 1000, -1, 0, 150}, {inner, 4000, -1, 75, 150},
               {inner, 0, 4800, 0, 150}, {inner, 0, 2800, 0, 75},   {inner, 2800, 1800, 75, 145},
               {outer, 0, -1, 0, 150},   {outer, 0, 4800, 0, 150},  {cut, 0, -1, 0, 150}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source + " from " + std::to_string(c.start) + " for " + std::to_string(c.length));
    ASSERT_TRUE(Finishes(
        {c.source, dest, Streams("<VideoParam Remux='1'/><AudioParam Remux='1'/>"), c.start, c.length}));
    EXPECT_EQ(NumbersOf(dest), Counting(c.first, c.end));
    // The picture must be among those written and stand at a full second, where a click is. Copied
    // AAC can be cut only between packets, here of 1024 samples or 21 ms, so the margin is wider
    // than for encoded sound.
    EXPECT_NEAR(OutOfSync(dest, c.end > 125 ? 125 : 50), 0, 0.02);
  }
}

TEST(MultiStream, IsNoFilmWhosePicturesBeginLongAfterItsSound) {
  const Folder folder;
  // Dropping the first five video packets takes away the key picture at 0. The next one is picture
  // 75, so nothing can be decoded for 3 s while the sound runs from the start.
  const std::string late = MakeClip("late-key.mkv", "-i " + CountingFilm("few-keys.mp4", 6, "-g 75") +
                                                        R"( -c copy -bsf:v "noise=drop='lt(n,5)'")");
  EXPECT_THAT(
      FailureOf({late, folder / "film.mp4", Streams("<VideoParam Remux='1'/><AudioParam Remux='1'/>")}),
      HasSubstr("have no pictures"));
  // A refusal leaves no half-written film behind.
  EXPECT_FALSE(std::filesystem::exists(folder / "film.mp4"));
}

TEST(MultiStream, JoinsCopiedClipsWhoseGroupsAreOpenOrSaysWhyNot) {
  // The two pictures before each key picture are made from it.
  const std::string steps = "keyint=24:min-keyint=24:scenecut=0:bframes=2:b-adapt=0:open-gop=1";
  // A huge threshold keeps scene changes from adding key pictures, so that these stay at multiples
  // of 24, which the times below count on.
  const std::string mpeg = " -q:v 2 -g 24 -bf 2 -sc_threshold 1000000000";
  const std::string hevc = "-c:v libx265 -x265-params log-level=none:pools=1:qp=10:" + steps;
  const std::pair<std::string, std::string> cases[] = {
      {"hevc.mp4", hevc},
      {"hevc.ts", hevc},
      {"mpeg2.ts", "-c:v mpeg2video" + mpeg},
      {"mpeg4.mp4", "-c:v mpeg4" + mpeg},
      {"h264.mp4", "-c:v libx264 -qp 10 -x264-params " + steps},
      {"h264.ts", "-c:v libx264 -qp 10 -x264-params " + steps}};
  for (const auto& [name, codec] : cases) {
    SCOPED_TRACE(name);
    const Folder folder;
    const std::string streams = "?movieid=0&vstreamid=0&compress=1";
    const std::string film = MakeClip("open-" + name, CountingInputs("25", 8, 8) + "-an " + codec);
    const Task task{folder / "film.qvl", folder / "film.mp4", Streams("<VideoParam Remux='1'/>")};
    // 3840 ms is picture 96 and 4960 ms picture 124. The second clip starts with the film itself,
    // where no earlier group can be missing, so this joint works in every one of the formats.
    SaveTimeline(task.source, {{film + streams, 3840, 4960}, {film + streams, 0, 1000}});
    ASSERT_TRUE(Finishes(task));
    EXPECT_EQ(NumbersOf(task.dest), Counting({{96, 124}, {0, 25}}));

    // Now the later clips begin at the key pictures 24 and 144 in mid-film. The pictures just
    // before these follow them in the file but also need the group before, which is not in the
    // result, so they must not appear.
    SaveTimeline(task.source,
                 {{film + streams, 3840, 4960}, {film + streams, 960, 2080}, {film + streams, 5760, 7000}});
    // For H.264 such a joint is refused with a reason instead of being written.
    if (name.starts_with("h264")) {
      EXPECT_THAT(FailureOf(task), HasSubstr("open group"));
      continue;
    }
    ASSERT_TRUE(Finishes(task));
    EXPECT_EQ(NumbersOf(task.dest), Counting({{96, 124}, {24, 52}, {144, 175}}));
  }
}

TEST(MultiStream, CopiedSoundDoesNotFallBehindFromJointToJoint) {
  const Folder folder;
  const std::string clip =
      CountingFilm("ac3.mov", 8, "-c:a ac3") + "?movieid=0&vstreamid=0&compress=1&astreamid=1&compress=1";
  // AC-3 packets hold 1536 samples, 32 ms at 48 kHz, so one second is 31.25 packets. Rounded up to
  // 32 at each of six joints, the sound would be 6 * 24 = 144 ms late by the end.
  std::vector<Clip> clips(6, {clip, 3000, 4000});
  // Picture 125 occurs in this last clip alone, behind all the joints, so that any drift has added
  // up where it is measured.
  clips.push_back({clip, 4000, 6000});
  const Task task{folder / "film.qvl", folder / "film.mkv",
                  Streams("<VideoParam Remux='1'/><AudioParam Remux='1'/>")};
  SaveTimeline(task.source, clips);
  ASSERT_TRUE(Finishes(task));
  EXPECT_NEAR(OutOfSync(task.dest, 125), 0, 0.02);
}

TEST(MultiStream, CopiedSoundThatEndsEarlyOrInMidPacketKeepsUpFromJointToJoint) {
  const std::string streams = "?movieid=0&vstreamid=0&compress=1&astreamid=1&compress=1";
  // The pictures of the joined clips end at 2 s. Sound that ends at 1.7 s leaves a gap of 0.3 s at
  // each joint, while 2.01 s runs a little beyond the pictures.
  const struct {
    std::string from, to, codec, soundEnd;
  } cases[] = {{"mp4", "mp4", "aac", "1.7"},
               {"mp4", "avi", "aac", "1.7"},
               {"mp4", "mp4", "aac", "2.01"},
               {"ts", "mp4", "aac", "1.7"},
               {"mkv", "mkv", "libopus", "2"}};
  for (const auto& c : cases) {
    const std::string name = c.codec + c.soundEnd + "." + c.from, codec = "-c:a " + c.codec;
    SCOPED_TRACE(name + " to " + c.to);
    std::vector<Clip> clips(
        4, {CountingFilm(name, 8, codec + " -vf trim=end=2 -af atrim=end=" + c.soundEnd) + streams});
    const std::string last = CountingFilm("whole-" + name, 8, codec);
    clips.push_back({last + streams});
    const Folder folder;
    const Task task{folder / "film.qvl", folder / "film." + c.to,
                    Streams("<VideoParam Remux='1'/><AudioParam Remux='1'/>")};
    SaveTimeline(task.source, clips);
    ASSERT_TRUE(Finishes(task));
    // The trimmed clips end before picture 50, so 125 is found in the last clip, at 8 + 5 = 13 s.
    // The clip's own offset is taken as the measure, because its encoding may shift the sound by
    // itself.
    EXPECT_NEAR(OutOfSync(task.dest, 125), OutOfSync(last, 125), 0.02);
  }
}

TEST(MultiStream, LeavesOutWhatACopiedRecordingMakesFromPicturesBeforeItsStart) {
  const Folder folder;
  const std::string whole =
      CountingFilm("open.ts", 8, "-c:v mpeg2video -q:v 2 -g 24 -bf 2 -sc_threshold 1000000000 -c:a mp2");
  const std::string streams = "?movieid=0&vstreamid=0&compress=1";
  // As an output option with copying, -ss lets the pictures begin at the next key picture after
  // 1.5 s, number 48 at 1.92 s. The two shown before it are in the file, but the group they also
  // need is gone.
  const std::string recording = MakeClip("recording.ts", "-i " + whole + " -ss 1.5 -c copy");
  const Task task{folder / "film.qvl", folder / "film.mkv", Streams("<VideoParam Remux='1'/>")};
  SaveTimeline(task.source, {{whole + streams}, {recording + streams}});
  ASSERT_TRUE(Finishes(task));
  // The recording gives 48 to 199, without 46 and 47.
  EXPECT_EQ(NumbersOf(task.dest), Counting({{0, 200}, {48, 200}}));
}

TEST(MultiStream, CopiesNoClipsIntoOneStreamThatAreDecodedOrShownDifferently) {
  const std::string film = CountingFilm("count.mp4"), streams = "?movieid=0&vstreamid=0&compress=1";
  // The first differs in its entropy coding, which the decoder's settings describe; the second has
  // the same pictures, turned by 90 degrees. Copying can level out neither within one stream.
  for (const std::string& other :
       {CountingFilm("cavlc.mp4", 8, "-coder 0"), TurnedClip("upright.mp4", film, 90)}) {
    const Folder folder;
    SaveTimeline(folder / "film.qvl", {{film + streams}, {other + streams}});
    EXPECT_THAT(FailureOf({folder / "film.qvl", folder / "film.mp4", Streams("<VideoParam Remux='1'/>")}),
                HasSubstr("encoded differently"));
  }
}

TEST(MultiStream, ShowsOverlappingSubtitlesTogetherWhereOnlyOneCanStand) {
  const Folder folder;
  // Two texts begin together and a third begins before the longer one ends, so the starts and ends
  // cut the time at 1, 2, 3, 4 and 5 s.
  std::ofstream(folder / "a.srt") << "1\n00:00:01,000 --> 00:00:04,000\nlong\n\n"
                                     "2\n00:00:01,000 --> 00:00:02,000\n<i>short</i>\n\n"
                                     "3\n00:00:03,000 --> 00:00:05,000\nlate\n\n"
                                     "4\n00:00:06,000 --> 00:00:07,000\nalone\n";
  const std::string source = CountingFilm("overlap.mkv", 8, "-an"), dest = folder / "film.mp4";
  ASSERT_TRUE(
      Finishes({MakeClip("overlaps.mkv", "-i " + source + " -i " + folder / "a.srt" + " -c copy"), dest,
                Streams("<VideoParam Remux='1'/><SubtitleParam SubtitleCodecName='mov_text'/>")}));
  std::string text = SubtitlesOf(dest);
  std::erase(text, '\r');
  // Between two cuts stands everything that is visible then, in the order of the source and with
  // its markup. From 5 to 6 s nothing is shown, so no entry is written, and the lone text passes
  // unchanged.
  EXPECT_EQ(text,
            "1\n00:00:01,000 --> 00:00:02,000\nlong\n<i>short</i>\n\n"
            "2\n00:00:02,000 --> 00:00:03,000\nlong\n\n"
            "3\n00:00:03,000 --> 00:00:04,000\nlong\nlate\n\n"
            "4\n00:00:04,000 --> 00:00:05,000\nlate\n\n"
            "5\n00:00:06,000 --> 00:00:07,000\nalone\n\n");
}

TEST(MultiStream, RefusesWhatTheFilmOrTheFileCannotGive) {
  const std::string copied = "<AudioParam Remux='1'/>";
  // The film has two sounds, so a third entry finds none. Its subtitles are text, which cannot
  // become the pictures of DVD subtitles.
  const std::pair<std::string, const char*> cases[] = {
      {"", "Bad profile format"},
      {copied + copied + copied, "Bad stream id"},
      {"<SubtitleParam SubtitleCodecName='dvdsub'/>", "can't be turned into"},
      {"<VideoParam VideoCodecName='nothing'/>", "There is no encoder"},
  };
  for (const auto& [streams, reason] : cases) {
    const Folder folder;
    EXPECT_THAT(FailureOf({RichFilm(), folder / "film.mkv", Streams(streams)}), HasSubstr(reason));
    // The worker's files lie in a folder of their own, so whatever is found here would come from
    // the refused film.
    EXPECT_TRUE(folder.IsEmpty());
  }
}

TEST(MultiStream, HoldsNoFilmInMemoryForSubtitlesThatAreSilent) {
  const Folder folder;
  std::ofstream(folder / "a.srt")
      << "1\n00:00:00,000 --> 00:00:01,000\nfirst\n\n2\n00:09:50,000 --> 00:09:51,000\nlast\n";
  std::string tracks, copies;
  // Ten copies of 600 s at 16000 samples of two bytes make 10 * 19.2 = 192 MB. If the sound had to
  // wait for the next subtitle at 590 s, nearly all of it would pile up in memory.
  for (int i = 0; i < 10; ++i) tracks += " -map 0", copies += "<AudioParam Remux='1'/>";
  const std::string source = MakeClip("long.mkv", "-f lavfi -i anullsrc=r=16000:cl=mono:d=600 -i " +
                                                      folder / "a.srt" + tracks + " -map 1 -c:a pcm_s16le");
  Worker worker({source, folder / "copy.mkv", Streams(copies + "<SubtitleParam Remux='1'/>")});
  worker.Start();
  long most = 0;  // KB
  while (!worker.process.Wait(1)) most = std::max(most, worker.MemoryInUse());
  ASSERT_EQ(worker.Finish(), tsFinished) << worker.Reason();
  EXPECT_GT(std::filesystem::file_size(folder / "copy.mkv"), 190'000'000u);
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // those keep what was freed
  EXPECT_LT(most, 100'000);
#endif
  EXPECT_THAT(SubtitlesOf(folder / "copy.mkv"), HasSubstr("00:09:50,000"));
}
