/*
 * Tests the DVD preview in a real window, by keys, mouse and buttons, and judges it by its state,
 * its labels and grabbed pixels. The fixture first builds the disc project, then shows and
 * activates the widget, and inserts the project last, which starts the preview. Pictures and the
 * ends of films come in their own time, so they are polled through Soon for up to a minute. A film
 * with many edits and one that is gone are played as well.
 */
#include <QAbstractButton>
#include <QLabel>
#include <QSlider>
#include <QTest>
#include <span>

#include "DiscProject.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/dvd/VRZDVDPreviewPlayer.h"
#include "src/Preview/PlayerView.h"
#include "src/walk/Person.h"

namespace {

struct DVDPlayer : DiscProject {
  explicit DVDPlayer(const std::string& script) : DiscProject(script) {
    player.SetAVManager(Media());
    player.SetEnablePlayer(true);
    player.show();
    player.setFocus();
    player.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&player));
    Insert(player);
  }

  QAbstractButton* Button(const char* name) { return player.findChild<QAbstractButton*>(name); }
  QString Time() { return player.findChild<QLabel*>("lblPlayTime")->text(); }
  void Keys(std::initializer_list<Qt::Key> keys) {
    for (const Qt::Key key : keys) QTest::keyClick(&player, key);
  }
  static bool Soon(auto condition) { return QTest::qWaitFor(condition, 60000); }

  // As a member of the derived struct the player is destroyed before the project in the base, to
  // which it holds pointers.
  VRZDVDPreviewPlayer player;
};

TEST(DVDPlayer, KeepsChaptersSliderAndTimeInStep) {
  DVDPlayer dvd("film; chapters even 4");
  auto* slider = dvd.player.findChild<QSlider*>("sldPlayer");
  EXPECT_EQ(dvd.Button("btnPlay")->toolTip(), "OK");
  EXPECT_FALSE(slider->isEnabled());
  // Space enters on a page and pauses in a title. So Down and Return open the titles, Space the
  // chapters, Right marks the second, Return plays it and the last Space halts it.
  dvd.Keys({Qt::Key_Down, Qt::Key_Return, Qt::Key_Space, Qt::Key_Right, Qt::Key_Return, Qt::Key_Space});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  EXPECT_EQ(dvd.player.GetChapterIndex(), 1u);
  EXPECT_EQ(dvd.Button("btnPlay")->toolTip(), "Play");

  // Six seconds in four chapters make one about every 1.5 seconds. This value lies in the last, so
  // there is no next one, and one step back leads to the third, at about 3 seconds.
  slider->setValue(1900);
  EXPECT_FALSE(dvd.Button("btnNext")->isEnabled());
  dvd.Button("btnPreNext")->click();
  EXPECT_EQ(dvd.Time(), "00:00:03.005/00:00:06.000");
  EXPECT_EQ(slider->value(), 1001);
  slider->setValue(100);
  EXPECT_FALSE(dvd.Button("btnPreNext")->isEnabled());
  for (int i = 0; i < 3; ++i) dvd.Button("btnNext")->click();
  // The title is still paused, so the time must not have moved on after the wait.
  QTest::qWait(300);
  EXPECT_EQ(dvd.Time(), "00:00:04.505/00:00:06.000");

  dvd.Button("btnPlay")->click();
  EXPECT_TRUE(dvd.Soon([&] { return dvd.player.GetState() == e_PreviewMainMenu; }));
  EXPECT_EQ(dvd.Time(), "00:00:00.000/00:00:00.000");
}

