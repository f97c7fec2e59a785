/*
 * Runs whole encodings and checks the files by what can be seen and heard in them. A typical test
 * makes a source with ffmpeg, has a worker convert it into a folder of its own, and reads back
 * picture numbers, decoded sound or stream facts. Many sources are awkward on purpose: pictures
 * begin late, end early or stand for long, and sound starts late or pauses. The split tests add up
 * what the parts hold to see that nothing is missing, and the timecode tests count on from the
 * source's first picture.
 */
#include <map>

#include "Worker.h"

using namespace testing;

namespace {

// passthrough keeps the gap where pictures 1 to 174 were; otherwise ffmpeg could fill it with
// copies. The next picture is 175, and 175 / 25 is 7 s.
std::string StillFilm() {  // its first picture stands for 7 s
  return CountingFilm("still.mp4", 8, "-vf \"select='not(between(n,1,174))'\" -fps_mode passthrough");
}

// Takes an unsigned 8-bit sample, in which silence is 128. A char may be signed, and 200 would
// then be -56 and never count as loud.
bool IsLoud(char sample) { return static_cast<uint8_t>(sample) > 160; }

}  // namespace

TEST(AccurateTrim, HasExactlyThePicturesOfItsRange) {
  const std::string even = CountingFilm("count.mp4");
  // From the third second on, pictures come at half their rate, as a phone's do in the dark.
  const std::string uneven =
      CountingFilm("uneven.mp4", 8, "-vf \"setpts='if(lt(N,50),N,2*N-50)/25/TB'\" -fps_mode passthrough");
  // A picture is in if it begins within the range. 1230 ms lies between pictures 30 (1200) and 31
  // (1240), so 31 is the first, and an end at 3230 ms still takes 80. In the uneven film the end
  // at 4000 ms is where 2 * N - 50 = 100, so 75 is the first one out. A length of -1 runs to the
  // end.
  const struct {
    const std::string& source;
    const char* video;
    int start, length, first, end;
  } cases[] = {{even, "", 1200, 2000, 30, 80},
               {even, "Codec='mpeg4' FrameRate='10'", 1230, 2000, 31, 81},
               {even, "Codec='mpeg2video'", 1210, -1, 31, 200},
               {uneven, "", 1000, 3000, 25, 75}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source + c.video);
    const Folder folder;
    const std::string dest = folder / "trim.mp4";
    // remux 3 asks for the exact range and keeps all its pictures, even where the profile says
    // FrameRate 10.
    ASSERT_TRUE(Finishes({c.source, dest,
                          "<Video BitRate='500' " + std::string(c.video) + "/><Audio/><Custom remux='3'/>",
                          c.start, c.length}));
    EXPECT_EQ(NumbersOf(dest), Counting(c.first, c.end));
    // Picture 50 is at 2 s, inside every range above.
    EXPECT_NEAR(OutOfSync(dest, 50), 0, 0.005);
  }
}

TEST(Encode, KeepsTheSoundUnderAPictureThatStandsForLong) {
  const Folder folder;
  const std::string dest = folder / "film.mkv";
  // Within 3500 ms no second picture comes at all, since the next is at 7 s.
  for (const int length : {-1, 3500}) {
    ASSERT_TRUE(Finishes({StillFilm(), dest,
                          "<Video Codec='mpeg4' BitRate='500' FrameRate='25'/><Audio Codec='pcm_s16le'/>", 0,
                          length}));
    // The click at 3 s lies in the midst of the first picture's 7 s.
    const std::string sound = OutputOf("ffmpeg -v error -i " + dest + " -af atrim=2.5:3.5 -f u8 -");
    EXPECT_TRUE(std::ranges::any_of(sound, IsLoud)) << length;
  }
}

TEST(AccurateTrim, EndsWithItsRange) {
  const Folder folder;
  const std::string trim = "<Video/><Audio Codec='pcm_s16le'/><Custom remux='3'/>",
                    dest = folder / "trim.mkv";
  ASSERT_TRUE(Finishes({StillFilm(), dest, trim, 0, 1500}));
  // 1.5 s of 48000 one-byte samples. The sound must stop with the range, though the picture stands
  // on.
  EXPECT_EQ(OutputOf("ffmpeg -v error -i " + dest + " -f u8 -").size(), 72000u);
  // No picture begins between 1210 and 1220 ms: 30 is at 1200 and 31 at 1240.
  EXPECT_THAT(FailureOf({CountingFilm("count.mp4"), dest, trim, 1210, 10}), HasSubstr("The range is empty"));
}

TEST(AccurateTrim, FindsItsStartWhereFewPicturesHaveStamps) {
  const Folder folder;
  // Every processor codes it alike: where a picture's start mark lies across two packs, FFmpeg gives its
  // stamp to another one.
  const std::string source =
      CountingFilm("tiny.vob", 8, "-c:v mpeg2video -dct int -q:v 2 -g 12 -bf 2 -c:a ac3");
  const std::string dest = folder / "trim.mkv";
  for (const int first : {31, 45, 94, 108, 136}) {
    // Each start is exactly the time of a picture, and 200 ms are five pictures, so one stamp
    // taken for another shifts the numbers.
    ASSERT_TRUE(Finishes({source, dest, "<Video BitRate='500'/><Custom remux='3'/>", first * 40, 200}));
    EXPECT_EQ(NumbersOf(dest), Counting(first, first + 5));
  }
}

