/*
 * Drives the music controls through real Qt widgets and checks what reaches the music item and the
 * player: volume, trim points, run state and seeking. Every test starts from a fixture with a clip
 * of sixty seconds, which SetItem joins to the controls. Playback runs in real time, so its
 * progress is waited for with generous limits.
 */
#include <QCheckBox>
#include <QLabel>
#include <QTest>

#include "Preview/transport/CMusicControls.h"
#include "ProjectData/CRZMusicPlayItem.h"
#include "QtBased/widgets/VPlayerSlider.h"
#include "QtBased/widgets/VRZVideoTrimBar.h"
#include "QtBased/widgets/VTimeEdit.h"
#include "src/Project.h"

namespace {

struct MusicControls : testing::Test {
  void SetUp() override {
    music.SetAVManager(Manager());
    ASSERT_TRUE(music.SetMusicFile(Clip("minute.ogg", "-f lavfi -i sine=duration=60:r=8000")));
    controls.GetPlayer().SetAVManager(Manager());
  }

  // The item and the widgets are declared before the controls, which take the widgets' addresses,
  // and so outlive them.
  CRZMusicPlayItem music;
  QCheckBox play, stop, mute, fadeIn, fadeOut, loop;
  VPlayerSlider volume;
  VRZVideoTrimBar bar{Qt::Horizontal};
  QLabel time;
  VTimeEdit start, end;
  CMusicControls controls{
      {&play, &stop, &mute, &fadeIn, &fadeOut, &loop, &volume, &bar, &time, &start, &end}};
};

TEST_F(MusicControls, PollsChangeNothingHeardOrNot) {
  for (const bool heard : {false, true})
    for (const int percent : {29, 115, 116}) {
      music.SetVolume(percent / 100.0);
      controls.SetItem(&music, heard);
      for (int poll = 0; poll < 5; ++poll) controls.Refresh();
      EXPECT_EQ(music.GetVolume(), percent / 100.0);
      EXPECT_EQ(volume.value(), percent);
    }
}

TEST_F(MusicControls, ATimeIsTypedAcrossPollsAndShownAsTheItemTookIt) {
  // The typed end is 42 seconds. As no more than 10 may be kept, the start has to follow to 42 -
  // 10 = 32.
  music.SetMaxTrimLength(10);
  controls.SetItem(&music);
  end.setCurrentSection(QTimeEdit::SecondSection);
  for (const Qt::Key key : {Qt::Key_4, Qt::Key_2, Qt::Key_Return}) {
    QTest::keyClick(&end, key);
    controls.Refresh();
  }
  EXPECT_EQ(music.GetTrimEndPoint(), 42);
  EXPECT_EQ(start.time(), QTime(0, 0, 32));
  EXPECT_NEAR(bar.GetTrimStartPercent(), 32.0 / 60, 0.001);
}

TEST_F(MusicControls, PlayCanBeClickedRightAfterStop) {
  controls.SetItem(&music);
  for (QCheckBox* button : {&play, &stop, &play}) button->click();
  EXPECT_EQ(controls.GetPlayer().getPlayerRunState(), e_RunPlaying);
}

TEST_F(MusicControls, TheBarSeeksAndNothingEndsUnderTheHand) {
  const CRZMusicPlayer& player = controls.GetPlayer();
  controls.SetItem(&music);
  bar.setValue(bar.maximum() / 2);
  EXPECT_EQ(player.GetCurPlayTime(), 30);
  EXPECT_EQ(player.getPlayerRunState(), e_RunPaused);

  play.click();
  // While the slider is held down, reaching the end must not stop the player, so that the hand can
  // still pull it back.
  bar.setSliderDown(true);
  bar.setSliderPosition(bar.maximum());
  EXPECT_TRUE(QTest::qWaitFor([&] { return player.Eof(); }, 30000));
  EXPECT_FALSE(QTest::qWaitFor([&] { return player.getPlayerRunState() != e_RunPlaying; }, 300));
  bar.setSliderPosition(bar.maximum() / 4);
  // A quarter of sixty seconds is 15; getting past 15.3 proves that it plays on from there.
  EXPECT_TRUE(QTest::qWaitFor([&] { return player.GetCurPlayTime() > 15.3; }, 30000));
  bar.setSliderDown(false);
  play.click();
  EXPECT_EQ(player.getPlayerRunState(), e_RunPaused);
  EXPECT_GE(player.GetCurPlayTime(), 15);

  play.click();
  // With nobody holding the bar the end does count: the time returns to 0 and the player pauses.
  bar.setValue(bar.maximum());
  EXPECT_TRUE(QTest::qWaitFor([&] { return player.GetCurPlayTime() == 0; }, 30000));
  EXPECT_EQ(player.getPlayerRunState(), e_RunPaused);
}

TEST_F(MusicControls, PlayingAfterAClosedPlayerBeginsAtTheTrimStart) {
  music.SetTrimStartPoint(20);
  controls.SetItem(&music);
  controls.GetPlayer().slot_Close();
  play.click();
  EXPECT_TRUE(QTest::qWaitFor([&] { return controls.GetPlayer().GetCurPlayTime() > 20.3; }, 20000));
}

}  // namespace
