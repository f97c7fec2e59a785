/*
 * Flattens the shipped menu templates into a list of pages and measures them as a viewer would see
 * them. Geometry comes from the layout data, pixels from the picture files; Placed, Visible and
 * Letters bring both to the scale of the page, where boxes can be compared. The pages point into a
 * store that lives until the program ends. The Qt application has to exist before a fixture is
 * built, which SetUpTestSuite sees to.
 */
#include <gtest/gtest.h>

#include <QFontMetrics>
#include <QGuiApplication>
#include <QProcess>
#include <QRegion>
#include <cmath>

#include "menupages/PagePainter.h"
#include "pattern/CPatternStore.h"

// What a television and a disc ask of every menu page that ships.

using namespace DiscPattern;

namespace {

// Refers into the static store of EveryPage(), so it may be copied but must not outlive that
// store. A null thumbnails also tells the tests that this isn't a main page.
struct Page {
  std::string name;
  const PatternInfo& info;
  const PageLayout& layout;
  const List<MainThumbnail>* thumbnails;  // of the main page
  QSize size;
};

// Makes 12 pages of each template: 2 main, 4 title, 4 chapter and 2 remark pages, half of them
// 4:3. Once the store's list is filled, later calls don't read the folder again.
std::vector<Page> EveryPage() {
  static CPatternStore store;
  if (!store.GetList()->count) store.SetFolder(PROGRAM_DIR "/menus");
  std::vector<Page> pages;
  for (unsigned i = 0; i < store.GetList()->count; ++i) {
    const std::string id = store.GetList()->items[i].id;
    const PatternInfo& info = *store.Load(id.c_str());
    // 720 / 540 is 4:3 exactly; 720 / 404 is 1.782, close to 16:9 with an even height.
    const QSize narrow(720, 540), wide(720, 404);
    pages.push_back({id + " main 4:3", info, info.main.first43, &info.main.main43, narrow});
    pages.push_back({id + " main 16:9", info, info.main.first169, &info.main.main169, wide});
    const std::pair<const char*, const MenuGroup*> lists[] = {{" title", &info.title},
                                                              {" chapter", &info.chapter}};
    for (const auto& [name, group] : lists) {
      pages.push_back({id + name + " 4:3", info, group->first43, nullptr, narrow});
      pages.push_back({id + name + " 16:9", info, group->first169, nullptr, wide});
      pages.push_back({id + name + " following 4:3", info, group->next43, nullptr, narrow});
      pages.push_back({id + name + " following 16:9", info, group->next169, nullptr, wide});
    }
    pages.push_back({id + " remark 4:3", info, info.remark.first43, nullptr, narrow});
    pages.push_back({id + " remark 16:9", info, info.remark.first169, nullptr, wide});
  }
  return pages;
}

class MenuTemplates : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // QGuiApplication keeps using argc and argv, so they have to live as long as the static
    // application itself. Measuring text needs it.
    static int argc = 1;
    static char name[] = "test", *argv[] = {name, nullptr};
    static QGuiApplication app(argc, argv);
  }

  const std::vector<Page> pages_ = EveryPage();
};

// r and b lie one past the last pixel: l = 10 and r = 110 give a width of 100, and QRect::right()
// then says 109.
QRect Box(const Rect& r) { return {r.l, r.t, r.r - r.l, r.b - r.t}; }

// Cuts the three kinds of button down to what SwitchBtn holds. Tests that need a window, a mask or
// a label go to the layout itself.
std::vector<SwitchBtn> Buttons(const PageLayout& layout) {
  std::vector<SwitchBtn> buttons(layout.buttons.switches.begin(), layout.buttons.switches.end());
  buttons.insert(buttons.end(), layout.buttons.thumbnails.begin(), layout.buttons.thumbnails.end());
  for (const CharacterBtn& button : layout.buttons.texts) buttons.push_back(button.button);
  return buttons;
}

// The picture as it lies in the box, one pixel a page pixel.
QImage Placed(const char* file, const QRect& box) {
  // By default scaled() ignores the aspect ratio and doesn't smooth, so the box is filled exactly
  // and no blended colours or alpha values arise.
  return QImage(file).scaled(box.size()).convertToFormat(QImage::Format_ARGB32);
}

