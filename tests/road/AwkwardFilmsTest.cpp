/*
 * Makes films with ffmpeg whose sound or pictures run short, start late, drop out or break off,
 * puts them on a disc by script, and decodes the disc's titles to see whether both kept their
 * time. The sources flash and click at half past the second, so what is left of a title can be
 * written as a pattern with one character a second. Count turns a decoded title into a length and
 * a list of event times, and Expect holds these against such patterns. The closing tests ask for a
 * refusal instead, and the last also for an empty output folder.
 */
#include "Road.h"

using testing::DoubleNear;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

// Films flash and click in the middle of each second in which they have pictures and sound.
std::string Pictures(int seconds, const std::string& more = "") {
  // The box turns the dark picture white from 0.5 to 0.62 s. At lavfi's 25 frames a second that
  // catches the frames at 0.52, 0.56 and 0.60, so a flash is first seen at 0.52. What is in more
  // lands inside the quoted filter graph and so has to begin with a comma or a colon.
  return "-f lavfi -i \"color=0x303030:s=160x120:d=" + std::to_string(seconds) +
         ",drawbox=t=fill:c=white:enable='between(mod(t,1),0.5,0.62)'" + more + "\" ";
}

std::string Sound(int seconds, const std::string& more = "") {
  // A click is 50 ms of a 1000 Hz tone, as 6283 is 2π times 1000. Here more follows the duration
  // directly: a colon adds an option of aevalsrc, a comma another filter.
  return "-f lavfi -i \"aevalsrc='between(mod(t,1),0.5,0.55)*0.9*sin(6283*t)':d=" + std::to_string(seconds) +
         more + "\" ";
}

class AwkwardFilms : public Road {
 protected:
  // One kind of a title, timed by counting as a player does.
  struct Track {
    double seconds = 0;
    // Where each flash or click begins, in seconds from the start of the title.
    std::vector<double> events;
  };

  // The filter must leave one byte for each frame or sample, and rate is how many of these make a
  // second: 75 bytes at 25 are 3 seconds. Time comes from the position alone, so a lost frame or
  // sample shortens the track and moves all events after it.
  Track Count(int title, const std::string& filter, double rate) const {
    const std::string bytes = Read("ffmpeg -v error -i " + Vob(Output() + "/Disc", title) + filter + " -");
    Track track{static_cast<double>(bytes.size()) / rate, {}};
    for (size_t i = 0; i < bytes.size(); ++i) {
      const double time = static_cast<double>(i) / rate;
      // Dark grey lies near 48 and silence in unsigned 8-bit sound at 128, both under 150. Bytes
      // within 0.3 s of the last event belong to the same flash or click; the next one is due only
      // after a second.
      if (static_cast<uint8_t>(bytes[i]) > 150 && (track.events.empty() || time > track.events.back() + 0.3))
        track.events.push_back(time);
    }
    return track;
  }

  // flashes, clicks: a character a second.
  void Expect(int title, const std::string& flashes, const std::string& clicks) const {
    // Passthrough keeps ffmpeg from repeating or dropping frames to suit their stamps, and
    // asetpts=N numbers the samples without gaps. Otherwise ffmpeg could hide the very holes that
    // Count is to find.
    const std::pair<Track, std::string> tracks[] = {
        {Count(title, " -vsync passthrough -vf crop=16:16,scale=1:1,format=gray -f rawvideo", 25), flashes},
        {Count(title, " -ac 1 -af aresample=8000,asetpts=N -f u8", 8000), clicks}};
    for (const auto& [track, marks] : tracks) {
      std::vector<double> expected;
      // Whatever isn't a dot is an event, so "F.F" expects 0.52 and 2.52 in a title of 3 seconds.
      // The dots count towards the length too.
      for (size_t i = 0; i < marks.size(); ++i)
        if (marks[i] != '.') expected.push_back(static_cast<double>(i) + 0.52);
      EXPECT_NEAR(track.seconds, static_cast<double>(marks.size()), 0.1) << marks;
      EXPECT_THAT(track.events, Pointwise(DoubleNear(0.08), expected)) << marks;
    }
  }

  const std::string begin_ = "menu 0\nstandard pal\nquality 2000\nlabel Disc\ntarget folder\n";
};

