/*
 * Builds small discs with CDiscMaker and plays them with CDiscPlayer, to check where buttons, keys
 * and film ends lead, which format a disc has and that odd button pictures build. Films and menu
 * pages are told apart by their brightness, so one look tells which of them is on the screen. A
 * player keeps its place, so an expectation rests on the presses before it. Tests with several
 * cases reset the setter and build each disc under its own label.
 */
#include <gmock/gmock.h>

#include "DiscMaker.h"
#include "DiscPlayer.h"

using namespace AVBased;
using testing::AllOf;
using testing::HasSubstr;

class Disc : public CDiscMaker {};

TEST_F(Disc, EveryButtonLeadsWhereItShould) {
  SetProfile("PAL", "16:9");
  ISetDiscMenu* main = setter_->GetVMG()->GetMenuDomain();
  // This page has a brightness of 30 and its intro 200. As the presses below show, {4, 0, 2} leads
  // to page 2, {1, 0, 3} to page 3, and {0, 1, 1} plays the first film from its start.
  AddPage(main, 30, {{0, 1, 1}, {4, 0, 2}, {1, 0, 3}}, 200);
  AddPage(main, 45, {{5, 1, 1}, {2, 2, 1}, {8, 0, 1}});
  AddPage(main, 60, {{8, 0, 1}});
  ISetDiscTitle* first = AddTitle(Timeline(Film(100, 4)), {0, 1500, 2500});
  // The fourth number is the chapter: {3, 1, 1, 2} starts title 1 at chapter 2, 1500 ms in.
  AddPage(first->GetMenuDomain(), 75, {{3, 1, 1, 2}, {7, 1, 2}});
  AddPage(first->GetMenuDomain(), 90, {{3, 1, 1, 3}, {6, 1, 1}, {8, 0, 2}, {9, 1, 1}});
  AddTitle(Timeline(Film(130, 2)));
  const DiscStatus status = Build("Holiday");
  ASSERT_EQ(status.state, tsFinished) << GetKavroException()->GetExceptionMsg();

  CDiscPlayer player(Output() + "/Holiday");
  // Rounds to the nearest 5, as coding shifts the brightness a little: 98 to 102 give 100. A
  // stopped disc, -1, gives 0, which no line here expects.
  const auto look = [&] { return (player.Look() + 2) / 5 * 5; };
  EXPECT_EQ(look(), 200);  // the intro
  player.Press(3);         // remarks
  EXPECT_EQ(look(), 60);
  player.Press(1);  // back, through the intro
  EXPECT_EQ(look(), 200);
  player.Press(2);  // scenes
  EXPECT_EQ(look(), 45);
  player.Press(1);  // the first film's chapter pages
  EXPECT_EQ(look(), 75);
  player.Press(2);  // the next of them
  EXPECT_EQ(look(), 90);
  player.Press(2);  // and back
  EXPECT_EQ(look(), 75);
  player.Press(1);
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Title(), 1);
  EXPECT_EQ(player.Chapter(), 2);
  // The first film has pages of its own, so the key opens these and not the main menu.
  player.PressMenuKey();
  EXPECT_EQ(look(), 75);
  player.Press(2);
  player.Press(1);
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Chapter(), 3);
  player.WatchToEnd();
  EXPECT_EQ(look(), 200);
  player.Press(2);
  player.Press(2);  // the second film, which has no pages
  EXPECT_EQ(look(), 130);
  EXPECT_EQ(player.Title(), 2);
  player.PressMenuKey();
  EXPECT_EQ(look(), 200);
  player.Press(1);  // play
  EXPECT_EQ(look(), 100);
  EXPECT_EQ(player.Chapter(), 1);
  player.PressTitleKey();
  EXPECT_EQ(look(), 200);
}