TEST(Encode, EndsWithARangeInWhichNoPictureComes) {
  const std::string early = CountingFilm("early.mp4", 8, "-vf trim=end=2");
  const std::string late = CountingFilm("late.mkv", 8, "-vf trim=start=6 -fps_mode passthrough -c:a flac");
  const std::string encoded = "<Video Codec='mpeg4' FrameRate='25'/><Audio Codec='pcm_s16le'/>";
  // Plain, split and multi-stream encoding. A split calls its first part film(0), even if it stays
  // the only one.
  const std::pair<std::string, const char*> ways[] = {
      {encoded, "film.mkv"},
      {encoded + "<Custom ExportPerFileSize='1e9'/>", "film(0).mkv"},
      {"<Custom MultiStream='1'><StreamParams><VideoParam VideoCodecName='mpeg4'/>"
       "<AudioParam AudioCodecName='pcm_s16le'/></StreamParams></Custom>",
       "film.mkv"}};
  // The first film's pictures end at 2 s, so a range from 1 s loses them halfway and one from 3 s
  // has none. The last film has none before 6 s.
  for (const auto& [source, start] :
       {std::pair(early, 1000), {early, 3000}, {StillFilm(), 1000}, {late, 1000}})
    for (const auto& [profile, name] : ways) {
      SCOPED_TRACE(source + " from " + std::to_string(start) + profile);
      const Folder folder;
      ASSERT_TRUE(Finishes({source, folder / "film.mkv", profile, start, 2000}));
      // The file is as long as the range, not as its pictures.
      EXPECT_NEAR(std::stod(Probe(folder / name, "", "format=duration").at(0)), 2, 0.05);
      EXPECT_FALSE(std::filesystem::exists(folder / "film(1).mkv"));
    }
}

TEST(Encode, KeepsTheSoundBeforePicturesThatBeginLate) {
  const std::string late = CountingFilm("late.mkv", 8, "-vf trim=start=6 -fps_mode passthrough -c:a flac");
  // Once as a plain encoding and once as an exact trim.
  for (const std::string way : {"0", "3"}) {
    const Folder folder;
    const std::string dest = folder / "film.mkv";
    ASSERT_TRUE(Finishes(
        {late, dest,
         "<Video Codec='h264' BitRate='500' FrameRate='25'/><Audio Codec='pcm_s16le'/><Custom remux='" + way +
             "'/>",
         1000}));
    const std::string sound = OutputOf("ffmpeg -v error -i " + dest + " -f u8 -");
    // From 1 s to 8 s, at one byte a sample.
    ASSERT_EQ(sound.size(), 7 * 48000u);
    // Byte 48000 is one second into the file, the click at 2 s of the source, long before the
    // first picture at 6 s.
    EXPECT_TRUE(std::ranges::any_of(sound.substr(40000, 10000), IsLoud));
    // Picture 175 is the one at the click at 7 s, when the pictures have begun.
    EXPECT_NEAR(OutOfSync(dest, 175), 0, 0.005);
  }
}

TEST(Encode, KeepsTheSoundThatOutlastsThePictures) {
  const Folder folder;
  // 12 is the length of the sound in seconds; the pictures end at 8 s.
  const std::string source = CountingFilm("longer.mkv", 12, "-c:a flac"), dest = folder / "film.avi";
  ASSERT_TRUE(Finishes({source, dest, "<Video Codec='mpeg4' BitRate='500'/><Audio Codec='pcm_s16le'/>"}));
  EXPECT_EQ(OutputOf("ffmpeg -v error -i " + dest + " -f u8 -").size(), 12 * 48000u);
}

TEST(Encode, TakesCodecsByTheirUsualNamesOrSaysWhyNot) {
  const Folder folder;
  const std::string source = CountingFilm("count.mp4"), dest = folder / "film.mkv";
  for (const char* profile : {"<Video Codec='mjpeg' BitRate='500'/><Audio Codec='opus'/>",
                              "<Video Codec='xvid' BitRate='500'/><Audio Codec='vorbis' BitRate='64000'/>"})
    EXPECT_TRUE(Finishes({source, dest, profile, 0, 200})) << profile;
  // H.263 takes a few fixed sizes only. 64x48 is none of them, and a size that the profile names
  // isn't changed.
  EXPECT_THAT(FailureOf({source, dest, "<Video Codec='h263' Width='64' Height='48'/>"}),
              HasSubstr("Can't encode as h263"));
}