// What of a picture the eye sees: shadows and soft edges left out.
QRect Visible(const char* file, const QRect& box) {
  // An alpha of 150 or less of 255 doesn't count. If nothing is left, or the file can't be read,
  // the result is a null rectangle: it adds nothing to a union, but no area contains it.
  const QImage picture = Placed(file, box);
  QRect seen;
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x)
      if (qAlpha(picture.pixel(x, y)) > 150) seen |= QRect(x, y, 1, 1);
  return seen.translated(box.topLeft());
}

QRect Letters(const QString& text, const TextFont& font, const Entry& entry) {
  // tightBoundingRect() measures from the start of the baseline, with letters above it at negative
  // y. Adding the box's corner, 4 pixels and the baseline's depth turns that into page
  // coordinates.
  return QFontMetrics(FontOf(font))
      .tightBoundingRect(text)
      .translated(RestOf(entry).topLeft() + QPoint(4, Measure(text, font).baseline));
}

TEST_F(MenuTemplates, AreAllThereWithTheirPreviews) {
  CPatternStore store;
  store.SetFolder(PROGRAM_DIR "/menus");
  ASSERT_EQ(store.GetList()->count, 4u);
  for (unsigned i = 0; i < 4; ++i) {
    const SinglePatternID& id = store.GetList()->items[i];
    EXPECT_EQ(QImage(id.preview43).size(), QSize(720, 540)) << id.id;
    EXPECT_EQ(QImage(id.preview169).size(), QSize(720, 404)) << id.id;
  }
  ASSERT_TRUE(store.GetButtonStyles());
  EXPECT_GE(store.GetButtonStyles()->thumbnails.count, 4);
  EXPECT_GE(store.GetButtonStyles()->switches.count, 4 * 4);
}

TEST_F(MenuTemplates, TellWhereTheWayUpLeads) {
  // QImage compares pixels, so two files with equal content count as the same. Without such a
  // button the result is a null image, and two null images are equal.
  const auto up = [](const PageLayout& layout) {
    for (const SwitchBtn& button : layout.buttons.switches)
      if (button.function == e_UpOneLevel) return QImage(button.bg);
    return QImage();
  };
  for (const Page& page : pages_) {
    EXPECT_NE(up(page.info.title.first43), up(page.info.chapter.first43)) << page.name;
    EXPECT_EQ(up(page.info.title.next169), up(page.info.remark.first169)) << page.name;
  }
}

// Takes the first text of a page for its heading, so these pages need at least one. The member
// pointers pair like with like, such as both first pages in 4:3.
TEST_F(MenuTemplates, HeadTitlesAndChaptersDifferently) {
  for (const Page& page : pages_)
    for (const auto layout :
         {&MenuGroup::first43, &MenuGroup::next43, &MenuGroup::first169, &MenuGroup::next169})
      EXPECT_STRNE((page.info.title.*layout).texts.items[0].text,
                   (page.info.chapter.*layout).texts.items[0].text)
          << page.name;
}

// Leaves out a tenth at every side: on 720x540 this keeps x from 72 to 647 and y from 54 to 485.
QRect SafeArea(QSize page) {
  const int x = page.width() / 10, y = page.height() / 10;
  return QRect(QPoint(), page).adjusted(x, y, -x, -y);
}

TEST_F(MenuTemplates, LeaveRoomForANameUnderEachWindow) {
  for (const Page& page : pages_) {
    const auto seen = [](const SwitchBtn& button) {
      return Visible(button.bg, RestOf(button.entry)) | Visible(button.hover, RestOf(button.entry));
    };
    if (!page.layout.buttons.thumbnails.count) continue;
    QRegion taken;
    for (const SwitchBtn& button : Buttons(page.layout)) taken += seen(button);
    for (const CharacterText& t : page.layout.texts) taken += Letters(t.text, t.font, t.entry);
    for (const SonVideoBtn& window : page.layout.buttons.thumbnails) {
      const QRect above = seen(window);
      // QRect::bottom() is the last row inside, so the strip starts one below, clear of the
      // window's own pictures in taken. An addedText size of 20 asks for 24 free rows.
      const QRect room(above.left(), above.bottom() + 1, above.width(), page.layout.addedText.size + 4);
      EXPECT_FALSE(taken.intersects(room)) << page.name;
      EXPECT_TRUE(SafeArea(page.size).contains(room)) << page.name;
    }
  }
}