TEST_F(AwkwardFilms, KeepTheirTimeAloneTrimmedAndBetweenOthers) {
  const std::string plain = MakeClip("plain.mp4", Pictures(1) + Sound(1));
  const std::string subtitles = Path("late.srt");
  std::ofstream(subtitles) << "1\n00:00:20,000 --> 00:00:22,000\nThe end\n";
  const std::string fragments = MakeClip(
      "fragments.mp4", Pictures(4) + Sound(4) + "-g 25 -bf 0 -c:a alac -movflags frag_keyframe+empty_moov");
  // In the first mdhd box, the four bytes that come 16 after its name hold the track's duration.
  // All ones there mean that it is unknown, so the length has to be found in another way.
  Read("perl -0777 -pi -e 's/(mdhd.{16}).{4}/$1\\xff\\xff\\xff\\xff/s' " + fragments);
  // Keeps the time stamps that select and aselect leave, so that a late start or a hole gets into
  // the file.
  const std::string asStamped = "-copyts -vsync passthrough";
  struct Case {
    std::string film, flashes, clicks;
  };
  // A pattern spans the longer of the pictures and the first sound: long-sound.mkv has two seconds
  // of flashes in a title of eight. Neither the subtitle at 20 s nor the second sound of 9 s may
  // lengthen its title beyond four.
  const Case cases[] = {
      {MakeClip("short-sound.mp4", Pictures(5) + Sound(2)), "FFFFF", "CC..."},
      {MakeClip("long-sound.mkv", Pictures(2) + Sound(8)), "FF......", "CCCCCCCC"},
      {MakeClip("late-sound.mkv", Pictures(4) + Sound(4, ",aselect='gte(t,2)'") + asStamped), "FFFF", "..CC"},
      {MakeClip("late-pictures.mkv", Pictures(5, ",select='gte(t,4)'") + Sound(5) + asStamped), "....F",
       "CCCCC"},
      {MakeClip("still.mp4", Pictures(9, ",select='not(between(t,1,8))'") + Sound(9) + asStamped),
       "F.......F", "CCCCCCCCC"},
      {MakeClip("subtitles.mkv", Pictures(4) + Sound(4) + "-i " + subtitles), "FFFF", "CCCC"},
      {MakeClip("two-sounds.mp4", Pictures(4) + Sound(4) + Sound(9) + "-map 0 -map 1 -map 2"), "FFFF",
       "CCCC"},
      {fragments, "FFFF", "CCCC"},
  };
  std::string script = begin_;
  for (const Case& c : cases)
    script += "title " + c.film + "\nimport " + c.film + "\ntrim 1 1 3\nimport " + c.film + "\nimport " +
              plain + "\nimport " + c.film + "\n";
  ASSERT_THAT(Walk(script + "run\n"), EndsWith("\nfinished\n"));
  int title = 0;
  for (const Case& c : cases) {
    SCOPED_TRACE(c.film);
    // The trimmed import gives seconds 1 to 3, then come the whole film, the plain second and the
    // film again. For short-sound.mp4 the clicks are "C." + "CC..." + "C" + "CC...", 13 seconds in
    // all; sound that slipped forward in one part would show in the next.
    Expect(++title, c.flashes.substr(1, 2) + c.flashes + "F" + c.flashes,
           c.clicks.substr(1, 2) + c.clicks + "C" + c.clicks);
  }
}

TEST_F(AwkwardFilms, RecordingsWhoseSoundOrPicturesBeginLateKeepBoth) {
  const std::string late = "='gte(t,8)'", asStamped = "-c:a mp2 -ar 48000 -copyts -vsync passthrough";
  const std::string sound =
                        MakeClip("late-sound.ts", Pictures(10) + Sound(10, ",aselect" + late) + asStamped),
                    pictures =
                        MakeClip("late-pictures.mpg", Pictures(10, ",select" + late) + Sound(10) + asStamped);
  std::string script = begin_;
  for (const std::string& film : {sound, pictures})
    script += "title " + film + "\nimport " + film + "\ntrim 1 7 9\nimport " + film + "\n";
  ASSERT_THAT(Walk(script + "run\n"), EndsWith("\nfinished\n"));
  // Trimmed to 7 to 9, the sound that begins at 8 gives ".C"; the whole recording adds eight dots
  // and "CC".
  Expect(1, "FFFFFFFFFFFF", ".C........CC");
  Expect(2, ".F........FF", "CCCCCCCCCCCC");
}

TEST_F(AwkwardFilms, KeepTheirLengthWhenTheSoundDropsOutAgainAndAgain) {
  // Sound frames of 441 samples last 10 ms. About 70 ms are dropped at three of the four quarters
  // of a second, while the quarter with the click is spared. If the holes were closed up, the last
  // click would come more than 1.5 s early.
  const std::string film =
      MakeClip("dropouts.mkv",
               Pictures(8) + Sound(8, ":n=441,aselect='gte(mod(t,0.25),0.065)+between(mod(t,1),0.45,0.6)'") +
                   "-copyts -c:a pcm_s16le");
  ASSERT_THAT(Walk(begin_ + "import " + film + "\nrun\n"), EndsWith("\nfinished\n"));
  const Track sound = Count(1, " -ac 1 -af aresample=8000,asetpts=N -f u8", 8000);
  // Has to stop the test here, since back() on an empty list is undefined.
  ASSERT_EQ(sound.events.size(), 8u);
  EXPECT_NEAR(sound.events.back(), 7.5, 0.11);
}

