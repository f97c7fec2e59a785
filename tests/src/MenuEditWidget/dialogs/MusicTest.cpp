/*
 * Tests the dialog for background music: what it keeps, resets and refuses. The fixture's page has
 * unusual settings, and Result() puts the dialog's music into one line, so an unwanted change to
 * any of them shows. The tests don't copy results back into the page, so each Open() starts from
 * the page's own settings again.
 */
#include <QSlider>

#include "Hands.h"
#include "MenuEditWidget/dialogs/VRZBGMusicSettingDlg.h"
#include "src/Project.h"

using testing::ElementsAre;

namespace {

struct Music : testing::Test {
  Music() {
    dialog.SetAVManager(Manager());
    // A copy, because some tests delete the song.
    QFile::copy(Clip("long.flac", "-f lavfi -i sine=d=100:r=8000"), song);
    page.SetMusicFilePath(song);
    page.SetEnabled(true);
    // Has to come before the settings below: what is recorded here is what the Default button
    // brings back, 0-30 at volume 1 without a fade.
    page.recordDefaultInfo();
    page.SetTrimStartPoint(60);
    page.SetTrimEndPoint(70);
    page.SetVolume(1.15);
    page.SetFadeIn(true);
  }
  Hands Open() {
    dialog.SetBGMusicItem(&page);
    return Hands(dialog);
  }
  // Flags that are off add nothing, except that music which is switched off adds "off". The page
  // of the fixture reads "song.flac 60-70 x1.15 in loop".
  std::string Result() const {
    const CRZMenuBGMusic& music = *dialog.GetBGMusicItem();
    return QString("%1 %2-%3 x%4%5%6%7%8")
        .arg(QFileInfo(music.GetMusicFilePath()).fileName())
        .arg(music.GetTrimStartPoint().ToSeconds())
        .arg(music.GetTrimEndPoint().ToSeconds())
        .arg(music.GetVolume())
        .arg(music.GetFadeIn() ? " in" : "", music.GetFadeOut() ? " out" : "",
             music.GetAutoRepeat() ? " loop" : "", music.GetEnabled() ? "" : " off")
        .toStdString();
  }

  const QTemporaryDir folder;
  // Built from the folder, so it must be declared after it.
  const QString song = folder.filePath("song.flac");
  CRZMenuBGMusic page;
  VRZBGMusicSettingDlg dialog;
};

TEST_F(Music, OnlyWhatTheUserChangesChanges) {
  Hands hands = Open();
  hands.Click("cbxApplyToAll");
  hands.Click("cbxEnableBGMusic");
  ASSERT_TRUE(hands.Ok());
  EXPECT_EQ(Result(), "song.flac 60-70 x1.15 in loop off");
  EXPECT_TRUE(dialog.GetApplyToAll());

  Open();
  EXPECT_FALSE(dialog.GetApplyToAll());
  // A span lasts 30 s at most, so an end of 95 moves the start from 60 to 65.
  hands.SetTime("edtEndTime", 95);
  hands.Click("cbxFadeOut");
  hands.Click("cbxAutoRepeat");
  // The slider counts in hundredths: 29 is a volume of 0.29.
  hands.Find<QSlider>("sldVolume")->setValue(29);
  ASSERT_TRUE(hands.Ok());
  EXPECT_EQ(Result(), "song.flac 65-95 x0.29 in out");

  Open();
  hands.Click("btnDefault");
  ASSERT_TRUE(hands.Ok());
  EXPECT_EQ(Result(), "song.flac 0-30 x1 loop");
}

TEST_F(Music, AnotherFileBeginsAnewUnlessItWontDo) {
  Hands hands = Open();
  User user({User::Buttons::Ok, User::Buttons::Ok});
  // The first file has no sound and the second lasts 0.4 s, less than the one second needed. Both
  // are refused with a message each, and the song stays with its settings.
  hands.Browse("btnBrowse", Clip("silent.mp4", "-f lavfi -i color=s=64x48:d=2"));
  hands.Browse("btnBrowse", Clip("click.wav", "-f lavfi -i sine=d=0.4"));
  EXPECT_THAT(user.said, ElementsAre("Invalid Audio File.", "The music must be at least one second long."));
  ASSERT_TRUE(hands.Ok());
  EXPECT_EQ(Result(), "song.flac 60-70 x1.15 in loop");

  Open();
  hands.Browse("btnBrowse", Clip("short.wav", "-f lavfi -i sine=d=12"));
  ASSERT_TRUE(hands.Ok());
  // A new file resets the span, here to its full 12 s, and the volume, but keeps the fade and the
  // repeat.
  EXPECT_EQ(Result(), "short.wav 0-12 x1 in loop");
}

TEST_F(Music, AFileThatIsAwayIsToldOfWhenTheMusicIsSwitchedOn) {
  QFile::remove(song);
  page.SetEnabled(false);
  Hands hands = Open();
  // Set up after Open(), so the list holds just what switching the music on causes.
  const User user({User::Buttons::Ok});
  hands.Click("cbxEnableBGMusic");
  EXPECT_THAT(user.said, ElementsAre("Invalid Audio File."));
}

TEST_F(Music, AFileThatIsAwayIsToldOfAndKept) {
  QFile::remove(song);
  // Set up before Open(), since the message about the missing file comes by itself, through the
  // event loop.
  User user({User::Buttons::Ok});
  Hands hands = Open();
  EXPECT_TRUE(QTest::qWaitFor([&] { return !user.said.isEmpty(); }, 30000));
  // With no file to play, this must not bring a second message, for which no answer is prepared,
  // nor keep OK from working.
  hands.Click("btnPlay");
  ASSERT_TRUE(hands.Ok());
  EXPECT_EQ(Result(), "song.flac 60-70 x1.15 in loop");
}

TEST_F(Music, AFileThatGoesAfterItWasChosenIsToldOf) {
  const QString other = folder.filePath("other.wav");
  QFile::copy(Clip("short.wav", "-f lavfi -i sine=d=12"), other);
  Hands hands = Open();
  hands.Browse("btnBrowse", other);
  QFile::remove(other);
  const User user({User::Buttons::Ok});
  EXPECT_FALSE(hands.Ok());
  EXPECT_THAT(user.said, ElementsAre("Invalid Audio File."));
  // A refused OK leaves the dialog's result as it was, with the old song and its span.
  EXPECT_EQ(Result(), "song.flac 60-70 x1.15 in loop");
}

}  // namespace