// A film may have any colour, the highlight's too.
TEST_F(MenuTemplates, KeepHighlightsOffTheFilms) {
  for (const Page& page : pages_)
    for (const SonVideoBtn& button : page.layout.buttons.thumbnails) {
      const QRect window = Box(button.window);
      // The window is given relative to the button's box, so shape is read from the window's
      // corner on and film from 0. One pixel that isn't fully transparent in both fails the test.
      const QImage shape = Placed(button.hover, RestOf(button.entry)), film = Placed(button.mask, window);
      int covered = 0;
      for (int y = 0; y < window.height(); ++y)
        for (int x = 0; x < window.width(); ++x)
          covered += qAlpha(film.pixel(x, y)) && qAlpha(shape.pixel(window.topLeft() + QPoint(x, y)));
      EXPECT_EQ(covered, 0) << page.name;
    }
}

TEST_F(MenuTemplates, KeepWhatMattersInsideTheSafeArea) {
  for (const Page& page : pages_) {
    const QRect safe = SafeArea(page.size);
    const auto inside = [&](const QRect& r, const std::string& what) {
      EXPECT_TRUE(safe.contains(r)) << page.name << ", " << what << ": " << r.left() << ' ' << r.top()
                                    << " to " << r.right() + 1 << ' ' << r.bottom() + 1;
    };
    for (const SwitchBtn& button : Buttons(page.layout)) {
      const QRect box = RestOf(button.entry);
      inside(Visible(button.hover, box), "highlight of function " + std::to_string(button.function));
      // A button without a picture gives a null rectangle, for which contains() is false, so it
      // has to be skipped. The highlight has no such way out: an invisible one fails.
      if (*button.bg)
        inside(Visible(button.bg, box), "button of function " + std::to_string(button.function));
    }
    if (page.thumbnails)
      for (const MainThumbnail& t : *page.thumbnails) inside(Visible(t.bg, RestOf(t.entry)), "thumbnail");
    for (const CharacterBtn& b : page.layout.buttons.texts)
      inside(Letters(LabelOf(b.button.function), b.text.font, b.text.entry), "label");
    for (const CharacterText& t : page.layout.texts) inside(Letters(t.text, t.font, t.entry), t.text);
    for (const TextPic& t : page.layout.textPics)
      inside(Box(t.textArea).translated(RestOf(t.pic.entry).topLeft()), "text area");
  }
}

