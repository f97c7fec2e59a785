/*
 * Checks slideshows by looking at the pictures and listening to the sound they play: transitions,
 * captions, turned and transparent pictures, and music. Most tests take the ready-made project
 * below, change its first picture or its music, and let the source be rebuilt before they look at
 * a moment of it. Colours are chosen so that a few pixels tell which part of which picture is on
 * screen.
 */
#include <QPainter>

#include "src/Project.h"

namespace {

// A slideshow of two pictures, each of two colours, 4 s each with a change of 2 s.
struct Slideshow : Project {
  Slideshow() {
    const auto paint = [&](const char* name, QColor left, QColor right) {
      QImage picture(800, 600, QImage::Format_RGB32);
      picture.fill(left);
      // The painter is a temporary that ends with this statement, so the picture is finished
      // before it is saved.
      QPainter(&picture).fillRect(400, 0, 400, 600, right);
      SavePicture(picture, folder.filePath(name));
      return folder.filePath(name);
    };
    EXPECT_EQ(Import({paint("a.png", Qt::red, Qt::yellow), paint("b.png", Qt::blue, Qt::cyan)}),
              QStringList());
    // Both pointers are borrowed from the project's title and can be taken only after the import.
    show = Title()->GetPicGroupItem();
    first = show->GetPicItem(0);
  }