TEST(DVDPlayer, MarksTheButtonUnderThePointerInAWindowOfAnyShape) {
  DVDPlayer dvd("film");
  auto* view = dvd.player.findChild<VRZFramePlayer*>();
  const auto buttons = dvd.player.GetPage()->GetVisibleElems(CRZMenuVisibleElem::e_TextButton);
  // One window is too wide and one too high for the page, so the picture is offset sideways in one
  // and downwards in the other.
  for (const auto& [size, index] : {std::pair(QSize(1200, 500), 1), {QSize(700, 900), 0}}) {
    dvd.player.resize(size);
    auto* button = static_cast<CRZMenuButton*>(buttons[index]);
    const QImage& mark = *button->GetButtonPictures()->GetFGHoverPicData()->GetImageData();
    const QRect picture = view->GetCRZDrawFrameRect();
    // Pages are laid out 720 wide, and one scale serves both directions: a picture 360 wide would
    // halve every place and size.
    const double scale = picture.width() / 720.0;
    const QRect place =
        QTransform(scale, 0, 0, scale, picture.x(), picture.y()).mapRect(button->GetElemRect());
    QTest::mouseMove(view, place.center());
    EXPECT_TRUE(dvd.Soon([&] {
      // Only the button's place is grabbed and brought to the size of the mark, so that both can
      // be compared pixel by pixel.
      const QImage seen = view->grab(place).toImage().scaled(mark.size());
      int all = 0, right = 0;
      for (int y = 0; y < mark.height(); ++y)
        for (int x = 0; x < mark.width(); ++x) {
          // Where the mark is transparent the page shows through, which says nothing about the
          // mark.
          if (qAlpha(mark.pixel(x, y)) == 0) continue;
          ++all;
          right += std::abs(qGreen(seen.pixel(x, y)) - qGreen(mark.pixel(x, y))) < 40;
        }
      // Some pixels may differ because of the scaling. A mark without any visible pixel fails too,
      // as 0 is not more than 0.
      return right > all * 0.7;
    })) << size.width();
  }
}

TEST(DVDPlayer, TakesADoubleClickForOnePress) {
  DVDPlayer dvd(
      "film; title B; film; title C; film; title D; film; title E; film; title F; film; title G; film;"
      "title H; film; title I; film");  // three pages of titles
  // Finds the first button with this function on the current page, or gives an empty rectangle.
  const auto place = [&](e_ButtonFunction function) {
    for (CRZMenuVisibleElem* elem : dvd.player.GetPage()->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons))
      if (static_cast<CRZMenuButton*>(elem)->GetButtonFunction() == function) return elem->GetElemRect();
    return QRect();
  };
  const auto doubleClick = [&](QPoint onPage) {
    auto* view = dvd.player.findChild<VRZFramePlayer*>();
    const QRect picture = view->GetCRZDrawFrameRect();
    const QPoint point = picture.topLeft() + onPage * (picture.width() / 720.0);
    QTest::mouseClick(view, Qt::LeftButton, {}, point);
    QTest::mouseDClick(view, Qt::LeftButton, {}, point);
  };
  const QRect third = dvd.Project().menus.GetTitleContentNode("C")->GetNodeViewElem()->GetElemRect();
  // The place to click must belong to the scene button of the main page and to title C on the page
  // that follows. Otherwise a second press that counted would hit nothing and go unnoticed.
  ASSERT_TRUE(third.intersects(place(e_Scene)));
  doubleClick((third & place(e_Scene)).center());
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitlePage);
  // Turning pages is the exception: both presses count here, and lead from page 1 over 2 to 3.
  doubleClick(place(e_NextPage).center());
  EXPECT_EQ(dvd.player.GetPage()->GetMenuName(), "Title Page3") << "whose pages are turned quickly";
}

TEST(DVDPlayer, IsLedByItsButtonsAlone) {
  // Two beside each other. A film that is on goes on until it is left.
  DVDPlayer dvd("playback loop-one; title A; film; title B; film; title C; film; title D; film");
  const auto press = [&](std::initializer_list<const char*> buttons) {
    for (const char* button : buttons) Person::Clicks(&dvd.player, button);
  };
  press({"btnMoveDown", "btnEnter"});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitlePage);
  // The titles lie as A B above C D, so right, down and left lead over B and D to C.
  press({"btnMoveRight", "btnMoveDown", "btnMoveLeft", "btnEnter"});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  EXPECT_EQ(dvd.player.GetTitle()->Name(), "C");
  press({"btnMenu"});
  EXPECT_EQ(dvd.player.GetState(), e_PreviewMainMenu);
  press({"btnMoveDown", "btnEnter", "btnMoveDown", "btnMoveRight", "btnMoveUp", "btnEnter"});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  EXPECT_EQ(dvd.player.GetTitle()->Name(), "B");
  press({"btnStop"});
  EXPECT_EQ(dvd.player.GetState(), e_PreviewMainMenu) << "as when the disc was put in";
}

