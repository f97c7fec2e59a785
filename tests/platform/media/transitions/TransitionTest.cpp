/*
 * Runs transition filters on frames of one flat colour and compares single pixels with the colours
 * expected at that moment. Show saves an old and a new picture and Make hands their paths to a
 * filter with the length of the picture and the start of the change. FrameAt then paints fresh
 * ground and lets the filter draw on it at a given time, so no frame carries traces of an earlier
 * one.
 */
#include <gtest/gtest.h>

#include <QImage>
#include <QTemporaryDir>

#include "platform/media/filters/Painting.h"

using namespace AVBased;

namespace {

constexpr unsigned formats[] = {pfBGRA, pfYUV420P};
constexpr Colour red{220, 30, 30}, yellow{230, 220, 40}, blue{30, 40, 220}, white{240, 240, 240},
    ground{30, 90, 50};

// A picture of two colours side by side, so that a picture that moved can be told from one that was
// uncovered.
std::string SavePicture(const QTemporaryDir& folder, const char* name, QSize size, Colour left,
                        Colour right) {
  QImage image(size, QImage::Format_ARGB32);
  image.fill(qRgb(left.r, left.g, left.b));
  for (int y = 0; y < size.height(); ++y)
    for (int x = size.width() / 2; x < size.width(); ++x)
      image.setPixel(x, y, qRgb(right.r, right.g, right.b));
  // The suffix chooses PNG, which is lossless; the checks for a distance of 0 need that.
  const QString path = folder.filePath(name);
  image.save(path);
  return path.toStdString();
}

// The folder must stay the first member: members are initialised in order, and the pictures are
// saved into it. 320 × 240 and 80 × 60 have the shape of the 160 × 120 frame, so one is shrunk and
// one enlarged without bare edges.
struct Show {
  QTemporaryDir folder;
  std::string old = SavePicture(folder, "old.png", {320, 240}, red, yellow);
  std::string next = SavePicture(folder, "new.png", {80, 60}, blue, white);

  Owned<IVideoFilter> Make(const std::string& name, const char* duration, const char* start) const {
    return MakeFilter(("EffectNameMk" + name).c_str(), {{"EffectPropSourceDur", duration},
                                                        {"EffectPropStartTime", start},
                                                        {"EffectPropVFPath1", old.c_str()},
                                                        {"EffectPropVFPath2", next.c_str()}});
  }
};

Frame FrameAt(IVideoFilter* filter, unsigned format, int ms) {
  Frame frame = Paint(format, 160, 120, [](int, int) { return ground; });
  filter->ProcessFrameInPlace(nullptr, ms, frame.get());
  return frame;
}

}  // namespace

TEST(Transitions, ShowEachPictureWhereTheChangeHasBroughtIt) {
  const Show show;
  // Places are given for a quarter of the change. Fade there has three parts of old to one of new:
  // red 220 and 30 make 172.5, hence 173. LeftRightMove has brought in 40 columns, so x = 20 shows
  // the new picture's column 140, white, and x = 60 the old one's column 20, red. Roll uncovers
  // without moving, so its x = 20 is blue.
  const struct {
    const char* name;
    struct {
      int x, y;
      Colour colour;
    } places[3];
  } cases[] = {
      {"Fade", {{20, 60, {173, 33, 78}}, {140, 60, {233, 225, 90}}, {140, 4, {233, 225, 90}}}},
      {"LeftRightMove", {{20, 60, white}, {60, 60, red}, {150, 60, yellow}}},
      {"Roll", {{20, 20, blue}, {140, 20, white}, {20, 40, red}}},
      {"Clock", {{120, 20, white}, {20, 20, red}, {120, 100, yellow}}},
      {"Turn", {{20, 60, ground}, {60, 60, red}, {100, 60, yellow}}},
      {"CloseDoor", {{10, 60, blue}, {60, 60, red}, {150, 60, white}}},
      {"Shutter", {{20, 0, blue}, {20, 91, blue}, {20, 10, red}}},
  };
  for (const unsigned format : formats)
    for (const auto& [name, places] : cases) {
      const auto filter = show.Make(name, "2000", "1000");
      ASSERT_TRUE(filter) << name;
      EXPECT_EQ(filter->GetKind(), videoEffectKind);
      // The change runs from 1000 to 2000: 900 is before it, 1250 a quarter through, and 2000 its
      // end, where only the new picture is left.
      const Frame before = FrameAt(filter.get(), format, 900), quarter = FrameAt(filter.get(), format, 1250),
                  after = FrameAt(filter.get(), format, 2000);
      EXPECT_LE(ColourAt(before.get(), 20, 60).DistanceTo(red), 4) << name;
      EXPECT_LE(ColourAt(after.get(), 20, 60).DistanceTo(blue), 4) << name;
      for (const auto& [x, y, colour] : places) {
        const Colour found = ColourAt(quarter.get(), x, y);
        // A distance of 4 leaves room for rounding on the way through YUV.
        EXPECT_LE(found.DistanceTo(colour), 4) << name << " at " << x << ' ' << y << ": " << found;
      }
    }
}

TEST(Transitions, StartWhenTheyAreTold) {
  const Show show;
  // The change lasts from the start to the 2000 ms of the picture. From -2000 that is 4000 ms, so
  // time 0 is its middle: 220 and 30 give 125, 30 and 40 give 35, 30 and 220 give 125.
  const struct {
    const char* start;
    int ms;
    Colour expected;
  } cases[] = {
      {"2000", 1999, red},           // no transition
      {"2100", 1999, red},           // one shorter than its delay
      {"-2000", 0, {125, 35, 125}},  // one longer than the picture is shown
      {"1000", noVideoTime, red},    // then the frame's own stamp counts, which is 0
  };
  for (const auto& [start, ms, expected] : cases) {
    const Frame frame = FrameAt(show.Make("Fade", "2000", start).get(), pfBGRA, ms);
    EXPECT_LE(ColourAt(frame.get(), 20, 60).DistanceTo(expected), 3) << start;
  }
}

TEST(Transitions, FitPicturesOverTheBackgroundAndReadThemOnce) {
  const QTemporaryDir folder;
  const std::string tall = SavePicture(folder, "tall.png", {30, 60}, red, yellow);
  // The start equals the length, so there is no change, and the missing second picture must not
  // keep the first from being shown.
  const auto filter = MakeFilter("EffectNameMkFade", {{"EffectPropSourceDur", "2000"},
                                                      {"EffectPropStartTime", "2000"},
                                                      {"EffectPropVFPath1", tall.c_str()},
                                                      {"EffectPropVFPath2", "/nowhere/missing.png"}});
  for (int i = 0; i < 2; ++i) {
    const Frame frame = FrameAt(filter.get(), pfBGRA, 40 * i);
    // 30 × 60 is doubled to fill the height and takes columns 50 to 109, so 49 and 110 still show
    // the ground.
    EXPECT_EQ(ColourAt(frame.get(), 49, 60).DistanceTo(ground), 0);  // 60 × 120 in the middle of 160 × 120
    EXPECT_EQ(ColourAt(frame.get(), 51, 60).DistanceTo(red), 0);
    EXPECT_EQ(ColourAt(frame.get(), 108, 2).DistanceTo(yellow), 0);
    EXPECT_EQ(ColourAt(frame.get(), 110, 60).DistanceTo(ground), 0);
    // The file is gone before the second round, which therefore passes only if the filter kept the
    // picture.
    std::remove(tall.c_str());
  }
}
