#include <QAbstractButton>
#include <QLabel>
#include <QSlider>
#include <QTest>

#include "DiscProject.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/dvd/VRZDVDPreviewPlayer.h"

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

  VRZDVDPreviewPlayer player;
};

TEST(DVDPlayer, KeepsChaptersSliderAndTimeInStep) {
  DVDPlayer dvd("film; chapters even 4");
  auto* slider = dvd.player.findChild<QSlider*>("sldPlayer");
  EXPECT_EQ(dvd.Button("btnPlay")->toolTip(), "OK");
  EXPECT_FALSE(slider->isEnabled());
  dvd.Keys({Qt::Key_Down, Qt::Key_Return, Qt::Key_Space, Qt::Key_Right, Qt::Key_Return, Qt::Key_Space});
  ASSERT_EQ(dvd.player.GetState(), e_PreviewTitle);
  EXPECT_EQ(dvd.player.GetChapterIndex(), 1u);
  EXPECT_EQ(dvd.Button("btnPlay")->toolTip(), "Play");

  slider->setValue(1900);
  EXPECT_FALSE(dvd.Button("btnNext")->isEnabled());
  dvd.Button("btnPreNext")->click();
  EXPECT_EQ(dvd.Time(), "00:00:03.005/00:00:06.000");
  EXPECT_EQ(slider->value(), 1001);
  slider->setValue(100);
  EXPECT_FALSE(dvd.Button("btnPreNext")->isEnabled());
  for (int i = 0; i < 3; ++i) dvd.Button("btnNext")->click();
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
  for (const auto& [size, index] : {std::pair(QSize(1200, 500), 1), {QSize(700, 900), 0}}) {
    dvd.player.resize(size);
    auto* button = static_cast<CRZMenuButton*>(buttons[index]);
    const QImage& mark = *button->GetButtonPictures()->GetFGHoverPicData()->GetImageData();
    const QRect picture = view->GetCRZDrawFrameRect();
    const double scale = picture.width() / 720.0;
    const QRect place =
        QTransform(scale, 0, 0, scale, picture.x(), picture.y()).mapRect(button->GetElemRect());
    QTest::mouseMove(view, place.center());
    EXPECT_TRUE(dvd.Soon([&] {
      const QImage seen = view->grab(place).toImage().scaled(mark.size());
      int all = 0, right = 0;
      for (int y = 0; y < mark.height(); ++y)
        for (int x = 0; x < mark.width(); ++x) {
          if (qAlpha(mark.pixel(x, y)) == 0) continue;
          ++all;
          right += std::abs(qGreen(seen.pixel(x, y)) - qGreen(mark.pixel(x, y))) < 40;
        }
      return right > all * 0.7;
    })) << size.width();
  }
}

TEST(DVDPlayer, PassesOverAFilmThatIsGone) {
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