  // Rebuilds the source first, so a change made just before the call is already in the picture.
  QImage At(int ms) {
    EXPECT_TRUE(show->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    return PictureOf(show->GetAVSourse(), ms);
  }

  CRZPicGroupItem* show;
  CRZPicItem* first;
};

TEST(Slideshow, EveryTransitionIsItsOwn) {
  Slideshow project;
  // Both moments lie outside the change, so these are the two pictures as they are.
  std::vector<QImage> seen = {project.At(1000), project.At(5000)};
  EXPECT_GT(Difference(seen[0], seen[1]), 50);
  // Counts through the enum, so the effects from e_Fade to e_Shutter have to stay without gaps.
  for (int effect = e_Fade; effect <= e_Shutter; ++effect) {
    project.first->SetTransitionEffect(SlideShowEffectType(effect));
    EXPECT_EQ(Difference(project.At(1000), seen[0]), 0) << effect;
    // This moment lies within the change. The result joins the list, so each effect has to differ
    // from both still pictures and from the effects before it.
    const QImage middle = project.At(3100);
    for (const QImage& other : seen) EXPECT_GT(Difference(middle, other), 10) << effect;
    seen.push_back(middle);
  }
  project.first->SetTransitionEffect(e_NoTransition);
  // Without a transition the first picture stays whole until its 4 s are over.
  EXPECT_EQ(Difference(project.At(3900), seen[0]), 0);
}

TEST(Slideshow, ACaptionKeepsItsPlaceInThePicture) {
  Slideshow project;
  project.first->SetTextWatermarkX(300);
  project.first->SetTextWatermarkY(480);
  project.first->SetFontSize(40);
  CRZTitleItem* title = project.Title();
  title->SwitchSourceMode(e_DVDFrame);
  // The ratio itself is the index, so the two enum values have to be 0 and 1.
  QRectF places[2];
  for (const DVDFrameRatio ratio : {e_Ratio4x3, e_Ratio16x9}) {
    title->SetFrameRatio(ratio);
    QImage pictures[2];
    for (const bool caption : {false, true}) {
      project.first->SetTextWatermarkText(caption ? "Sea" : "");
      ASSERT_TRUE(title->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
      // The picture without the caption goes to 0 and the one with it to 1, from the same moment,
      // so that they differ in the caption alone.
      pictures[caption] = PictureOf(title->GetAVSourse(), 500);
    }
    // Grows to the smallest rectangle around the pixels that differ clearly; the limit of 60
    // passes over faint ones.
    QRect changed;
    for (int y = 0; y < pictures[0].height(); ++y)
      for (int x = 0; x < pictures[0].width(); ++x)
        if (qAbs(qBlue(pictures[0].pixel(x, y)) - qBlue(pictures[1].pixel(x, y))) +
                qAbs(qRed(pictures[0].pixel(x, y)) - qRed(pictures[1].pixel(x, y))) >
            60)
          changed |= QRect(x, y, 1, 1);
    // A 4:3 picture fills the one frame, and the middle of the other at 404 / 540 of the size.
    const double scale = ratio == e_Ratio16x9 ? 404. / 540 : 1, left = ratio == e_Ratio16x9 ? 91 : 0;
    places[ratio] = QRectF((changed.left() - left) / scale, changed.top() / scale, changed.width() / scale,
                           changed.height() / scale);
    // Two empty rectangles would agree with each other, so there must be a caption to measure.
    EXPECT_GT(changed.width(), 30);
  }
  EXPECT_NEAR(places[0].left(), places[1].left(), 3);
  EXPECT_NEAR(places[0].top(), places[1].top(), 3);
  EXPECT_NEAR(places[0].width(), places[1].width(), 4);
  EXPECT_NEAR(places[0].height(), places[1].height(), 3);
}

TEST(Slideshow, PicturesTurnClockwise) {
  Slideshow project;
  const QColor red = Qt::red, yellow = Qt::yellow, black = Qt::black;
  const struct {
    int angle;
    QColor left, top, right, bottom;  // of the middle, inside the picture
  } cases[] = {{0, red, red, yellow, red},
               {90, red, red, red, yellow},
               {180, yellow, yellow, red, yellow},
               {-90, yellow, yellow, yellow, red}};
  for (const auto& c : cases) {
    project.first->SetPicRotationAngle(c.angle);
    // Asked for after the turn, as the place depends on the angle.
    const QRect place = project.first->GetImageDataRect();
    const QImage picture = project.At(500);
    const auto is = [&](QPoint at, QColor wanted) {
      const QColor seen = picture.pixelColor(at);
      return qAbs(seen.red() - wanted.red()) + qAbs(seen.green() - wanted.green()) +
                 qAbs(seen.blue() - wanted.blue()) <
             60;
    };
    // The border between the colours runs through the centre. A point 20 pixels up and to the left
    // of it is clearly on one side, which is why the row through it is red at both ends at 90
    // degrees.
    const QPoint middle = place.center() - QPoint(20, 20);
    EXPECT_TRUE(is({place.left() + 3, middle.y()}, c.left)) << c.angle;
    EXPECT_TRUE(is({middle.x(), place.top() + 3}, c.top)) << c.angle;
    EXPECT_TRUE(is({place.right() - 3, middle.y()}, c.right)) << c.angle;
    EXPECT_TRUE(is({middle.x(), place.bottom() - 3}, c.bottom)) << c.angle;
    // Only a picture that leaves room at the side has black beside it; otherwise the point would
    // lie outside the frame.
    if (place.left() > 4) {
      EXPECT_TRUE(is({place.left() - 4, middle.y()}, black)) << c.angle;
    }
  }
}

TEST(Slideshow, APortraitThatIsTurnedFillsAWideDisc) {
  Project project;
  ASSERT_EQ(project.Import({Clip("portrait.png", "-f lavfi -i color=white:s=360x640 -frames:v 1")}),
            QStringList());
  CRZTitleItem* title = project.Title();
  title->GetPicGroupItem()->GetPicItem(0)->SetPicRotationAngle(90);
  title->SwitchSourceMode(e_DVDFrame);
  title->SetFrameRatio(e_Ratio16x9);
  ASSERT_TRUE(title->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
  // Turned, the picture is 640 x 360, which is 16:9, while 720 x 404 is slightly wider. The
  // comparison therefore allows a small difference.
  QImage white(720, 404, QImage::Format_RGB32);
  white.fill(Qt::white);
  EXPECT_LT(Difference(PictureOf(title->GetAVSourse(), 500), white), 5);
}

TEST(Slideshow, WhatIsTransparentPlaysOnWhiteAsTheEditorShowsIt) {
  for (const char* name : {"clear.png", "clear.exr"}) {  // the second is read as films are
    Project project;
    // The right part is black but fully transparent, so its colour must not show, not even where
    // scaling mixes it with the red beside it.
    ASSERT_EQ(project.Import({Clip(name,
                                   "-f lavfi -i color=red:s=997x1500,format=rgba,pad=2000:1500:0:0:black@0 "
                                   "-frames:v 1")}),
              QStringList());
    CRZPicGroupItem* show = project.Title()->GetPicGroupItem();
    ASSERT_TRUE(show) << name;
    const QImage shown = show->GetPicItem(0)->drawPicImageData();
    EXPECT_EQ(shown.pixelColor(900, 300), Qt::white) << name;
    // Red and white both have full red, so wherever the border falls, a lower value can only come
    // from the hidden black.
    for (int x = 100; x < 900; ++x)
      ASSERT_GT(shown.pixelColor(x, 300).red(), 250) << name << ": the black that nobody sees, at " << x;
    ASSERT_TRUE(show->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    EXPECT_GT(PictureOf(show->GetAVSourse(), 500).pixelColor(600, 100).lightness(), 245) << name;
  }
}

TEST(Slideshow, MusicPlaysAsItWasSet) {
  Slideshow project;
  CRZPicGroupItem* show = project.show;
  show->SetBackGroundMusicFile(Clip("four-seconds.wav", "-f lavfi -i sine=duration=4"));
  CRZMusicPlayItem* music = show->GetBackGroundMusicItem();
  // Rebuilds the source on each call, so that it has the latest settings of the music.
  const auto loudness = [&](unsigned from, unsigned to) {
    EXPECT_TRUE(show->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    return Loudness(show->GetAVSourse(), from, to);
  };
  EXPECT_EQ(loudness(500, 3500), 0) << "switched off";
  show->SetEnableBGMusic(true);
  const double normal = loudness(500, 3500);
  EXPECT_GT(normal, 0.05);
  // The music lasts 4 s and the show goes on, so this stretch is silent until the music repeats.
  EXPECT_EQ(loudness(5000, 7000), 0) << "it has ended";
  music->SetAutoRepeat(true);
  EXPECT_NEAR(loudness(5000, 7000), normal, normal / 20);
  music->SetVolume(0.5);
  EXPECT_NEAR(loudness(500, 3500), normal / 2, normal / 20);
  music->SetFadeIn(true);
  // Half the volume is still set, but that alone would give normal / 2, so the rest has to come
  // from the fade.
  EXPECT_LT(loudness(0, 500), normal / 10);
}

}  // namespace
