/*
 * Works the complete player as a user would, by its buttons, sliders and keys, and judges it by
 * the time label, the button states, the tool tips and the message boxes. The fixture is a project
 * with a player beside it, so films are imported into the first and handed to the second. A source
 * must be released before its title is removed. Much of what a click starts is finished by later
 * events, which is why the label and sliders are mostly waited for.
 */
#include <QAbstractButton>
#include <QLabel>
#include <QSlider>
#include <QTest>
#include <QToolTip>
#include <random>

#include "Preview/VRZMainPlayer.h"
#include "Wheel.h"
#include "src/OutputWidget/User.h"
#include "src/Preview/PlayerView.h"

namespace {

// The project is a base and the player a member, so the player is destroyed first, while the items
// it may still show are alive.
struct MainPlayer : Project {
  MainPlayer() {
    player.SetAVManager(Manager());
    player.resize(559, 460);
    player.show();
  }
  // The manager frees what is removed: as on the Source page, the player lets go first.
  void Release() { player.SetSourceItem(nullptr, IRZSourceItem::e_NoSource); }

  template <class T>
  T* Find(const char* name) {
    return player.findChild<T*>(name);
  }
  bool Reads(const char* time) {
    // Compares the complete label, position and length together, so a wrong length fails as well.
    return QTest::qWaitFor([&] { return Find<QLabel>("lblPlayTime")->text() == time; }, 30000);
  }

  VRZMainPlayer player;
};

TEST(MainPlayer, PlaysTheTrimmedSpanOfAFilm) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = main.Film();
  film->SetTrimEndPoint(2.5);
  film->SetTrimStartPoint(1);
  ASSERT_TRUE(main.player.SetSourceItem(film, IRZSourceItem::e_Video));
  // Times count from the trim start: 2.5 - 1 gives 1.5 s, and 0 is the film's own 1.000.
  EXPECT_TRUE(main.Reads("00:00:00.000/00:00:01.500"));
  auto* slider = main.Find<QSlider>("sldPlayer");
  auto* play = main.Find<QAbstractButton>("btnPlay");
  // The slider has its own scale of 2000 steps for whatever span is shown: 1000 is half of 1.5 s,
  // the film's own 1.750.
  slider->setValue(1000);
  EXPECT_TRUE(main.Reads("00:00:00.750/00:00:01.500"));
  EXPECT_EQ(slider->value(), 1000);
  EXPECT_FALSE(play->isChecked());
  // Steps go to the film's pictures, which are 40 ms apart from its real beginning: from 1.750 the
  // next is 1.760, shown as 0.760, and the one before that is 1.720.
  main.Find<QAbstractButton>("btnNext")->click();
  EXPECT_TRUE(main.Reads("00:00:00.760/00:00:01.500"));
  main.Find<QAbstractButton>("btnPreNext")->click();
  EXPECT_TRUE(main.Reads("00:00:00.720/00:00:01.500"));
  play->click();
  EXPECT_EQ(play->toolTip(), "Pause");
  // Past 1200, so that the jump to 400 below is clearly a jump back.
  EXPECT_TRUE(QTest::qWaitFor([&] { return slider->value() > 1200; }, 30000));
  EXPECT_TRUE(play->isChecked());
  slider->setValue(400);  // seeking goes on playing
  EXPECT_TRUE(play->isChecked());
  EXPECT_TRUE(QTest::qWaitFor([&] { return !play->isChecked(); }, 30000));  // at the end of the span
  EXPECT_TRUE(main.Reads("00:00:00.000/00:00:01.500"));
  EXPECT_EQ(play->toolTip(), "Play");
  main.Release();
  EXPECT_TRUE(main.Reads("00:00:00.000/00:00:00.000"));
  EXPECT_FALSE(play->isEnabled());
}

