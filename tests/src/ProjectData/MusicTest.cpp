/*
 * Checks how a music item limits the part of the file it plays, and that a file it refuses leaves
 * the old one in place.
 */
#include "src/Project.h"

namespace {

TEST(Music, KeepsItsSpanWithinTheLimits) {
  CRZMusicPlayItem music;
  music.SetAVManager(Manager());
  music.SetMaxTrimLength(60);
  const QString file = Clip("tone.wav", "-f lavfi -i sine=duration=200:sample_rate=8000");
  ASSERT_TRUE(music.SetMusicFile(file)) << GetKavroException()->GetExceptionMsg();
  EXPECT_FALSE(music.SetMusicFile(file));
  const auto span = [&] {
    return std::pair(music.GetTrimStartPoint().ToSeconds(), music.GetTrimEndPoint().ToSeconds());
  };
  using Span = std::pair<double, double>;
  // The file lasts 200 s, but the span starts out cut to the longest allowed.
  EXPECT_EQ(span(), Span(0, 60));
  const struct {
    double from, to;  // where it starts
    bool end;         // which end is moved,
    double time;      // and where to
    Span result;
  } cases[] = {
      {0, 60, false, -5, {0, 60}}, {0, 60, false, 199.5, {60, 61}}, {0, 60, true, 100, {40, 100}},
      {0, 60, true, 0.2, {0, 1}},  {50, 60, true, 20, {49, 50}},
  };
  for (const auto& c : cases) {
    music.SetTrimEndPoint(c.to);
    music.SetTrimStartPoint(c.from);
    ASSERT_EQ(span(), Span(c.from, c.to));
    if (c.end)
      music.SetTrimEndPoint(c.time);
    else
      music.SetTrimStartPoint(c.time);
    EXPECT_EQ(span(), c.result) << c.time;
  }
}

TEST(Music, RefusesWhatHasNoSoundAndKeepsTheOldFile) {
  CRZMusicPlayItem music;
  music.SetAVManager(Manager());
  const QString tone = Clip("short.wav", "-f lavfi -i sine=duration=0.5");
  ASSERT_TRUE(music.SetMusicFile(tone));
  EXPECT_FALSE(music.SetMusicFile(Clip("silent.mp4", "-f lavfi -i testsrc=duration=1 -pix_fmt yuv420p")));
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), e_BadPointer);
  EXPECT_FALSE(music.SetMusicFile("/none.mp3"));
  EXPECT_EQ(music.GetMusicFile(), tone);
  music.SetTrimEndPoint(0.1);
  // Counting 1 s back from 0.1 would put the start at -0.9, so it has to stop at 0.
  EXPECT_EQ(music.GetTrimStartPoint(), 0) << "shorter than the shortest span";
  ASSERT_TRUE(music.UpdateAVSource());
  EXPECT_TRUE(QFile::exists(music.GetQvlFilePath()));
}

}  // namespace
