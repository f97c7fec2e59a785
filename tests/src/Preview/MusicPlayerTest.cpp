/*
 * Follows a music player through a trimmed piece: it waits paused at the trim start, plays to the
 * trim end, and then returns there or, with repeat on, goes round. Opening happens in the event
 * loop, so the state is still closed right after the item is set.
 */
#include <QTest>

#include "Preview/CRZMusicPlayer.h"
#include "ProjectData/CRZMusicPlayItem.h"
#include "src/Project.h"

namespace {

TEST(MusicPlayer, StaysWithinTheTrims) {
  CRZMusicPlayItem music;
  music.SetAVManager(Manager());
  ASSERT_TRUE(music.SetMusicFile(Clip("music.ogg", "-f lavfi -i sine=duration=8")));
  music.SetTrimStartPoint(5);
  music.SetTrimEndPoint(6);
  music.SetFadeIn(true);

  CRZMusicPlayer player;
  player.SetAVManager(Manager());
  player.SetMusicItem(&music);
  EXPECT_TRUE(player.GetMediaEnabled());
  EXPECT_NEAR(player.GetTotalTime().ToSeconds(), 8, 0.1);
  EXPECT_EQ(player.getPlayerRunState(), e_RunClosed);
  const auto waitsAtStart = [&] {
    return QTest::qWaitFor(
        [&] { return player.getPlayerRunState() == e_RunPaused && player.GetCurPlayTime() == 5; }, 30000);
  };
  // The play time is in seconds of the whole file, so the start is 5 and not 0.
  EXPECT_TRUE(waitsAtStart());
  player.slot_Play();
  EXPECT_TRUE(QTest::qWaitFor([&] { return player.GetCurPlayTime() > 5.5; }, 30000));
  EXPECT_TRUE(waitsAtStart());  // after the end

  music.SetAutoRepeat(true);
  // Seeks are in milliseconds. From 5.8 s, a time below 5.5 can come only from going round.
  player.slot_Seek(5800);
  EXPECT_EQ(player.getPlayerRunState(), e_RunPaused);
  player.slot_Play();
  EXPECT_TRUE(QTest::qWaitFor([&] { return player.GetCurPlayTime() < 5.5; }, 30000));
  EXPECT_EQ(player.getPlayerRunState(), e_RunPlaying);
  player.SetMusicItem(nullptr);
  EXPECT_FALSE(player.GetMediaEnabled());
}

}  // namespace