TEST(MainPlayer, NothingEndsUnderTheHand) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  auto* slider = main.Find<QSlider>("sldPlayer");
  auto* play = main.Find<QAbstractButton>("btnPlay");
  for (const bool playing : {true, false}) {
    // The second round comes in playing, because of the click at the end of the first, and is
    // paused here.
    if (play->isChecked() != playing) play->click();
    slider->setSliderDown(true);
    slider->setSliderPosition(slider->maximum());
    // Long enough for a player that ignored the held slider to reach its end and go back to the
    // start.
    QTest::qWait(1000);
    EXPECT_TRUE(main.Reads("00:00:03.000/00:00:03.000"));
    EXPECT_EQ(play->isChecked(), playing);
    // A third of the way is 1 s. The label has a fixed width, so comparing it as text compares the
    // times.
    slider->setSliderPosition(slider->maximum() / 3);
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return main.Find<QLabel>("lblPlayTime")->text() < "00:00:02"; }, 30000));
    EXPECT_EQ(play->isChecked(), playing);
    slider->setSliderPosition(slider->maximum());
    // Gives the player time to arrive at the end before the slider is let go.
    QTest::qWait(300);
    slider->setSliderDown(false);
    // What played ends now; what was paused stays at its last picture.
    EXPECT_TRUE(main.Reads(playing ? "00:00:00.000/00:00:03.000" : "00:00:03.000/00:00:03.000"));
    EXPECT_FALSE(play->isChecked());
    // Play was unchecked in both rounds, so this starts it again.
    play->click();
  }
  main.Release();
}

TEST(MainPlayer, AFilmThatIsGoneShowsItsPictureAndPlayNamesItsFile) {
  MainPlayer main;
  const QString path = main.folder.filePath("stick.mp4");
  QFile::copy(PlainFilm("red.mp4", "red", "320x240"), path);
  ASSERT_EQ(main.Import({path}), QStringList());
  QFile::remove(path);
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  auto* view = main.player.findChild<VRZFramePlayer*>();
  // The file is already gone, so this red can come only from a picture kept since the import.
  EXPECT_TRUE(Near(view->grab().toImage().pixelColor(view->rect().center()), Qt::red));
  // One answer for each of the two clicks that will find no file; the click in between must not
  // ask anything.
  const User user({User::Buttons::Ok, User::Buttons::Ok});
  auto* play = main.Find<QAbstractButton>("btnPlay");
  play->click();
  // The box is answered in its own event loop before click() returns, so this needs no wait.
  EXPECT_TRUE(user.said.value(0).contains(path));
  EXPECT_FALSE(play->isChecked());  // or the next click, if it comes soon, would pause

  // The same item plays once its file is back, without being set again.
  QFile::copy(PlainFilm("red.mp4", "red", "320x240"), path);
  play->click();
  EXPECT_TRUE(QTest::qWaitFor([&] { return main.Find<QSlider>("sldPlayer")->value() > 0; }, 30000));
  // Stop comes before the file is removed, so that the next click has to open it again.
  main.Find<QAbstractButton>("btnStop")->click();
  QFile::remove(path);
  play->click();
  EXPECT_TRUE(user.said.value(1).contains(path));
  main.Release();
}

