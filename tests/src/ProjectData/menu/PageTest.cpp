/*
 * Builds menu pages in memory, has them written out and judges the result by pixels, durations and
 * loudness. A fixture supplies the page, a temporary folder for its pictures and helpers that put
 * elements on it. A test sets up the page, calls UpdateQvlFile to write what the disc plays, then
 * opens the movie or the intro through Open and takes pictures from that source. Tests that change
 * the page in between write and open it again. Contents are mostly flat colours, so one probed
 * pixel tells what lies on top there.
 */
#include "plugin/Played.h"
#include "src/EditorView.h"
#include "src/Project.h"

#include <QDir>

#include "ProjectData/menu/CRZMenuDecoration.h"

// What a page gives to a player and to the disc.

namespace {

// Summed over the three channels, red and blue differ by 320, and green differs from either by
// 280. That is far beyond the 30 that Is forgives, so losses in video coding can't turn one into
// another.
const QColor red(200, 40, 40), blue(40, 40, 200), green(40, 160, 40);

class MenuPage : public testing::Test {
 protected:
  // The file name holds the colour with its alpha and the width: red at the default size becomes
  // "#ffc82828-64.png". The same colour and width give the same path again, so two pictures that
  // differ only in height would overwrite one another.
  QString Plain(const QColor& colour, QSize size = {64, 64}) {
    QImage picture(size, QImage::Format_ARGB32);
    picture.fill(colour);
    const QString path =
        folder_.filePath(QString("%1-%2.png").arg(colour.name(QColor::HexArgb)).arg(size.width()));
    picture.save(path);
    return path;
  }
  // One second of the first colour, one of the second.
  QString TwoColours() {
    // Each half is 25 frames at 25 per second. Tests rely on the change at 1000 ms: red or blue
    // tells which second of the film is showing, and past 2000 ms whether it has started over.
    return Clip("colours.mp4",
                ("-f lavfi -i color=" + red.name() + ":s=320x240:r=25:d=1 -f lavfi -i color=" + blue.name() +
                 ":s=320x240:r=25:d=1 -filter_complex concat=n=2 -pix_fmt yuv420p")
                    .toLatin1());
  }
  template <class Elem>
  Elem* Add(const QRect& place) {
    // The page works with this same object, so what a test sets through the returned pointer
    // afterwards still reaches the next UpdateQvlFile.
    auto* elem = new Elem;
    elem->SetHome(place);
    page_.AddVisibleElem(elem);
    return elem;
  }
  CRZMenuThumbnail* AddThumbnail(const QString& file) {
    auto* thumbnail = Add<CRZMenuThumbnail>({100, 100, 200, 150});
    thumbnail->SetThumbnailFilePath(file);
    thumbnail->SetThumbnailType(CRZMenuThumbnail::e_OwnPicture);
    return thumbnail;
  }
  // The seconds are the trim end, which sets how much of a film runs before it repeats. Pictures
  // leave it at 0.
  void SetBackground(const QString& path, e_FileMode mode, double seconds = 0) {
    page_.GetBGFrame()->SetDefaultBGFileMode(mode);
    page_.GetBGFrame()->SetSourceFilePath(path);
    page_.GetBGFrame()->SetViewPicFilePath(path);
    page_.GetBGFrame()->SetTrimEndPoint(seconds);
  }
  AVBased::IAVSource* Open(IRZPlaySourceItem* item) {
    // The source has to be brought up to date before it is fetched. A failure is recorded with the
    // reason but doesn't stop the test here, so the pointer is returned either way.
    EXPECT_TRUE(item->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    return item->GetAVSourse();
  }

  // Declared before the page and therefore destroyed after it: the pictures stay on disk as long
  // as the page exists.
  const QTemporaryDir folder_;
  CRZMenuItem page_{e_TitleMenu, Manager()};
};

// Adds up the differences of the three channels: (210, 45, 35) is 10 + 5 + 5 = 20 away from red
// and passes. The wanted colour is captured by value, since the matcher may outlive the reference
// it was made from.
testing::Matcher<QColor> Is(const QColor& wanted) {
  return testing::Truly([=](const QColor& c) {
    return std::abs(c.red() - wanted.red()) + std::abs(c.green() - wanted.green()) +
               std::abs(c.blue() - wanted.blue()) <
           30;
  });
}

TEST_F(MenuPage, LooksOnTheDiscAsInTheEditor) {
  page_.SetDVDFrameRatio(e_Ratio16x9);
  SetBackground(Plain(QColor(230, 220, 200)), e_Picture);
  // Starts 20 pixels left of the page and is partly transparent, so both renderings have to clip
  // and blend alike.
  Add<CRZMenuDecorationPic>({-20, 300, 300, 200})->SetPicFilePath(Plain(QColor(0, 90, 90, 120)));

  QImage shape(80, 80, QImage::Format_ARGB32);
  shape.fill(Qt::transparent);
  // The unnamed painter is gone at the end of this statement, so the drawing is finished before
  // the image is saved.
  QPainter(&shape).fillRect(10, 20, 50, 40, Qt::black);
  const QString mask = folder_.filePath("mask.png");
  shape.save(mask);
  auto* button = Add<CRZMenuThumbnailButton>({420, 60, 180, 120});
  button->GetButtonPictures()->SetBGFilePath(Plain(green));
  CRZMenuThumbnail* inside = button->GetThumbnailItem();
  // Given in page coordinates, the same rectangle as the button's, whereas the window below counts
  // from the element's own corner: 10 + 170 and 15 + 105 just reach its right and bottom edges.
  inside->SetHome({420, 60, 180, 120});
  inside->SetWindow({10, 15, 170, 105}, mask);
  inside->SetThumbnailType(CRZMenuThumbnail::e_OwnPicture);
  inside->SetThumbnailFilePath(Plain(blue));
  inside->SetThumbnailPicPath(Plain(blue));
  // Moves the button by (30, 30) after its thumbnail was placed. The thumbnail has to come along,
  // or the two pixel checks at the end miss.
  button->SetElemPos({450, 90});

  Add<CRZMenuButton>({600, 350, 30, 30})->GetButtonPictures()->SetBGFilePath(Plain(red));
  const auto write = [](CRZMenuText* text, const char* face, int size, const char* words) {
    text->SetFaceName(face);
    text->SetFontSize(size);
    text->SetColor(QColor(20, 30, 40));
    text->SetText(words);
  };
  auto* label = Add<CRZMenuTextButton>({60, 200, 150, 40});
  label->GetButtonPictures()->SetBGFilePath(Plain(red));  // the editor hides it
  label->GetTextItem()->SetHome({70, 204, 40, 40});
  write(label->GetTextItem(), "TeX Gyre Adventor", 27, "Play");
  auto* heading = Add<CRZMenuText>({40, 20, 40, 40});
  write(heading, "Vollkorn", 44, "Lofoten & fjords\n2025");
  heading->SetItalic(true);
  heading->SetUnderline(true);
  auto* note = Add<CRZMenuTextPic>({250, 200, 200, 180});
  note->SetPicFilePath(Plain(QColor(255, 255, 255, 200)));
  note->GetTextItem()->SetHome({260, 210, 40, 40});
  // The sentence doesn't fit into 180 pixels at this size, so both renderings have to cope with it
  // in the same way.
  note->GetTextItem()->setMaxWidth(180);
  write(note->GetTextItem(), "Quicksand", 20, "A line that is far too long for the space it is given.");
  note->SetElemPos({230, 190});
  page_.UpdateVisibleElemsLayer();

  page_.UpdateQvlFile();
  const QImage disc = PictureOf(Open(page_.GetMovie()), 1000), editor = EditorView(page_);
  ASSERT_EQ(disc.size(), QSize(720, 404));
  // Soft edges may weigh a little more or less; a letter that stands elsewhere makes all the difference.
  int different = 0;
  for (int y = 0; y < disc.height(); ++y)
    for (int x = 0; x < disc.width(); ++x) {
      const QColor a = disc.pixelColor(x, y), b = editor.pixelColor(x, y);
      // The comparison yields 0 or 1, so this counts pixels whose summed difference exceeds 150 of
      // a possible 765.
      different +=
          std::abs(a.red() - b.red()) + std::abs(a.green() - b.green()) + std::abs(a.blue() - b.blue()) > 150;
    }
  EXPECT_EQ(different, 0);
  // With the button at (450, 90), this point lies (10, 30) inside it, outside the masked window,
  // and shows the button's own picture. The next one lies (70, 60) inside it, where the mask is
  // opaque, and shows the thumbnail.
  EXPECT_THAT(editor.pixelColor(460, 120), Is(green)) << "the frame";
  EXPECT_THAT(editor.pixelColor(520, 150), Is(blue)) << "behind the window";
}

TEST_F(MenuPage, KeepsWhatAsksForWordsOffTheDisc) {
  auto* text = Add<CRZMenuText>({100, 100, 40, 40});
  text->SetFontSize(60);
  // Writes and opens the page anew on each call, so that the latest text counts. The black image
  // starts as a copy of the frame to get its size; filling it detaches it and leaves the frame
  // untouched.
  const auto isEmpty = [&] {
    page_.UpdateQvlFile();
    QImage black = PictureOf(Open(page_.GetMovie()), 0), picture = black;
    black.fill(Qt::black);
    return Difference(picture, black) == 0;
  };
  text->SetPrompt("Write here");
  EXPECT_TRUE(isEmpty());
  text->SetText("Thank you");
  EXPECT_FALSE(isEmpty());
}

TEST_F(MenuPage, LeavesAirBetweenTheLinesOfItsTexts) {
  for (const char* face : {"TeX Gyre Adventor", "Vollkorn", "Bebas Neue", "Quicksand"}) {
    CRZMenuItem page(e_MainMenu, Manager());
    auto* text = new CRZMenuText;
    text->SetFaceName(face);
    text->SetFontSize(40);
    // Letters that hang below the line stand above letters that reach up, the pair that leaves the
    // least room between two lines.
    text->SetText("gjpqy\nhkl");
    text->SetHome({100, 100, 40, 40});
    page.AddVisibleElem(text);
    page.UpdateQvlFile();
    const QImage picture = PictureOf(Open(page.GetMovie()), 0);
    std::vector<int> lines;  // of the picture, that the letters touch
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)
        if (qGray(picture.pixel(x, y)) > 60) {
          lines.push_back(y);
          break;
        }
    int air = 0;
    // Finds the widest run of untouched rows between two touched ones: rows 121 and 126 leave 126
    // - 121 - 1 = 4 free, which is just enough.
    for (size_t i = 1; i < lines.size(); ++i) air = std::max(air, lines[i] - lines[i - 1] - 1);
    EXPECT_GE(air, 4) << face;
    page.GetMovie()->FreeAVSource();
  }
}

TEST_F(MenuPage, LoopsItsBackgroundAndItsThumbnailsForHalfAMinute) {
  SetBackground(TwoColours(), e_TemplateVideo, 2);
  AddThumbnail(TwoColours());
  page_.UpdateQvlFile();
  AVBased::IAVSource* loop = Open(page_.GetMovie());
  EXPECT_EQ(loop->GetDuration(), 30000);
  // Both films last two seconds, so the time modulo 2000 decides: 28500 ms falls on 500 and is
  // red, 29900 ms falls on 1900 and is blue.
  for (const auto& [ms, colour] :
       {std::pair(500, red), {1500, blue}, {2500, red}, {28500, red}, {29900, blue}}) {
    const QImage picture = PictureOf(loop, ms);
    EXPECT_THAT(picture.pixelColor(20, 20), Is(colour)) << ms;
    EXPECT_THAT(picture.pixelColor(200, 200), Is(colour)) << ms << ", thumbnail";
  }
  // Taking pictures leaves the opened source current; writing the page again makes it outdated,
  // even though nothing on the page has changed.
  EXPECT_FALSE(page_.GetMovie()->NeedUpdateSource());
  page_.UpdateQvlFile();
  EXPECT_TRUE(page_.GetMovie()->NeedUpdateSource());
}

TEST_F(MenuPage, PlaysOnlyTheChosenPortionOfAFilm) {
  CRZMenuThumbnail* thumbnail = AddThumbnail(TwoColours());
  thumbnail->SetThumbnailType(CRZMenuThumbnail::e_VideoPortion);
  thumbnail->SetTrimStartPoint(1);
  // The portion from 1 s to 1.8 s is wholly blue and 800 ms long. At 900 ms it has begun again, at
  // 1.1 s of the film; a repeat from the film's start would show red.
  thumbnail->SetTrimEndPoint(1.8);
  page_.UpdateQvlFile();
  AVBased::IAVSource* loop = Open(page_.GetMovie());
  for (const int ms : {100, 900, 1500, 5000})
    EXPECT_THAT(PictureOf(loop, ms).pixelColor(200, 200), Is(blue)) << ms;
}

TEST_F(MenuPage, GivesTheStandInOfATitleThePlaceThatTheDiscWillGiveItsPicture) {
  auto* thumbnail = Add<CRZMenuThumbnail>({100, 100, 200, 150});
  const struct {
    // A share of the whole frame, not pixels: {0.3, 0, 0.4, 1} is a column over the middle 40
    // percent at full height. The third case sticks out above and below and is cut there.
    QRectF place;
    QColor left, top;
  } cases[] = {{{0.3, 0, 0.4, 1}, Qt::black, green},
               {{0, 0.2, 1, 0.6}, green, Qt::black},
               {{0.2, -0.2, 0.6, 1.4}, Qt::black, green}};
  for (const auto& [place, left, top] : cases) {
    thumbnail->SetDefaultContent(CRZMenuThumbnail::e_TitleContent, Plain(green, {640, 480}), TwoColours(), 2,
                                 place);
    page_.UpdateQvlFile();
    QFile loop(page_.GetMovie()->GetQvlFilePath());
    ASSERT_TRUE(loop.open(QIODevice::ReadOnly));
    // Takes what follows the last question mark, up to the next quote, and of that the value after
    // the last equals sign. This works as long as the value is percent-encoded, so that none of
    // these characters stands in it unescaped.
    const QByteArray named = loop.readAll().split('?').last().split('"').first().split('=').last();
    const Owned<AVBased::IAVSource> standIn(Manager()->CreateSource(
        QByteArray::fromPercentEncoding(named), nullptr, nullptr, nullptr, nullptr, nullptr));
    ASSERT_TRUE(standIn);
    // At 100 by 100 a coordinate is a percentage: x = 10 lies left of a column that begins at 30
    // percent, so black is expected there, while y = 10 at mid-width still hits the picture.
    const QImage picture = PictureOf(standIn.get(), 0).scaled(100, 100);
    EXPECT_THAT(picture.pixelColor(10, 50), Is(left));
    EXPECT_THAT(picture.pixelColor(50, 10), Is(top));
    EXPECT_THAT(picture.pixelColor(50, 50), Is(green));
  }
}

TEST_F(MenuPage, TintsOnlyWhatItsThumbnailsShow) {
  SetBackground(Plain(blue), e_Picture);
  AddThumbnail(Plain(red));
  page_.SetMenuEffectName("invert");
  page_.UpdateQvlFile();
  const QImage picture = PictureOf(Open(page_.GetMovie()), 0);
  EXPECT_THAT(picture.pixelColor(20, 20), Is(blue));
  // Red inverted: 255 - 200 = 55 and 255 - 40 = 215. The background keeps its blue.
  EXPECT_THAT(picture.pixelColor(200, 200), Is(QColor(55, 215, 215)));
}

TEST_F(MenuPage, BringsItsElementsInAndThenStartsTheFilms) {
  SetBackground(Plain(QColor(10, 10, 10)), e_Picture);
  DiscPattern::Entry entry;
  // Counted in frames at 25 per second: the entrance runs from 1000 to 2000 ms, with its midpoint
  // at 1500.
  entry.start = 25;
  entry.end = 50;
  entry.how = e_MoveIn;
  // Start and end place as left, top, right, bottom. Half way, the element spans x from -50 to 50,
  // so x = 30 is covered and x = 100 is not yet.
  entry.move = {{-160, 20, -60, 80}, {60, 20, 160, 80}, {}};
  auto* moving = Add<CRZMenuDecorationPic>({});
  moving->SetPicFilePath(Plain(red));
  moving->SetEntrance(entry);
  entry.how = e_GraduallyShow;
  // Opacity climbs from 0 to 255 in a fixed place. Half way it mixes green with the ground: (40 +
  // 10) / 2 = 25 and (160 + 10) / 2 = 85.
  entry.show = {{60, 220, 160, 280}, 0, 255};
  auto* fading = Add<CRZMenuDecorationPic>({});
  fading->SetPicFilePath(Plain(green));
  fading->SetEntrance(entry);
  AddThumbnail(TwoColours())->SetElemPos({400, 300});
  page_.SetHasAnimation(true);
  page_.UpdateQvlFile();

  AVBased::IAVSource* intro = Open(page_.GetAnimation());
  EXPECT_EQ(intro->GetDuration(), 3000);
  const auto at = [&](int ms, int x, int y) { return PictureOf(intro, ms).pixelColor(x, y); };
  const QColor ground(10, 10, 10);
  EXPECT_THAT(at(900, 5, 40), Is(ground));
  EXPECT_THAT(at(1500, 30, 40), Is(red)) << "half way";
  EXPECT_THAT(at(1500, 100, 40), Is(ground));
  EXPECT_THAT(at(2500, 150, 40), Is(red));
  EXPECT_THAT(at(1500, 100, 250), Is(QColor(25, 85, 25)));
  EXPECT_THAT(at(2900, 100, 250), Is(green));
  EXPECT_THAT(at(2900, 500, 400), Is(red)) << "the film waits for the loop";

  AVBased::IAVSource* loop = Open(page_.GetMovie());
  // The loop has to take over where the intro stops, with both elements in their final places from
  // its first frame.
  EXPECT_THAT(PictureOf(loop, 0).pixelColor(150, 40), Is(red));
  EXPECT_THAT(PictureOf(loop, 0).pixelColor(100, 250), Is(green));
  EXPECT_THAT(PictureOf(loop, 1500).pixelColor(500, 400), Is(blue));
}

TEST_F(MenuPage, OpensOnTheBackgroundThatTheUserHasChosen) {
  SetBackground(Plain(green), e_Picture);
  CRZMenuBGFrame* frame = page_.GetBGFrame();
  // Records the state that resetDefault has to return to, so it must come before the user's
  // choice.
  frame->recordDefaultInfo();
  page_.SetAnimationFile(TwoColours());
  page_.SetOrgAnimationFileMode(e_TemplateVideo);
  page_.SetHasAnimation(true);
  // Looks at 1500 ms, when the template's film is blue. Red can then come only from the user's
  // picture, and green would mean that the page's background had slipped in.
  const auto opening = [&] {
    page_.UpdateQvlFile();
    return PictureOf(Open(page_.GetAnimation()), 1500).pixelColor(200, 200);
  };
  EXPECT_THAT(opening(), Is(blue)) << "the template's film";
  frame->SetBGMode(CRZMenuBGFrame::e_OwnPicture);
  // QFile::copy doesn't overwrite, so this also requires that nothing exists yet at the frame's
  // temporary path.
  ASSERT_TRUE(QFile::copy(Plain(red), frame->GetTmpPicFilePath()));
  EXPECT_THAT(opening(), Is(red));
  frame->resetDefault();
  EXPECT_THAT(opening(), Is(blue));
}

TEST_F(MenuPage, PlaysItsMusicAndNothingElse) {
  SetBackground(SmallFilm(), e_TemplateVideo, 3);  // with a tone
  CRZMenuBGMusic* music = page_.GetBGMusic();
  music->SetMusicFilePath(Clip("second.wav", "-f lavfi -i sine=duration=1:frequency=500"));
  const auto loudness = [&](int ms) {
    page_.UpdateQvlFile();
    AVBased::IAVSource* loop = Open(page_.GetMovie());
    loop->Seek(ms);
    // Remains -1 if no samples arrive. The checks for 0 therefore demand sound that is silent, not
    // sound that is missing.
    int loudest = -1;
    for (const played::Sound& sound : played::Play(
                                          loop, [](AVBased::IRawVideoFrame*) { return 0; }, ms + 200)
                                          .sounds)
      for (const int16_t sample : sound.samples) loudest = std::max<int>(loudest, std::abs(sample));
    return loudest;
  };
  EXPECT_EQ(loudness(500), 0) << "switched off, it is silent";
  music->SetEnabled(true);
  EXPECT_GT(loudness(500), 1000);
  // The music lasts one second, so it can be heard at 5500 ms only if it repeats; with repeating
  // off, the same moment has to be silent.
  EXPECT_GT(loudness(5500), 1000);
  music->SetAutoRepeat(false);
  EXPECT_EQ(loudness(5500), 0);
}

TEST_F(MenuPage, ShowsWhatIsLeftWhenAFileIsGone) {
  SetBackground(Plain(green), e_Picture);
  AddThumbnail("/gone/film.mp4");
  Add<CRZMenuDecorationPic>({500, 100, 50, 50})->SetPicFilePath(Plain(red));
  try {
    page_.UpdateQvlFile();
    // Fails the test if no exception came. The write has to report the missing file and still
    // leave a page that plays, with the background where the thumbnail would be.
    FAIL() << "nobody was told";
  } catch (const CBaseException& e) {
    EXPECT_EQ(e.GetCode(), e_FileOperation);
    EXPECT_THAT(e.GetExceptionMsg(), testing::HasSubstr("/gone/film.mp4"));
  }
  const QImage picture = PictureOf(Open(page_.GetMovie()), 0);
  EXPECT_THAT(picture.pixelColor(200, 200), Is(green));
  EXPECT_THAT(picture.pixelColor(520, 120), Is(red));
}

TEST_F(MenuPage, PlaysOnBlackWhenTheFilmBehindItIsGone) {
  CRZMenuBGFrame* frame = page_.GetBGFrame();
  SetBackground("/gone/film.mp4", e_NoFile, 2);
  frame->SetBGMode(CRZMenuBGFrame::e_VideoPortion);
  // The temporary file object closes at once and leaves an empty file: the background's Qvl file
  // exists but holds nothing to play.
  ASSERT_TRUE(QFile(frame->GetQvlFilePath()).open(QIODevice::WriteOnly));
  Add<CRZMenuDecorationPic>({500, 100, 50, 50})->SetPicFilePath(Plain(red));
  EXPECT_THROW(page_.UpdateQvlFile(), CBaseException);
  EXPECT_THAT(PictureOf(Open(page_.GetMovie()), 0).pixelColor(520, 120), Is(red));
}

TEST_F(MenuPage, CutsADecoratingFilmToItsMask) {
  SetBackground(Plain(green), e_Picture);
  QImage leftHalf(80, 80, QImage::Format_ARGB32);
  leftHalf.fill(Qt::transparent);
  QPainter(&leftHalf).fillRect(0, 0, 40, 80, Qt::black);
  leftHalf.save(folder_.filePath("mask.png"));
  auto* film = Add<CRZMenuDecorationVideo>({100, 100, 200, 100});
  film->SetVideoFilePath(TwoColours());
  // The element covers x from 100 to 300, so 150 lies in the mask's opaque half and 250 in its
  // clear half, where the background shows. A film used as the mask has no clear part and hides
  // nothing.
  for (const auto& [mask, right] : {std::pair(folder_.filePath("mask.png"), green), {TwoColours(), red}}) {
    film->SetMaskVideoFilePath(mask);
    page_.UpdateQvlFile();
    const QImage picture = PictureOf(Open(page_.GetMovie()), 0);
    EXPECT_THAT(picture.pixelColor(150, 150), Is(red));
    EXPECT_THAT(picture.pixelColor(250, 150), Is(right));
  }
}

TEST_F(MenuPage, KeepsTheFilesOfWhatIsPlayedUntilItEnds) {
  page_.UpdateQvlFile();
  Open(page_.GetMovie());
  const QDir folder = QFileInfo(page_.GetMovie()->GetQvlFilePath()).dir();
  const qsizetype before = folder.entryList({"*.png"}).size();  // its black ground among them
  page_.UpdateQvlFile();
  page_.UpdateQvlFile();
  // The opened page still needs its first ground and the latest write has its own, while that of
  // the write in between is gone. Freeing the source lets go of the first, which restores the old
  // count.
  EXPECT_EQ(folder.entryList({"*.png"}).size(), before + 1);
  EXPECT_TRUE(page_.GetMovie()->NeedUpdateSource());
  page_.GetMovie()->FreeAVSource();
  EXPECT_EQ(folder.entryList({"*.png"}).size(), before);
}

TEST_F(MenuPage, HasItsLoopEvenWhenItsIntroCantBeWritten) {
  SetBackground(TwoColours(), e_TemplateVideo, 2);
  page_.SetHasAnimation(true);
  const QString intro = page_.GetAnimation()->GetQvlFilePath();
  // A directory under the intro's file name makes writing the intro fail, whoever runs the test.
  QDir().mkpath(intro);
  EXPECT_ANY_THROW(page_.UpdateQvlFile());
  QDir().rmdir(intro);
  EXPECT_THAT(PictureOf(Open(page_.GetMovie()), 0).pixelColor(200, 200), Is(red));
}

TEST_F(MenuPage, DrawsHighlightsThatADiscTakes) {
  // A soft-edged ring: only its shape counts.
  QImage ring(400, 300, QImage::Format_ARGB32);
  ring.fill(Qt::transparent);
  QPainter painter(&ring);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(Qt::black, 30));
  painter.drawEllipse(20, 20, 360, 260);
  painter.end();
  const QString path = folder_.filePath("ring.png");
  ring.save(path);
  const QColor fill(185, 72, 42, 255);
  // The second button reaches past the right and bottom edges of a 720 by 576 picture, so its ring
  // has to be cut there.
  for (const QRect& place : {QRect(100, 200, 160, 90), QRect(650, 500, 160, 90)}) {
    CRZMenuButtonPictures* pictures = Add<CRZMenuButton>(place)->GetButtonPictures();
    for (CRZMenuButtonFGPic* state : {pictures->GetFGHoverPicData(), pictures->GetFGDownPicData()}) {
      state->SetPicPath(path);
      state->SetFillColor(fill);
      state->SetHasFillColr(true);
      state->UpdateFillColor();
    }
  }
  page_.UpdateButtonsFGPicFile(720, 576);
  const QImage hover(page_.GetButtonsHoverFGPicFile());
  ASSERT_EQ(hover.size(), QSize(720, 576));
  QRect seen;
  std::set<QRgb> colours;
  for (int y = 0; y < hover.height(); ++y)
    for (int x = 0; x < hover.width(); ++x) {
      colours.insert(hover.pixel(x, y));
      if (x < 400 && qAlpha(hover.pixel(x, y))) seen |= QRect(x, y, 1, 1);
    }
  // The ring's soft edge must not leave intermediate shades: a pixel is either clear or exactly
  // the fill colour. The set is sorted, so the clear value 0 comes first.
  EXPECT_THAT(colours, testing::ElementsAre(0, fill.rgba()));
  // The 540 lines of the page become 576: 200 turns into 213 and 290 into 309, the first line
  // below the button. Widths stay as they are. The ring must keep inside and come within 5 pixels
  // of each side.
  const QRect button(QPoint(100, 213), QPoint(259, 308));
  EXPECT_TRUE(button.contains(seen) && seen.contains(button.adjusted(5, 5, -5, -5)));
  EXPECT_NE(hover.pixel(660, 560), 0u) << "cut at the edge";
  EXPECT_EQ(QImage(page_.GetButtonsDownFGPicFile()), hover);
  QImage clear(hover.size(), QImage::Format_ARGB32);
  clear.fill(Qt::transparent);
  EXPECT_EQ(QImage(page_.GetButtonsNormalFGPicFile()), clear);
}

}  // namespace