int Loudest(AVBased::IAVSource* source) {  // of all its samples
  int loudest = 0;
  AVBased::IRawAudioFrame* sound = nullptr;
  AVBased::IRawVideoFrame* picture = nullptr;
  // The source may have been played before, so it is read again from its start.
  source->Seek(0);
  while (source->ReadFrame(&sound, &picture, nullptr, AVBased::dtEither)) {
    unsigned bytes = 0;
    // A read that brings no sound leaves the pointer null and the size 0, which makes an empty
    // span. The bytes are halved because a sample has two.
    const auto* samples = sound ? reinterpret_cast<const int16_t*>(sound->GetBuffer(0, &bytes)) : nullptr;
    for (const int sample : std::span(samples, bytes / 2)) loudest = std::max(loudest, sample);
  }
  return loudest;
}

TEST(DVDPlayer, PlaysATitleWithEveryEditOnce) {
  // Blue, and from the first second on its upper left quarter is red. The sine reaches 4096.
  const std::string film =
      MakeClip("quarter.mkv",
               "-f lavfi -i \"color=blue:s=320x240:r=25:d=4,drawbox=0:0:160:120:red:fill:enable='gte(t,1)'\" "
               "-f lavfi -i sine=d=4 -c:a pcm_s16le");
  const std::string mark = MakeClip("mark.png", "-f lavfi -i color=lime:s=16x16 -frames:v 1");
  // The trim keeps 3.2 - 1.2 = 2 seconds, all after the red has appeared, and the crop keeps just
  // the red quarter. Inverted, red turns cyan, and any blue left over would turn yellow.
  DVDPlayer dvd("import " + film + "; trim 1 1.2 3.2; crop 1 0 0 160 120; effect 1 5; volume 1 0.5;" +
                "mark-picture 1 " + mark + " 0 0 40 30; mark-text 1 80 50 60 #FFFF00FF HH");
  dvd.Keys({Qt::Key_Return, Qt::Key_Space});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  EXPECT_THAT(dvd.Time().toStdString(), testing::EndsWith("/00:00:02.000"));

  auto* view = dvd.player.findChild<VRZFramePlayer*>();
  QImage seen;
  // Gives the part of the last grabbed picture that is close to a colour. It reads seen, so that
  // has to be filled first.
  const auto share = [&](QColor colour) {
    int count = 0;
    for (int y = 0; y < seen.height(); ++y)
      for (int x = 0; x < seen.width(); ++x) count += Near(seen.pixelColor(x, y), colour);
    return double(count) / (seen.width() * seen.height());
  };
  EXPECT_TRUE(dvd.Soon([&] {
    // Scaled to the size of the crop, so that the picture can be measured in the units of the
    // script.
    seen = view->grab(view->GetCRZDrawFrameRect()).toImage().scaled(160, 120);
    return share(Qt::cyan) > 0.6;
  })) << "the red quarter, inverted";
  EXPECT_EQ(share(Qt::yellow), 0) << "what was cropped or trimmed away";
  // The picture is stretched to 40 x 30, and 1200 of 19200 pixels are 1/16. It stays lime, so the
  // effect does not reach the watermarks.
  EXPECT_NEAR(share(Qt::green), 1 / 16., 0.02) << "the picture";
  EXPECT_GT(share(Qt::magenta), 0.005) << "the text";

  // The player is stopped first, because Loudest moves and reads the same source.
  view->Stop();
  // Half of 4096 is 2048; a volume applied twice would give 1024, and one left out 4096.
  EXPECT_NEAR(Loudest(view->GetSourceItem()->GetAVSourse()), 2048, 100);
}

TEST(DVDPlayer, PassesOverAFilmThatIsGone) {
  // Ten minutes of blue cannot be played through within the wait, so the red film is reached in
  // time only if the blue one is passed over, both as a whole title and as the first film of B.
  const std::string gone = MakeClip("gone.mp4", "-f lavfi -i color=blue:s=160x120:r=25:d=600");
  DVDPlayer dvd("playback all; import " + gone + "; title B; import " + gone + "; film; remove " + gone);
  dvd.Keys({Qt::Key_Return});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  auto* view = dvd.player.findChild<VRZFramePlayer*>();
  EXPECT_TRUE(dvd.Soon([&] {
    return dvd.player.GetState() == e_PreviewTitle && dvd.player.GetTitle()->Name() == "B" &&
           view->grab().toImage().pixelColor(view->rect().center()).red() > 200;
  }));
}

}  // namespace