TEST(MainPlayer, AFilmThatWasOverwrittenIsNamedWhenNothingPlays) {
  MainPlayer main;
  const QString path = main.folder.filePath("stick.mp4");
  QFile::copy(PlainFilm("red.mp4", "red", "320x240"), path);
  ASSERT_EQ(main.Import({path}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  // The file is still there but has only 100 bytes left, so looking for its name is not enough to
  // notice.
  EXPECT_TRUE(QFile::resize(path, 100));
  const User user({User::Buttons::Ok});
  main.Find<QAbstractButton>("btnPlay")->click();
  // Unlike with a missing file, the message may come after the click has returned, so it is waited
  // for.
  EXPECT_TRUE(QTest::qWaitFor([&] { return user.said.value(0).contains(path); }, 30000));
  main.Release();
}

TEST(MainPlayer, ATitleWithNoFilmLeftNamesTheFirst) {
  MainPlayer main;
  const QString gone = main.folder.filePath("stick.mp4"), left = main.folder.filePath("disk.mp4");
  for (const QString& path : {gone, left}) QFile::copy(PlainFilm("red.mp4", "red", "320x240"), path);
  // The one that stays for now goes first, so it is the first film of the title in both rounds.
  ASSERT_EQ(main.Import({left, gone}), QStringList());
  QFile::remove(gone);
  auto* play = main.Find<QAbstractButton>("btnPlay");
  const User user({User::Buttons::Ok});
  // With one film missing the title plays and says nothing. The first round ends by removing the
  // other one, and then a single box names the first film, not the last.
  for (const bool plays : {true, false}) {
    ASSERT_TRUE(main.player.SetSourceItem(main.Title(), IRZSourceItem::e_Title));
    play->click();
    EXPECT_EQ(play->isChecked(), plays);
    EXPECT_EQ(user.said.size(), plays ? 0 : 1);
    // The player lets go of the title before the file under it is removed.
    main.Release();
    QFile::remove(left);
  }
  EXPECT_TRUE(user.said.value(0).contains(left));
}

TEST(MainPlayer, ButtonsGoByWhatHappenedAtTheNextClickOrKey) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  auto* play = main.Find<QAbstractButton>("btnPlay");
  auto* stop = main.Find<QAbstractButton>("btnStop");
  // Focus and keys go by the active window.
  ASSERT_TRUE(QTest::qWaitForWindowActive(&main.player));
  play->click();
  EXPECT_TRUE(stop->isEnabled());
  stop->setFocus();
  // Space presses the button that has the focus. Stop then disables itself, and Qt moves the focus
  // on from a disabled widget.
  QTest::keyClick(stop, Qt::Key_Space);
  EXPECT_FALSE(stop->isEnabled());
  // Sent to whatever has the focus now, which must be the play button. Had it gone to the volume
  // button, the check for mute below would fail.
  QTest::keyClick(main.player.focusWidget(), Qt::Key_Space);
  EXPECT_TRUE(play->isChecked());
  EXPECT_FALSE(main.player.GetMute());
  main.Release();
}

TEST(MainPlayer, KeepsVolumeAndMuteInStep) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Title(), IRZSourceItem::e_Title));
  auto* slider = main.Find<QSlider>("sldVolume");
  auto* mute = main.Find<QAbstractButton>("btnVolume");
  slider->setValue(250);
  mute->click();
  // Muting pulls the slider to 0, yet the volume from before has to be remembered for the next
  // click.
  EXPECT_EQ(slider->value(), 0);
  EXPECT_TRUE(main.player.GetMute());
  mute->click();
  EXPECT_EQ(slider->value(), 250);
  slider->setSliderDown(true);
  // A drag down to 0 ends muted. Unmuting must bring back 250, from before the drag, and not 5,
  // the last value it passed.
  for (const int passed : {120, 5, 0}) slider->setSliderPosition(passed);
  slider->setSliderDown(false);
  QTest::qWait(200);
  EXPECT_TRUE(mute->isChecked());
  mute->click();
  EXPECT_EQ(slider->value(), 250);
  main.Release();
  // Without a source the slider goes back to 100, whatever the title was set to.
  EXPECT_TRUE(QTest::qWaitFor([&] { return slider->value() == 100; }, 30000));
}

TEST(MainPlayer, GoesToTheTimeThatWasShownUnderThePointer) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  ASSERT_TRUE(main.Reads("00:00:00.000/00:00:03.000"));
  auto* slider = main.Find<QSlider>("sldPlayer");
  // Right first and then left, so the second click has to go back in time.
  for (const int x : {slider->width() - 30, 40}) {
    const QPoint place(x, slider->height() / 2);
    QMouseEvent hover(QEvent::MouseMove, place, slider->mapToGlobal(place), Qt::NoButton, {}, {});
    QCoreApplication::sendEvent(slider, &hover);
    // Read before the click, which may change the tool tip. The text is then the time the label
    // must reach.
    const QString shown = QToolTip::text();
    QTest::mouseClick(slider, Qt::LeftButton, {}, place);
    EXPECT_TRUE(main.Reads((shown + "/00:00:03.000").toUtf8())) << shown.toStdString();
  }
}