TEST(Encode, GivesEachLoudspeakerItsOwnSound) {
  // What stands at the side and what stands behind is one place, unless there are both.
  const std::map<std::string, int> tones = {{"FL", 300},  {"FR", 500}, {"FC", 700},  {"LFE", 50}, {"BL", 900},
                                            {"BR", 1100}, {"SL", 900}, {"SR", 1100}, {"BC", 1300}};
  // heard has the tones in the order of the decoded channels. For Opus the 5.0 sound gets a sixth
  // channel, which is silent and so counts 0. For Vorbis the single rear channel, 1300, goes to
  // both rear ones, while AC-3 keeps four.
  const struct {
    const char *layout, *speakers, *codec, *file;
    std::vector<int> heard;
  } cases[] = {{"5.1(side)", "FL FR FC LFE SL SR", "aac", "a.m4a", {300, 500, 700, 50, 900, 1100}},
               {"5.1(side)", "FL FR FC LFE SL SR", "alac", "a.m4a", {300, 500, 700, 50, 900, 1100}},
               {"5.0", "FL FR FC BL BR", "opus", "a.mka", {300, 500, 700, 0, 900, 1100}},
               {"4.0", "FL FR FC BC", "vorbis", "a.ogg", {300, 500, 700, 1300, 1300}},
               {"4.0", "FL FR FC BC", "ac3", "a.ac3", {300, 500, 700, 1300}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.layout) + " as " + c.codec);
    std::string sines, speaker;
    // Makes one formula for each loudspeaker, with bars between them to part the channels.
    for (std::istringstream all(c.speakers); all >> speaker;)
      sines +=
          (sines.empty() ? "0.2*sin(2*PI*t*" : "|0.2*sin(2*PI*t*") + std::to_string(tones.at(speaker)) + ")";
    const std::string source =
        MakeClip(std::string(c.layout) + ".wav",
                 "-f lavfi -i \"aevalsrc='" + sines + "':s=48000:d=2:c='" + c.layout + "'\" -c:a pcm_s16le");
    const Folder folder;
    const std::string dest = folder / c.file;
    ASSERT_TRUE(Finishes({source, dest, "<Audio Codec='" + std::string(c.codec) + "'/>"}));
    // Takes exactly one second, so that the number of turns is the tone in Hz, and leaves out the
    // beginning, where a codec may still be settling.
    const std::string bytes = OutputOf("ffmpeg -v error -ss 0.5 -t 1 -i " + dest + " -f s16le -");
    std::vector<int16_t> samples(bytes.size() / 2);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    for (size_t channel = 0; channel < c.heard.size(); ++channel) {
      int turns = 0, loudest = 0;
      // Starts at the channel's second sample, since each is compared with the one before it.
      for (size_t i = channel + c.heard.size(); i < samples.size(); i += c.heard.size()) {
        // Counts each fall through zero, which a sine has once a period.
        turns += samples[i] < 0 && samples[i - c.heard.size()] >= 0;
        loudest = std::max<int>(loudest, samples[i]);
      }
      // A channel that never gets above 1000 counts as silent, since faint noise crosses zero too.
      // The tones themselves peak near 0.2 * 32767 = 6553.
      EXPECT_NEAR(loudest > 1000 ? turns : 0, c.heard[channel], 12) << "channel " << channel;
    }
  }
}