// The first thing that people do with a menu is type their own words, which grow to the right.
TEST_F(MenuTemplates, HaveRoomForPeoplesOwnWords) {
  // 30 and 13 letters
  const QStringList headings = {"Sommerurlaub an der Ostsee '26", "WOCHENENDE MIT OMA AM BODENSEE"};
  const QStringList labels = {"Szenenauswahl", "SZENENAUSWAHL"};
  const auto room = [](const QStringList& texts, const TextFont& font, const Entry& entry) {
    QRect letters;
    for (const QString& text : texts) letters |= Letters(text, font, entry);
    return letters;
  };
  for (const Page& page : pages_) {
    // Half of SafeArea's margin, 36 and 27 pixels on 720x540: words may grow beyond the safe area,
    // but not to the very edge.
    const int x = page.size.width() / 20, y = page.size.height() / 20;
    const QRect shown = QRect(QPoint(), page.size).adjusted(x, y, -x, -y);
    struct Words {
      std::string inPlaceOf;
      QRect letters;
    };
    std::vector<Words> words;
    for (const CharacterText& t : page.layout.texts)
      words.push_back({t.text, room(headings, t.font, t.entry)});
    for (const CharacterBtn& b : page.layout.buttons.texts)
      words.push_back({LabelOf(b.button.function).toStdString(), room(labels, b.text.font, b.text.entry)});
    // Text buttons are left out, since their own labels lie on them; their highlights are checked
    // pixel by pixel further down.
    QRegion pictures;
    for (const SonVideoBtn& button : page.layout.buttons.thumbnails)
      pictures += Visible(button.bg, RestOf(button.entry)) | Visible(button.hover, RestOf(button.entry));
    for (const SwitchBtn& button : page.layout.buttons.switches)
      pictures += Visible(button.bg, RestOf(button.entry)) | Visible(button.hover, RestOf(button.entry));
    if (page.thumbnails)
      for (const MainThumbnail& t : *page.thumbnails) pictures += Visible(t.bg, RestOf(t.entry));

    for (const Words& w : words) {
      const std::string name = page.name + ", in place of \"" + w.inPlaceOf + "\"";
      EXPECT_TRUE(shown.contains(w.letters)) << name << ": ends at " << w.letters.right();
      EXPECT_FALSE(pictures.intersects(w.letters)) << name << ": runs into a picture";
      for (const Words& other : words)
        EXPECT_FALSE(&other != &w && other.letters.intersects(w.letters))
            << name << ": touches " << other.inPlaceOf;
      for (const DecorationPic& pic : page.layout.pics) {
        const QRect box = RestOf(pic.entry), plate = Visible(pic.file, box);
        EXPECT_TRUE(plate.contains(w.letters) || !plate.intersects(w.letters))
            << name << ": leaves its plate";
        // Shrinks what lies under the words to two pixels, one for each half. An ornament below
        // one end shifts the grey of its half. Where the words lie off the picture, copy() fills
        // in transparent pixels and both halves match.
        const QImage halves = Placed(pic.file, box)
                                  .copy(w.letters.translated(-box.topLeft()))
                                  .scaled(2, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        EXPECT_NEAR(qGray(halves.pixel(0, 0)), qGray(halves.pixel(1, 0)), 2)
            << name << ": covers what adorns its plate";
      }
      for (const CharacterBtn& b : page.layout.buttons.texts) {
        // Without an overlap the intersection is a null rectangle, from row 0 to row -1, so the
        // loops don't run.
        const QRect box = RestOf(b.button.entry), under = w.letters & box;
        const QImage shape = Placed(b.button.hover, box);
        int cut = 0;
        for (int row = under.top(); row <= under.bottom(); ++row)
          for (int column = under.left(); column <= under.right(); ++column)
            cut += qAlpha(shape.pixel(QPoint(column, row) - box.topLeft())) != 0;
        EXPECT_EQ(cut, 0) << name << ": a highlight cuts through it";
      }
    }
  }
}

TEST_F(MenuTemplates, CanBeReadFromTheSofa) {
  for (const Page& page : pages_) {
    for (const CharacterBtn& b : page.layout.buttons.texts) EXPECT_GE(b.text.font.size, 23) << page.name;
    for (const CharacterText& t : page.layout.texts) EXPECT_GE(t.font.size, 20) << page.name;
    for (const TextPic& t : page.layout.textPics) EXPECT_GE(t.font.size, 20) << page.name;
    EXPECT_GE(page.layout.addedText.size, 20) << page.name;
  }
}

TEST_F(MenuTemplates, ShowThumbnailsUndistortedAndWhole) {
  for (const Page& page : pages_) {
    const auto check = [&](const Rect& window, const Entry& entry) {
      const QRect w = Box(window), box = RestOf(entry);
      const double shape = double(page.size.width()) / page.size.height();
      // 5 percent either way: a 4:3 page allows a ratio from 1.267 to 1.4, so 160x120 passes and a
      // square doesn't.
      EXPECT_NEAR(double(w.width()) / w.height(), shape, 0.05 * shape) << page.name;
      // Editor and disc keep the window as fractions of the box; none may lose a pixel on the way back.
      EXPECT_EQ(int(box.width() * (double(w.width()) / box.width())), w.width()) << page.name;
      // int() cuts off: a window 29 high in a box of 100 gives 100 * 0.29 = 28.999..., hence 28,
      // and fails.
      EXPECT_EQ(int(box.height() * (double(w.height()) / box.height())), w.height()) << page.name;
    };
    for (const SonVideoBtn& t : page.layout.buttons.thumbnails) check(t.window, t.entry);
    if (page.thumbnails)
      for (const MainThumbnail& t : *page.thumbnails) check(t.window, t.entry);
  }
}

// A shape is as thick as the squares that fit into it: the share of its pixels that some square covers.
double CoveredBySquares(const QImage& shape, int side) {
  const int w = shape.width(), h = shape.height();
  // sums[(y + 1) * (w + 1) + x + 1] counts the set pixels from the corner to (x, y). The extra row
  // and column stay 0, so the first pixels need no special case.
  std::vector<int> sums((w + 1) * (h + 1));
  const auto set = [&](int x, int y) { return qAlpha(shape.pixel(x, y)) > 0; };
  int pixels = 0;
  for (int y = 0; y < h; ++y)
    for (int x = 0; x < w; ++x) {
      pixels += set(x, y);
      sums[(y + 1) * (w + 1) + x + 1] =
          set(x, y) + sums[y * (w + 1) + x + 1] + sums[(y + 1) * (w + 1) + x] - sums[y * (w + 1) + x];
    }
  std::vector<bool> covered(w * h);
  for (int y = 0; y + side <= h; ++y)
    for (int x = 0; x + side <= w; ++x) {
      const int full = sums[(y + side) * (w + 1) + x + side] - sums[y * (w + 1) + x + side] -
                       sums[(y + side) * (w + 1) + x] + sums[y * (w + 1) + x];
      if (full != side * side) continue;
      for (int i = 0; i < side * side; ++i) covered[(y + i / side) * w + x + i % side] = true;
    }
  // max() keeps an empty picture from dividing by 0; it scores 0 and so counts as too thin.
  return double(std::count(covered.begin(), covered.end(), true)) / std::max(1, pixels);
}

TEST_F(MenuTemplates, HighlightButtonsSoThatADiscCanShowIt) {
  std::map<std::string, double> thickness;
  for (const Page& page : pages_) {
    const Rgba fill = page.info.fill;
    const QRgb colour = qRgba(fill.r, fill.g, fill.b, fill.a);
    const auto isMain = page.thumbnails != nullptr;
    // The background for the contrast check below, with grey for the films. A remark page is known
    // by its text pictures, a wide one by its height; title and chapter pages are both painted as
    // Titles.
    const QImage plain = Paint({page.info,
                                isMain                       ? MenuPage::Main
                                : page.layout.textPics.count ? MenuPage::Remark
                                                             : MenuPage::Titles,
                                page.size.height() == 404,
                                [](int) {
                                  QImage grey(8, 8, QImage::Format_RGB32);
                                  grey.fill(Qt::gray);
                                  return grey;
                                }},
                               1);
    QList<QRect> taken;
    for (const SwitchBtn& button : Buttons(page.layout)) {
      const std::string name = page.name + ", function " + std::to_string(button.function);
      EXPECT_STREQ(button.normal, "") << name << ": every button would look chosen";
      const QImage shape = QImage(button.hover).convertToFormat(QImage::Format_ARGB32);
      // A pixel is either 0 or exactly the fill colour with its alpha, so a smoothed edge fails as
      // well. FAIL() leaves the whole test: pages after this one aren't checked then.
      for (int y = 0; y < shape.height(); ++y)
        for (int x = 0; x < shape.width(); ++x)
          if (const QRgb pixel = shape.pixel(x, y); pixel != 0 && pixel != colour) {
            FAIL() << name << ": a colour besides the highlight's at " << x << ' ' << y;
          }
      const QRect box = RestOf(button.entry);
      // Each file is measured once, at the size of the first button that uses it. The side is
      // scaled to the file: 300 pixels shown 100 wide give int(10.5) = 10.
      if (!thickness.count(button.hover))
        // A slanted line of 5 holds squares of 3.5.
        thickness[button.hover] = CoveredBySquares(shape, int(3.5 * shape.width() / box.width()));
      EXPECT_GT(thickness[button.hover], 0.85) << name << ": too thin";

      double difference = 0;
      int pixels = 0;
      const QImage placed = Placed(button.hover, box);
      for (int y = 0; y < box.height(); ++y)
        for (int x = 0; x < box.width(); ++x)
          if (qAlpha(placed.pixel(x, y))) {
            difference += std::abs(qGray(colour) - qGray(plain.pixel(box.left() + x, box.top() + y)));
            ++pixels;
          }
      EXPECT_GT(difference / pixels, 40) << name << ": can't be told apart without colour";
      EXPECT_LT(pixels, 0.6 * box.width() * box.height()) << name << ": hides what it marks";

      for (const QRect& other : taken)
        EXPECT_FALSE(other.intersects(box)) << name << " overlaps another button";
      taken.push_back(box);
    }
  }
}

// Mean difference of two grey pictures.
double Difference(const QByteArray& film, int a, int b, int pixels) {
  // The frames lie one after the other, a byte per pixel. Without uchar a signed char would turn
  // grey 200 into -56, and its distance to 100 into 156.
  double sum = 0;
  for (int i = 0; i < pixels; ++i) sum += std::abs(uchar(film[a * pixels + i]) - uchar(film[b * pixels + i]));
  return sum / pixels;
}

TEST_F(MenuTemplates, MoveForThirtySecondsAndCloseWithoutAJump) {
  // Keyed by path, so a film behind several pages is decoded once.
  std::map<std::string, QSize> films;
  for (const Page& page : pages_)
    if (page.layout.bgMode == e_TemplateVideo) {
      EXPECT_EQ(page.layout.bgMs, 30000) << page.name;
      films[page.layout.bg] = page.size;
    }
  EXPECT_GE(films.size(), 4u) << "two templates, two ratios";
  for (const auto& [path, size] : films) {
    const int width = size.width() / 4, height = size.height() / 4, pixels = width * height;
    QProcess ffmpeg;  // small and grey, without the encoder's noise: the frames 0, 12, 375 and from 749 on
    // 30 seconds are 750 frames here: 12 is about half a second, 375 the middle and 749 the last,
    // so a longer film yields more than four frames and a shorter one fewer. The backslashes keep
    // ffmpeg from ending a filter at the commas.
    ffmpeg.start("ffmpeg",
                 {"-v", "error", "-i", path.c_str(), "-vsync", "0", "-vf",
                  QString("select=eq(n\\,0)+eq(n\\,12)+eq(n\\,375)+gte(n\\,749),scale=%1:%2:flags=area")
                      .arg(width)
                      .arg(height),
                  "-f", "rawvideo", "-pix_fmt", "gray", "-"});
    ASSERT_TRUE(ffmpeg.waitForFinished(60000)) << path;
    const QByteArray film = ffmpeg.readAllStandardOutput();
    ASSERT_EQ(film.size(), 4 * pixels) << path << ": another length";
    // The film's own pace is the yardstick. If half a second changes 2.0 on average, the last
    // frame must be within 1.4 of the first, and the middle one further than 2.0 from it.
    const double halfASecond = Difference(film, 0, 1, pixels);
    EXPECT_GT(halfASecond, .1) << path << " stands still";
    EXPECT_LT(Difference(film, 3, 0, pixels), .7 * halfASecond) << path << " jumps at its end";
    EXPECT_GT(Difference(film, 0, 2, pixels), halfASecond) << path << " repeats too soon";
  }
}

TEST_F(MenuTemplates, BringEverythingInWithinTheIntro) {
  for (const Page& page : pages_) {
    const auto check = [&](const Entry& entry) { EXPECT_LE(entry.end, 75) << page.name; };
    for (const SwitchBtn& b : Buttons(page.layout)) check(b.entry);
    // A label comes in on its own entry, apart from the one of its button that Buttons() covers.
    for (const CharacterBtn& b : page.layout.buttons.texts) check(b.text.entry);
    for (const CharacterText& t : page.layout.texts) check(t.entry);
    for (const DecorationPic& p : page.layout.pics) check(p.entry);
  }
}

}  // namespace