TEST_F(AwkwardFilms, ARecordingThatBrokeOffPlaysAsFarAsItGoes) {
  for (const std::string kind : {"mov", "mkv", "mxf"}) {
    // With faststart the index of the mov stands at the front, so it survives the cut.
    const std::string film = MakeClip(
        "broken." + kind, Pictures(8) + Sound(8) + "-c:a pcm_s16le " +
                              (kind == "mxf" ? "-ar 48000 -bf 2" : "-c:v ffv1 -g 1 -movflags faststart"));
    std::filesystem::resize_file(film, std::filesystem::file_size(film) * 54 / 100);
    // A disc left from the kind before could otherwise be counted in place of this one.
    std::filesystem::remove_all(Output() + "/Disc");
    ASSERT_THAT(Walk(begin_ + "import " + film + "\nrun\n"), EndsWith("\nfinished\n"));
    const Track sound = Count(1, " -ac 1 -af aresample=8000,asetpts=N -f u8", 8000);
    // 54% of 8 seconds is about 4.3, which holds the clicks at 0.5 to 3.5 but not the one at 4.5.
    EXPECT_NEAR(sound.seconds, 4.3, 0.2) << kind;
    EXPECT_EQ(sound.events.size(), 4u) << kind;
  }
}

TEST_F(AwkwardFilms, LastAsLongUnderAnotherSound) {
  const std::string film = MakeClip("long-sound.mp4", Pictures(1) + Sound(4)),
                    song = MakeClip("song.wav", Sound(1));
  ASSERT_THAT(Walk(begin_ + "import " + film + "\nreplace-audio 1 " + song + " loop\nrun\n"),
              EndsWith("\nfinished\n"));
  // The song of one second is repeated to fill the four that the film's own sound lasted, though
  // its pictures end after one.
  Expect(1, "F...", "CCCC");
}

TEST_F(AwkwardFilms, ASongWithAHoleKeepsItsTime) {
  const std::string song =
      MakeClip("hole.mka", Sound(8, ",aselect='not(between(t,2,5))'") + "-copyts -c:a pcm_s16le");
  ASSERT_THAT(Walk(begin_ + "import " + song + "\nrun\n"), EndsWith("\nfinished\n"));
  EXPECT_THAT(Count(1, " -ac 1 -af aresample=8000,asetpts=N -f u8", 8000).events,
              Pointwise(DoubleNear(0.08), {0.52, 1.52, 5.52, 6.52, 7.52}));
}

TEST_F(AwkwardFilms, ASoundTooShortToBeHeardIsRefusedAtOnce) {
  EXPECT_THAT(Walk(begin_ + "import " + MakeClip("click.wav", "-f lavfi -i sine=d=0.0009") + "\nrun\n"),
              HasSubstr("too short"));
}

TEST_F(AwkwardFilms, ATitleThatIsTrimmedToNothingIsRefused) {
  EXPECT_THAT(Walk(begin_ + "import " + Film("red") + "\ntrim 1 1 1\nrun\n"), HasSubstr("trimmed away"));
}

TEST_F(AwkwardFilms, ASoundThatIsLostIsMissedAndNoSilentDiscIsMade) {
  const std::string picture = MakeClip("still.png", "-f lavfi -i testsrc2=s=320x240 -frames:v 1"),
                    song = Path("song.wav");
  const std::string uses[] = {"import " + song + "\n",
                              "import " + Film("red") + "\nreplace-audio 1 " + song + " loop\n",
                              "import " + picture + "\nmusic " + song + " 0 2 1\n"};
  const std::string empty = Path("empty"), text = Path("text"), whole = MakeClip("whole.wav", Sound(4));
  std::ofstream(empty).close();
  std::ofstream(text) << "no sound";
  for (const std::string& use : uses)
    for (const std::string& loss : {"remove " + song, "replace " + song + " " + empty,
                                    "replace " + song + " " + text, "replace " + song + " " + picture}) {
      // The round before has removed or overwritten the song, and the import needs it whole; it is
      // lost only between the import and the run.
      std::filesystem::copy_file(whole, song, std::filesystem::copy_options::overwrite_existing);
      // The third letter tells "remove" from "replace": only a removed song is reported as
      // missing, the others need only be named.
      EXPECT_THAT(Walk(begin_ + use + loss + "\nrun\n"),
                  HasSubstr(loss[2] == 'm' ? "song.wav is missing" : "song.wav"));
      EXPECT_EQ(Read("ls -A " + Output()), "") << use << loss;
    }
}

}  // namespace