TEST(MainPlayer, TellsTheVolumeThatThePointerHasSet) {
  MainPlayer main;
  ASSERT_EQ(main.Import({SmallFilm()}), QStringList());
  ASSERT_TRUE(main.player.SetSourceItem(main.Film(), IRZSourceItem::e_Video));
  auto* slider = main.Find<QSlider>("sldVolume");
  // Close to the right end, far from where the slider stands.
  const auto press = [=] { QTest::mousePress(slider, Qt::LeftButton, {}, {slider->width() - 20, 5}); };
  // 120 is one notch of a wheel; below zero it turns towards the user.
  const auto turn = [=] { TurnWheel(slider, -120); };
  for (const std::function<void()>& set : {std::function<void()>(press), {turn}}) {
    const int before = slider->value();
    set();
    // Makes sure that the slider moved, or an old tool tip could match.
    EXPECT_NE(slider->value(), before);
    EXPECT_EQ(QToolTip::text(), "Volume:" + QString::number(slider->value()));
  }
  main.Release();
}

// Titles are cleared, removed and changed and windows closed while something plays, sought or paused.
TEST(MainPlayer, SurvivesWhateverHappensWhileItPlays) {
  // The seed is fixed, so each run draws the same steps; only their timing differs.
  std::mt19937 random(3);
  Project source;
  ASSERT_EQ(source.Import({SmallFilm("a.mp4"), SmallFilm("b.mp4")}), QStringList());
  source.Film(0)->SetEffectType(e_AgedFilm);
  source.Film(1)->SetEnableTextWatermark(true);
  for (int round = 0; round < 30; ++round) {
    auto main = std::make_unique<MainPlayer>();
    auto* title = static_cast<CRZTitleItem*>(source.Title()->CloneSourceItem());
    // The children are moved out of a clone, so the source project keeps its own for the next
    // round. Taking one shortens the list, which is why the index stays 0 and the count is read
    // once.
    for (int child = title->ChildCount(); child > 0; --child)
      main->Title()->AppendChild(title->TakeChildByIndex(0));
    title->Free();
    main->player.SetSourceItem(main->Title(), IRZSourceItem::e_Title);
    main->player.Play();
    for (int step = 0; step < 5; ++step) {
      // From 0 to 39 ms, so that a step can meet a player that is still starting as well as one at
      // work.
      QTest::qWait(int(random() % 40));
      switch (random() % 6) {
        case 0:
          main->Find<QSlider>("sldPlayer")->setValue(int(random() % 2000));
          break;
        case 1:
          main->player.resize(int(300 + random() % 400), int(300 + random() % 300));
          break;
        case 2:
          main->Film(0)->SetBrightness(int(random() % 100));
          main->Film(1)->SetTextWatermarkText(QString::number(round));
          break;
        case 3:
          main->player.Play();
          break;
        case 4:
          // Changes from the title to one of its own films while the title may be playing.
          main->player.SetSourceItem(main->Film(1), IRZSourceItem::e_Video);
          main->player.Play();
          break;
        default:
          main->player.Pause();
      }
    }
    // About one round in three ends here and destroys the player with its source still set. The
    // others release it first, since the manager frees what it removes.
    if (random() % 3 == 0) continue;  // the window goes, with its item alive
    main->Release();
    random() % 2 ? main->manager.slot_clearAllTitles() : main->manager.slot_removeSouItems({main->Title()});
    // Lets events that are still queued reach the player after its titles are gone.
    QTest::qWait(int(random() % 10));
  }
}

}  // namespace