TEST(Encode, TakesTheNearestToWhatItsProfileLeavesOpen) {
  const Folder folder;
  const auto sound = [](const std::string& name, const std::string& how) {
    return MakeClip(name, "-f lavfi -i sine=440:d=1 " + how);
  };
  const std::string surround = sound("surround.flac", "-ac 6"), fine = sound("fine.wav", "-ac 2 -ar 96000"),
                    odd = sound("odd.wav", "-ar 11024"), phone = sound("phone.m4a", "-ac 2 -b:a 200001"),
                    photo = MakeClip("odd-photo.png", "-f lavfi -i testsrc2=s=161x107 -frames:v 1"),
                    tape = MakeClip("tape.dv",
                                    "-f lavfi -i testsrc2=s=720x576:r=25:d=1,setsar=64/45 "
                                    "-pix_fmt yuv420p -c:v dvvideo"),
                    slow = MakeClip("slow.mp4", "-f lavfi -i testsrc2=s=64x48:r=15:d=1"),
                    lapse = MakeClip("lapse.mp4", "-f lavfi -i testsrc2=s=64x48:r=2:d=2");
  // What a profile leaves open is fitted to the codec. Odd sizes go down to even ones, 161x107 to
  // 160x106. The tape's shape is kept: 720 * 64 / 45 by 576 is 16:9. MPEG-1 and MPEG-2 know a few
  // rates only, and the expected one is a multiple, so that each picture can be repeated equally
  // often: 15 becomes 30, 2 becomes 24 and 20 becomes 60.
  const struct {
    std::string source, profile, file, entries;
    std::vector<std::string> expected;
  } cases[] = {
      {surround, "<Audio Codec='mp3'/>", "a.mp3", "stream=channels", {"2"}},
      {phone, "<Audio Codec='opus'/>", "a.mka", "stream=sample_rate", {"48000"}},
      {phone, "<Audio Codec='mp2'/>", "a.mp2", "stream=codec_name", {"mp2"}},
      {fine, "<Audio Codec='vorbis'/>", "a.ogg", "stream=sample_rate", {"48000"}},
      {odd, "<Audio Codec='aac'/>", "a.m4a", "stream=sample_rate", {"11025"}},
      {photo, "<Video Codec='h264'/>", "a.mp4", "stream=width,height", {"160", "106"}},
      {photo, "<Video Codec='h264' Width='64' Height='47'/>", "a.mp4", "stream=width,height", {"64", "46"}},
      {photo, "<Video Codec='h263'/>", "a.mkv", "stream=width,height", {"128", "96"}},
      {tape, "<Video Codec='h264'/>", "a.mp4", "stream=display_aspect_ratio", {"16:9"}},
      {slow, "<Video Codec='mpeg1video'/>", "a.mpg", "stream=avg_frame_rate", {"30/1"}},
      {slow, "<Video Codec='mpeg2video'/>", "a.mpg", "stream=r_frame_rate", {"30/1"}},
      {lapse, "<Video Codec='h264'/>", "a.mp4", "stream=r_frame_rate", {"2/1"}},
      {lapse, "<Video Codec='mpeg2video'/>", "a.mpg", "stream=r_frame_rate", {"24/1"}},
      {lapse, "<Video Codec='mpeg2video' FrameRate='10'/>", "a.mpg", "stream=r_frame_rate", {"30/1"}},
      {lapse, "<Video Codec='mpeg1video' FrameRate='20'/>", "a.mpg", "stream=r_frame_rate", {"60/1"}},
      {slow,
       "<Video Codec='dvvideo' Width='720' Height='480'/>",
       "a.avi",
       "stream=pix_fmt,r_frame_rate",
       {"yuv411p", "30000/1001"}},
      {fine, "<Audio Codec='wmav2'/>", "a.wma", "stream=bit_rate", {"320000"}},
      {surround, "<Audio Codec='dts'/>", "a.mka", "stream=codec_name,channels", {"dts", "6"}},
      {phone, "<Audio Codec='truehd'/>", "a.mp4", "stream=codec_name", {"truehd"}},
      {surround, "<Audio Codec='flac'/>", "a.mp4", "stream=codec_name,channels", {"flac", "6"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.source + c.profile);
    ASSERT_TRUE(Finishes({c.source, folder / c.file, c.profile, 0, 500}));
    EXPECT_EQ(Probe(folder / c.file, "", c.entries), c.expected);
  }
  // What the profile names itself is not bent to fit: MP3 can't have six channels, nor Opus 44100
  // Hz.
  for (const auto& [source, named] :
       {std::pair(surround, "'mp3' Channels='6'"), {phone, "'opus' SampleRate='44100'"}})
    EXPECT_THAT(FailureOf({source, folder / "b.mka", "<Audio Codec=" + std::string(named) + "/>"}),
                HasSubstr("Can't encode as"));
}

TEST(Encode, GivesASongNoPicturesAndASilentFilmTheSoundThatItsProfileDescribes) {
  const std::string song = MakeClip("song.flac", "-f lavfi -i sine=440:d=1"),
                    film = MakeClip("silent.mp4", "-f lavfi -i testsrc2=s=64x48:d=1");
  // Describes both streams, whichever of them the source has.
  const std::string profile =
      "<Video Codec='mpeg4' Width='64' Height='48' FrameRate='25' BitRate='500' Aspect='4:3'/>"
      "<Audio Codec='mp2' SampleRate='48000' Channels='2' BitRate='192000'/>";
  for (const std::string name : {"film.mp4", "film.mov", "film.mpg", "film.mkv", "film.avi"}) {
    const Folder folder;
    ASSERT_TRUE(Finishes({song, folder / name, profile})) << name;
    // The song gets no picture stream, though the profile has a Video.
    EXPECT_THAT(Probe(folder / name, "", "stream=codec_type"), ElementsAre("audio")) << name;
    ASSERT_TRUE(Finishes({film, folder / name, profile})) << name;
    EXPECT_THAT(Probe(folder / name, "", "stream=codec_type"), UnorderedElementsAre("video", "audio"))
        << name;
  }
}

TEST(Split, PartsKeepToTheirSizeAndHoldEveryPictureOnce) {
  // Each picture takes 150 KB here, so those that wait to be encoded would eat the margin.
  const std::string large =
      "<Video Codec='rawvideo' Width='384' Height='264' BitRate='30000'/><Audio Codec='pcm_s16le'/>";
  // 12 MiB hold at most 82 pictures of 384 * 264 * 1.5 = 152064 bytes.
  const uintmax_t size = 12 << 20;
  // In the second case the sound ends at 3 s while the range goes on to 7 s. Picture 175, which
  // begins right at that end, is still in.
  const struct {
    int soundSeconds, start, length, first, end;
  } cases[] = {{8, 0, -1, 0, 200}, {3, 1000, 6000, 25, 176}};
  for (const auto& c : cases) {
    const Folder folder;
    // Takes the name of the second part beforehand. The split must pass over it and leave the file
    // alone.
    std::ofstream(folder / "part(1).nut") << "taken";
    const std::string source =
        CountingFilm("split" + std::to_string(c.soundSeconds) + ".mp4", c.soundSeconds);
    ASSERT_TRUE(
        Finishes({source, folder / "part.nut",
                  large + "<Custom ExportPerFileSize='" + std::to_string(size) + "'/>", c.start, c.length}));
    EXPECT_EQ(BytesOf(folder / "part(1).nut"), "taken");
    EXPECT_FALSE(std::filesystem::exists(folder / "part.nut"));
    std::vector<int> all;
    int parts = 0;
    // parts + (parts > 0) gives 0, 2, 3 and so on, past the name that was taken.
    for (std::string part;
         std::filesystem::exists(part = folder / "part(" + std::to_string(parts + (parts > 0)) + ").nut");
         ++parts) {
      EXPECT_LE(std::filesystem::file_size(part), size);
      const std::vector<int> numbers = NumbersOf(part);
      all.insert(all.end(), numbers.begin(), numbers.end());
      const size_t sound = OutputOf("ffmpeg -v error -i '" + part + "' -f s16le -").size();
      // A part's sound is as long as its pictures, also where the source has no more sound and
      // something must stand in for it.
      EXPECT_NEAR(static_cast<double>(sound) / 2 / 48000, static_cast<double>(numbers.size()) / 25, 0.002)
          << part;
      // The first picture of this part that falls on a click, of which there is one each second as
      // long as the source has sound. A part may have none.
      const auto click =
          std::ranges::find_if(numbers, [&](int n) { return n % 25 == 0 && n < c.soundSeconds * 25; });
      if (click != numbers.end()) {
        EXPECT_NEAR(OutOfSync(part, *click), 0, 0.002) << part;
      }
    }
    EXPECT_THAT(parts, AllOf(Ge(3), Le(6)));
    // In a row, the parts must give each number once and in order, so a picture lost or doubled at
    // a cut shows here.
    EXPECT_EQ(all, Counting(c.first, c.end));
  }
}

TEST(Split, PartsKeepToTheirSizeAlsoWhereTheCodecTakesWhatItNeeds) {
  const std::string film = MakeClip("noisy-hd.mp4",
                                    "-f lavfi -i testsrc2=s=1920x1080:r=25:d=1,noise=alls=12:allf=t "
                                    "-c:v libx264 -preset ultrafast");
  // No BitRate is given, so the size can't be foretold from one. A raw picture of 1920x1080 alone
  // takes 3 MB or more.
  for (const std::string codec : {"huffyuv", "rawvideo"}) {
    const Folder folder;
    ASSERT_TRUE(Finishes(
        {film, folder / "part.avi", "<Video Codec='" + codec + "'/><Custom ExportPerFileSize='2e7'/>"}));
    size_t pictures = 0;
    // Goes through the folder instead of building names, so a part with an unexpected name counts
    // too.
    for (const auto& part : std::filesystem::directory_iterator(folder / "")) {
      EXPECT_LE(part.file_size(), 20000000u) << codec;
      pictures += Probe(part.path(), "v", "packet=size").size();
    }
    // All parts together have as many pictures as the one second of film.
    EXPECT_EQ(pictures, 25u);
  }
}

TEST(Split, SoundWithoutNewPicturesKeepsToTheSizeToo) {
  const std::string early = CountingFilm("early.mp4", 8, "-vf trim=end=2");
  const std::string late = CountingFilm("late.mkv", 8, "-vf trim=start=6 -fps_mode passthrough -c:a flac");
  // What is left for a part once the margin of 5 MiB is taken off the size. The sound alone takes
  // 96000 bytes a second, so about two seconds fit.
  constexpr int due = 200000;
  for (const std::string& film : {early, StillFilm(), late}) {
    const Folder folder;
    ASSERT_TRUE(Finishes({film, folder / "part.mkv",
                          "<Video Codec='mpeg4' BitRate='500' FrameRate='25'/><Audio Codec='pcm_s16le'/>"
                          "<Custom ExportPerFileSize='" +
                              std::to_string((5 << 20) + due) + "'/>"}));
    size_t sound = 0;
    for (const auto& part : std::filesystem::directory_iterator(folder / "")) {
      // Lets a part be a tenth larger than due, but no more.
      EXPECT_LE(part.file_size(), due * 11 / 10u) << part.path();
      sound += OutputOf("ffmpeg -v error -i '" + part.path().string() + "' -vn -f s16le -").size();
    }
    // All 8 s of the sound are there, in whichever parts.
    EXPECT_NEAR(static_cast<double>(sound) / 2 / 48000, 8, 0.05) << film;
  }
}

TEST(Split, KeepsTheSoundRightBeforePicturesThatBeginLate) {
  // The pictures begin at 1 s and the film ends at 2 s. Parts of 30000 bytes hold about 0.3 s of
  // sound, so several are closed before the first picture comes.
  const std::string film =
      CountingFilm("soon.mkv", 8, "-vf trim=start=1 -fps_mode passthrough -c:a flac -t 2");
  const Folder folder;
  // Parts so short that one begins right before the pictures.
  ASSERT_TRUE(Finishes({film, folder / "part.mkv",
                        "<Video Codec='mpeg4' BitRate='500' FrameRate='25'/><Audio Codec='pcm_s16le'/>"
                        "<Custom ExportPerFileSize='" +
                            std::to_string((5 << 20) + 30000) + "'/>"}));
  size_t sound = 0;
  for (const auto& part : std::filesystem::directory_iterator(folder / ""))
    sound += OutputOf("ffmpeg -v error -i '" + part.path().string() + "' -vn -f s16le -").size();
  EXPECT_NEAR(static_cast<double>(sound) / 2 / 48000, 2, 0.05);
}

TEST(Encode, KeepsEveryPictureThatLongHasNoSound) {
  const std::string profile = "<Video Codec='mpeg4' BitRate='500'/><Audio Codec='pcm_s16le'/>";
  // One film has no sound before 7 s, the other none between 1 s and 7 s.
  for (const std::string& film : {CountingFilm("late-sound.mp4", 8, "-af atrim=7"),
                                  CountingFilm("paused-sound.mkv", 8, "-af \"aselect='lt(t,1)+gt(t,7)'\"")}) {
    const Folder folder;
    // 1e9 bytes are never reached, so a second part would mean a cut for some other reason.
    ASSERT_TRUE(Finishes({film, folder / "part.mkv", profile + "<Custom ExportPerFileSize='1e9'/>"}));
    EXPECT_EQ(NumbersOf(folder / "part(0).mkv"), Counting(0, 200)) << film;
    EXPECT_FALSE(std::filesystem::exists(folder / "part(1).mkv")) << film;
    // This range lies wholly in the silence: 3 s, or 75 pictures.
    ASSERT_TRUE(Finishes({film, folder / "range.mkv", profile, 2000, 3000}));
    EXPECT_NEAR(static_cast<double>(NumbersOf(folder / "range.mkv").size()), 75, 1) << film;
  }
}

TEST(Split, HoldsNoSoundInMemoryUnderAPictureThatStandsForLong) {
  // The 25 pictures are 390 / 24 = 16.25 s apart, while the sound is 400 s of 96000 * 4 bytes,
  // 153.6 MB in all. That is more than one part of 1e8 bytes, and nearly twice the memory allowed
  // below.
  const std::string film = MakeClip("stands.mkv",
                                    "-f lavfi -i testsrc2=s=64x48:r=25:d=1 "
                                    "-f lavfi -i anullsrc=r=96000:cl=stereo:d=400 -c:a pcm_s16le "
                                    "-vf setpts=N*390/TB/24 -fps_mode passthrough");
  const Folder folder;
  Worker worker({film, folder / "part.mkv",
                 "<Video Codec='mpeg4' BitRate='500' FrameRate='5'/><Audio Codec='pcm_s16le'/>"
                 "<Custom ExportPerFileSize='1e8'/>"});
  worker.Start();
  // Asked for again and again while the process runs, as the peak may come at any time.
  long most = 0;  // KB
  while (!worker.process.Wait(1)) most = std::max(most, worker.MemoryInUse());
  ASSERT_EQ(worker.Finish(), AVBased::tsFinished) << worker.Reason();
  // Shows that a part was closed on the way, so the memory was also watched across a cut.
  EXPECT_TRUE(std::filesystem::exists(folder / "part(1).mkv"));
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // those keep what was freed
  EXPECT_LT(most, 80'000);
#endif
}

TEST(Split, FillsItsPartsWhateverWaitsInTheEncoder) {
  // Between 2 s and 5 s noise makes the pictures much larger, so the size of the next ones can't
  // be told from those before.
  const std::string film = MakeClip(
      "varies.mkv", CountingInputs("25", 8, 8) +
                        "-vf \"scale=320:240:flags=neighbor,noise=alls=40:allf=t:enable='between(t,2,5)'\" "
                        "-c:v libx264 -preset ultrafast -qp 10 -c:a flac");
  // Is added to each size below, so that due is what a part may really fill.
  constexpr int margin = 5 << 20;
  const struct {
    std::string name, profile;
    int due, pictures;
  } cases[] = {
      {"part.mp4", "<Video Codec='h264' BitRate='3000'/><Audio Codec='aac' BitRate='128000'/>", 600000, 200},
      {"part.avi", "<Video Codec='mpeg4' BitRate='3000'/><Audio Codec='mp3' BitRate='128000'/>", 600000, 200},
      {"part.mp3", "<Audio Codec='mp3' BitRate='128000'/>", 30000, 0},
      {"part.wav", "<Audio Codec='pcm_s16le'/>", 250000, 0}};
  for (const auto& c : cases) {
    const Folder folder;
    ASSERT_TRUE(
        Finishes({film, folder / c.name,
                  c.profile + "<Custom ExportPerFileSize='" + std::to_string(margin + c.due) + "'/>"}));
    std::vector<int> numbers;
    std::vector<double> filled;
    double seconds = 0;
    // The number of parts found so far names the next one, and substr(4) is the ending after
    // "part".
    for (std::string part; std::filesystem::exists(part = folder / "part(" + std::to_string(filled.size()) +
                                                          ")" + c.name.substr(4));) {
      filled.push_back(static_cast<double>(std::filesystem::file_size(part)) / c.due);
      if (c.pictures > 0) std::ranges::copy(NumbersOf(part), std::back_inserter(numbers));
      // One byte a sample and 8000 samples a second, so bytes / 8000 are seconds.
      seconds +=
          static_cast<double>(OutputOf("ffmpeg -v error -i '" + part + "' -ac 1 -ar 8000 -f u8 -").size()) /
          8000;
    }
    EXPECT_GE(filled.size(), 3u) << c.name;
    EXPECT_LE(filled.back(), 1) << c.name;
    // The last part holds whatever remains and may be small. The others must be filled to 80 % at
    // least.
    filled.pop_back();
    EXPECT_THAT(filled, Each(AllOf(Ge(0.8), Le(1)))) << c.name;
    EXPECT_EQ(numbers, Counting(0, c.pictures)) << c.name;
    EXPECT_NEAR(seconds, 8, 0.3) << c.name;
  }
}

TEST(TwoPasses, ComeNearerToTheBitRateThanOne) {
  // Nothing happens at first, which misleads whoever doesn't know the end.
  const std::string source =
      MakeClip("late.mp4",
               "-f lavfi -i \"testsrc2=s=320x240:d=8,noise=alls=12:allf=t,drawbox=t=fill:enable='lt(t,5)'\" "
               "-preset ultrafast");
  for (const std::string codec : {"h264", "mpeg4"}) {
    const Folder folder;
    // Indexed by the number of passes; 0 stays unused.
    double miss[3] = {};
    for (const int passes : {1, 2}) {
      ASSERT_TRUE(Finishes(
          {source, folder / "film.mp4", "<Video Codec='" + codec + "' BitRate='400'/>", 0, -1, passes}));
      EXPECT_EQ(Probe(folder / "film.mp4", "v", "packet=size").size(), 200u);
      // A video BitRate counts in thousands, so 400 is measured against 400000. The miss is a
      // share of that, in either direction: 300000 would be 0.25.
      miss[passes] =
          std::abs(std::stod(Probe(folder / "film.mp4", "v", "stream=bit_rate").at(0)) / 400000 - 1);
    }
    EXPECT_LT(miss[2], miss[1]) << codec;
    EXPECT_LT(miss[2], 0.25) << codec;
  }
}

TEST(EditingCodecs, AreWhatTheirNamesSay) {
  const std::string source = MakeClip("green.mp4", "-f lavfi -i color=0x20c040:s=256x144:d=0.2");
  // Expected are tag, width, height and rate. The profile asks for 1280x720 each time; ProRes and
  // DNxHD follow it, while DV, for one, goes by the size and rate of its own name.
  const std::pair<const char*, const char*> cases[] = {
      {"Apple ProRes 422(HQ)", "apch 1280 720 25/1"}, {"Apple ProRes 4444", "ap4h 1280 720 25/1"},
      {"Avid DNxHD Codec", "AVdn 1280 720 25/1"},     {"DV - PAL", "dvcp 720 576 25/1"},
      {"DVCPRO50 NTSC", "dv5n 720 480 30000/1001"},   {"DVCPRO HD 1080i60", "dvh6 1280 1080 30000/1001"},
      {"HDV 1080i50", "hdv3 1440 1080 25/1"},         {"XDCAM EX 720p24", "xdv4 1280 720 24000/1001"},
      {"XDCAM HD422 1080i50", "xd5c 1920 1080 25/1"},
  };
  const Folder folder;
  const std::string dest = folder / "film.mov";
  const auto profile = [](const std::string& codec) {
    return "<Video Codec='" + codec + "' Width='1280' Height='720'/>";
  };
  // This green is brighter in the colours of high definition.
  const auto brightness = [&] {
    // The first byte of a yuv420p picture is the luma of its first pixel.
    const std::string pixels =
        OutputOf("ffmpeg -v error -i " + dest + " -frames 1 -s 8x8 -pix_fmt yuv420p -f rawvideo -");
    return static_cast<uint8_t>(pixels.at(0));
  };
  for (const auto& [codec, expected] : cases) {
    SCOPED_TRACE(codec);
    ASSERT_TRUE(Finishes({source, dest, profile(codec)}));
    const std::vector<std::string> facts =
        Probe(dest, "v", "stream=codec_tag_string,width,height,r_frame_rate");
    EXPECT_EQ(facts.at(0) + " " + facts.at(1) + " " + facts.at(2) + " " + facts.at(3), expected);
    // For R 32, G 192, B 64 the weights of BT.709 give 16 + 148.7 * 219 / 255 = 144, and those of
    // BT.601 give 16 + 129.6 * 219 / 255 = 127.
    EXPECT_NEAR(brightness(), std::stoi(facts.at(2)) >= 720 ? 144 : 127, 3);
  }
  // Names no size, and the source has only 256x144.
  ASSERT_TRUE(Finishes({source, dest, "<Video Codec='Avid DNxHD Codec'/>"}));
  EXPECT_NEAR(brightness(), 144, 3) << "which is read in the colours of high definition at any size";
  EXPECT_THAT(FailureOf({source, dest, profile("Apple InterMediate Codec(AIC)")}),
              HasSubstr("There is no encoder"));
}

TEST(Timecode, OfTheSourceIsInTheProResFile) {
  // 1001 ms at 30000/1001 are 30 pictures. Timecodes with a semicolon leave out 00 and 01 at the
  // start of this minute, so 59;20 and 30 more is 00;22, not 00;20. The last case counts with
  // colons and may therefore begin at 00.
  const struct {
    const char *name, *rate, *timecode;
    int start;
    const char* expected;
  } cases[] = {{"25.mxf", "25", "10:00:00:05", 0, "10:00:00:05"},
               {"25.mov", "25", "10:00:00:05", 1000, "10:00:01:05"},
               {"drop.mxf", "30000/1001", "01:00:59;20", 1001, "01:01:00;22"},
               {"plain.mov", "30000/1001", "01:01:00:00", 0, "01:01:00:00"}};
  for (const auto& c : cases) {
    const Folder folder;
    const std::string source =
        MakeClip(c.name, CountingInputs(c.rate, 2, 2) + "-c:v mpeg2video -q:v 2 -c:a pcm_s16le -timecode '" +
                             c.timecode + "'");
    // Blanks, quotes and a backslash must survive each command line that the name goes through.
    const std::string dest = folder / "a \"film\" \\.mov";
    ASSERT_TRUE(
        Finishes({source, dest, "<Video Codec='Apple ProRes 422'/><Audio Codec='pcm_s16le'/>", c.start}));
    EXPECT_THAT(Probe(dest, "v", "stream_tags=timecode"), ElementsAre(c.expected)) << c.name;
    // Adding the timecode must not cost pictures at the end.
    EXPECT_EQ(NumbersOf(dest).back(), NumbersOf(source).back());
  }
}

TEST(Timecode, GoesOnFromPartToPart) {
  const Folder folder;
  const std::string source = CountingFilm("timecode.mov", 8, "-timecode 01:00:00:00");
  // DV for PAL takes 144000 bytes a picture, so 200 pictures are 28.8 MB and need a second part.
  ASSERT_TRUE(
      Finishes({source, folder / "part.mov", "<Video Codec='DV - PAL'/><Custom ExportPerFileSize='2e7'/>"}));
  // Read from the part itself, because the test doesn't fix where the cut falls. Picture 130, for
  // example, would be 01:00:05:05.
  const int first = NumbersOf(folder / "part(1).mov").at(0);
  char expected[32];
  std::snprintf(expected, sizeof expected, "01:00:%02d:%02d", first / 25, first % 25);
  EXPECT_THAT(Probe(folder / "part(1).mov", "v", "stream_tags=timecode"), ElementsAre(expected));
  EXPECT_LE(std::filesystem::file_size(folder / "part(0).mov"), 20000000u);
}

TEST(Timecode, OfACopyIsThatOfThePictureOnScreenAtItsStart) {
  const Folder folder;
  const std::string dest = folder / "copy.mov";
  const std::string source =
      CountingFilm("prores.mov", 4, "-c:v prores -c:a pcm_s16le -timecode 01:00:00:00");
  // remux 1 copies the packets although a codec is named. 3300 ms lies within picture 82, which
  // lasts from 3280 to 3320, and 82 is 3 * 25 + 7.
  ASSERT_TRUE(Finishes({source, dest, "<Video Codec='Apple ProRes 422'/><Audio/><Custom remux='1'/>", 3300}));
  EXPECT_EQ(NumbersOf(dest).at(0), 82);
  EXPECT_THAT(Probe(dest, "v", "stream_tags=timecode"), ElementsAre("01:00:03:07"));
}

TEST(Timecode, NeverCostsTheFile) {
  const Folder folder;
  const std::string film = folder / "film.mov",
                    helper = "\"" PROGRAM_DIR "/AppendMovTimecode\" " + film + " 250000 25 2>/dev/null";
  const std::string whole = BytesOf(CountingFilm("count.mov"));
  // Lets the file grow by no more than 100 bytes, so that writing fails midway, as on a full disk.
  const std::string fullDisk = "prlimit --fsize=" + std::to_string(whole.size() + 100) + " ";
  // The other two are a film that lacks its last 9 bytes and a file that is no film at all.
  for (const auto& [bytes, before] :
       {std::pair(whole, fullDisk), {whole.substr(0, whole.size() - 9), ""}, {"no film", ""}}) {
    // The stream is closed at the end of this statement, so the helper finds the whole content on
    // disk.
    std::ofstream(film) << bytes;
    EXPECT_NE(std::system((before + helper).c_str()), 0);
    // After a failure the file must be as it was to the byte, with nothing left over at its end.
    EXPECT_TRUE(BytesOf(film) == bytes);
  }
}