TEST_F(Disc, IsOfTheStandardAndShapeAskedFor) {
  struct Case {
    const char *standard, *aspect, *label, *seen;
    int channels;
  };
  const Case cases[] = {
      {"PAL", "4:3", "Pal-narrow", "FPS: 25.00, Format: PAL, Aspect ratio: 4/3, Width: 720, Height: 576", 1},
      {"NTSC", "16:9", "Ntsc-wide", "FPS: 29.97, Format: NTSC, Aspect ratio: 16/9, Width: 720, Height: 480",
       6},
  };
  const std::string film = Film(100, 3);
  for (const Case& c : cases) {
    SetProfile(c.standard, c.aspect, c.channels);
    setter_->Reset();
    // A photo with a circle, as wide as the screen, and a film with a chapter.
    const bool wide = std::string(c.aspect) == "16:9";
    // As wide as square pixels need: 576 * 16 / 9 = 1024 and 576 * 4 / 3 = 768.
    QImage photo(wide ? 1024 : 768, 576, QImage::Format_ARGB32);
    photo.fill(Qt::black);
    QPainter painter(&photo);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPoint(photo.width() / 2, 288), 200, 200);
    painter.end();
    photo.save(QString::fromStdString(Path("circle.png")));
    const double rate = height_ == 576 ? 25 : 29.97;
    AddTitle(Timeline(Path("circle.png"), 2000, rate));
    // Only 0 and 1000 become chapters: 1400 comes just 400 ms after the one before, and 2500
    // leaves only 500 ms of the 3 s film. So chapter 2 lasts from 1000 to 3000, the 2.0 s expected
    // below.
    AddTitle(Timeline(film, toTheEnd, rate), {0, 1000, 1400, 2500});
    ASSERT_EQ(Build(c.label, 1).state, tsFinished) << GetKavroException()->GetExceptionMsg();

    const std::string image = Output() + "/" + c.label + ".iso";
    const std::string seen = Read("lsdvd -x -c '" + image + "' 2>&1");
    EXPECT_THAT(seen,
                AllOf(HasSubstr("Title: 01, Length: 00:00:02.0"), HasSubstr("Title: 02, Length: 00:00:03.0"),
                      HasSubstr(c.seen), HasSubstr("Disc Title: " + std::string(c.label)),
                      HasSubstr("Format: ac3, Frequency: 48000, Quantization: drc, Channels: " +
                                std::to_string(c.channels))));
    EXPECT_THAT(seen,
                AllOf(HasSubstr("Chapters: 01"), HasSubstr("Chapters: 02")));  // one second apart at least
    EXPECT_THAT(seen, HasSubstr("Chapter: 02, Length: 00:00:02.0"));

    // The circle's box, once the pixels are as on the screen.
    CDiscPlayer player(image);
    const int width = photo.width(), height = photo.height();
    // The photo is title 1 and plays first. Scaling the disc's 720 columns to the photo's size
    // undoes their stretching, so the circle must come out round again.
    const std::string screen = Read("ffmpeg -v error -f mpeg -i " + player.Record() +
                                    " -an -frames:v 1 -vf scale=" + std::to_string(width) + ":" +
                                    std::to_string(height) + " -pix_fmt yuv420p -f rawvideo -");
    // The luma plane comes first, one byte a pixel. Without this check a failed ffmpeg would have
    // the loop read past the end.
    ASSERT_GE(screen.size(), static_cast<size_t>(width * height));
    QRect box;
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        if (static_cast<uint8_t>(screen[static_cast<size_t>(y * width + x)]) > 128) box |= QRect(x, y, 1, 1);
    EXPECT_NEAR(box.width(), 400, 4) << c.label;
    EXPECT_NEAR(box.height(), 400, 4) << c.label;
  }
}

TEST_F(Disc, GoesOnAfterATitleAsAskedFor) {
  SetProfile("PAL", "4:3");
  const std::string first = Timeline(Film(100, 2)), second = Timeline(Film(130, 2));
  struct Case {
    int playback;
    bool menus;
    int afterFirst, afterSecond;
  };
  // Mode 0 goes to the menu after each film, 1 plays the second after the first and then shows the
  // menu, 2 goes round, and 3 repeats the same film. Without menus mode 0 goes round too.
  const Case cases[] = {
      {0, true, 30, 30}, {1, true, 130, 30}, {2, true, 130, 100}, {3, true, 100, 130}, {0, false, 130, 100}};
  for (const Case& c : cases) {
    setter_->Reset();
    setter_->GetVMG()->SetFirstPlayNavMode(1);
    if (c.menus) AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 1, 1}, {2, 2, 1}});
    AddTitle(first);
    AddTitle(second);
    const std::string label = "mode" + std::to_string(c.playback) + (c.menus ? "" : "none");
    ASSERT_EQ(Build(label, 0, c.playback).state, tsFinished) << GetKavroException()->GetExceptionMsg();
    CDiscPlayer player(Output() + "/" + label);
    const auto look = [&] { return (player.Look() + 2) / 5 * 5; };
    EXPECT_EQ(look(), 100) << label;  // what plays first
    player.WatchToEnd();
    EXPECT_EQ(look(), c.afterFirst) << label;
    // The mode may have led elsewhere, so the second film is started from the menu. Without menus
    // it is already playing, as afterFirst is 130.
    if (c.menus) {
      player.PressTitleKey();
      player.Press(2);
    }
    player.WatchToEnd();
    EXPECT_EQ(look(), c.afterSecond) << label;
    player.PressMenuKey();
    EXPECT_EQ(look(), c.menus ? 30 : 100) << label;
  }
}

TEST_F(Disc, ButtonPicturesOfAnyShapeWork) {
  SetProfile("NTSC", "16:9");
  AddPage(setter_->GetVMG()->GetMenuDomain(), 30, {{2, 1, 1}, {2, 1, 1}});
  // Round, smooth and different in each state: far more colours than a disc has. One button lies half
  // outside.
  std::string files[3];
  for (int i = 0; i < 3; ++i) {
    QImage picture(720, 480, QImage::Format_ARGB32);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(QColor(200, 60 * i, 90, 180));
    painter.drawEllipse(QPoint(100, 80 + 10 * i), 50, 20);
    painter.end();
    files[i] = Path("round" + std::to_string(i) + ".png");
    picture.save(QString::fromStdString(files[i]));
  }
  ISetDiscMenuPGC* page = setter_->GetVMG()->GetMenuDomain()->AddMenuPGC();
  page->SetMenuVideos("", Timeline(Picture(50, 720, 404), 1000).c_str());
  page->SetHighlightPictures(files[0].c_str(), files[1].c_str(), files[2].c_str(), 0, 0, -1);
  // 65533 has the bits of -3 in sixteen; 700 puts the right edge at 760, beyond the picture's
  // width of 720.
  for (const int left : {65533, 700}) {
    ISetDiscButton* button = page->AddButton();
    button->SetRect(left, 61, left + 60, 101);
    button->SetAction(2, 1, 0, 0, 1, 0);
  }
  AddTitle(Timeline(Film(100, 1)));
  // Building is all that is checked here; the disc isn't played.
  EXPECT_EQ(Build("shapes").state, tsFinished) << GetKavroException()->GetExceptionMsg();
}
