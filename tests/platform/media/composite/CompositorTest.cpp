/*
 * Lays small images, films and timelines over a 64 x 48 frame through the "VideoComposite" filter
 * and checks the pixels that come out. A Stage holds one filter and a folder for the files a test
 * makes. Tests save a picture there, add it as a clip with a record of its place, time, opacity
 * and mask, then Show a frame and read it back with ColourAt or FindDrawn. The frame's time stamp
 * is the clock, so a test moves through time by the milliseconds it passes. Some tests need the
 * ffmpeg program on the path.
 */
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <QImage>
#include <QTemporaryDir>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <future>

#include "KavroBased/service/Exception.h"
#include "platform/IAVComposite.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/StandIn.h"
#include "platform/media/filters/Painting.h"

using namespace AVBased;

namespace {

// BGRA has a colour for each pixel, while in 4:2:0 four pixels share one pair of chroma values, so
// colours near an edge are less exact there.
constexpr unsigned formats[] = {pfBGRA, pfYUV420P};
constexpr Colour ground{30, 90, 50}, white{255, 255, 255}, red{220, 30, 30};

// The order of the members matters: clips is asked of filter and so comes after it, and folder is
// destroyed last, when the filter over its files is gone.
struct Stage {
  QTemporaryDir folder;
  Owned<IVideoFilter> filter{Manager().CreateVideoFilter("VideoComposite")};
  IAVComposite* clips = static_cast<IAVComposite*>(filter->GetInterface("IAVComposite"));

  // Qt chooses the file type by the ending of the name. ARGB32 keeps colour and alpha apart, so in
  // a PNG even a pixel of alpha 0 still has its colour.
  std::string Save(const QString& name, QSize size, const std::function<QRgb(int x, int y)>& colour) const {
    QImage image(size, QImage::Format_ARGB32);
    for (int y = 0; y < size.height(); ++y)
      for (int x = 0; x < size.width(); ++x) image.setPixel(x, y, colour(x, y));
    image.save(folder.filePath(name));
    return folder.filePath(name).toStdString();
  }

  // The name is made of red and alpha alone, {200, 100, 0, 0} becoming "200 0.png", so within one
  // Stage two different colours must not agree in both. Many expectations rest on the size of 10 x
  // 6.
  std::string Plain(Colour c) const {
    return Save(QString("%1 %2.png").arg(c.r).arg(c.a), {10, 6},
                [&](int, int) { return qRgba(c.r, c.g, c.b, c.a); });
  }

  // Paints new ground for each call, so nothing is left over from an earlier one. ProcessFrame is
  // given noVideoTime, so `ms` reaches the filter only as the frame's stamp. The frame that comes
  // back has to be the one that went in, drawn on in place.
  Frame Show(int ms = 0, unsigned format = pfBGRA, Placement placement = {}) const {
    Frame frame = Paint(format, 64, 48, [](int, int) { return ground; });
    frame->SetTimeStamp(ms);
    EXPECT_EQ(filter->ProcessFrame(&placement, noVideoTime, frame.get()), frame.get());
    return frame;
  }
};

// The rest of the record keeps its defaults, with which a picture is there at 0 ms, opaque and in
// its own size.
tagClipInfo At(int x, int y) {
  tagClipInfo info;
  info.x = static_cast<int16_t>(x);
  info.y = static_cast<int16_t>(y);
  return info;
}

// The box of pixels that are not the ground's.
QRect FindDrawn(IRawVideoFrame* frame) {
  // A null rectangle united with another gives the other, so the first pixel found starts the box,
  // and a frame without any returns QRect(), which tests compare with. The limit of 60 leaves room
  // for ground that is tinted along an edge by shared chroma.
  QRect drawn;
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 64; ++x)
      if (ColourAt(frame, x, y).DistanceTo(ground) > 60) drawn |= QRect(x, y, 1, 1);
  return drawn;
}

}  // namespace

// Stands outside the unnamed namespace because QRect is a global type: argument-dependent lookup,
// by which GoogleTest finds a printer, wouldn't see it in there.
std::ostream& operator<<(std::ostream& out, const QRect& r) {
  return out << r.x() << ' ' << r.y() << ' ' << r.width() << " x " << r.height();
}

TEST(Compositor, DrawsToThePixel) {
  const struct {
    int x, y;
    unsigned width, height;
    Placement placement;
    // A picture of 10 x 6 at -4, -2 reaches column 5 and row 3, so 6 x 4 of it is seen. At 60, 45
    // the frame has room for 4 x 3. The placement's origin is added to the clip's place: 4 - 3 = 1
    // and 8 + 5 = 13.
    QRect expected;
  } cases[] = {
      {4, 8, 65535, 65535, {}, {4, 8, 10, 6}},        // its own size
      {3, 7, 21, 5, {}, {3, 7, 21, 5}},               // stretched
      {-4, -2, 65535, 65535, {}, {0, 0, 6, 4}},       // over the edge
      {60, 45, 65535, 65535, {}, {60, 45, 4, 3}},     //
      {4, 8, 65535, 65535, {-3, 5}, {1, 13, 10, 6}},  // with an origin
      {64, 8, 65535, 65535, {}, {}},                  // outside
      {4, 8, 0, 10, {}, {}},                          // nothing
  };
  for (const unsigned format : formats)
    for (const auto& [x, y, width, height, placement, expected] : cases) {
      const Stage stage;
      tagClipInfo info = At(x, y);
      info.width = static_cast<uint16_t>(width);
      info.height = static_cast<uint16_t>(height);
      ASSERT_GE(stage.clips->AddClip(stage.Plain(white).c_str(), &info), 0);
      EXPECT_EQ(FindDrawn(stage.Show(0, format, placement).get()), expected) << "format " << format;
    }
}

TEST(Compositor, LeavesNoTraceWhereAClipIsClear) {
  for (const unsigned format : formats) {
    const Stage stage;
    const tagClipInfo info = At(5, 5);
    // The colour under the alpha of 0 isn't black, so a blend that forgot the alpha would show.
    // The difference has to be exactly 0, which also catches ground that was converted to another
    // format and back with rounding errors.
    stage.clips->AddClip(stage.Plain({200, 100, 0, 0}).c_str(), &info);
    const Frame untouched = Paint(format, 64, 48, [](int, int) { return ground; });
    EXPECT_EQ(Difference(stage.Show(0, format).get(), untouched.get()), 0);
  }
}

// In the window of a menu a title looks as it does when it plays.
TEST(Compositor, ShowsATimelineOnBlack) {
  const Stage stage;
  const std::string path = stage.folder.filePath("title.qvl").toStdString();
  const Owned<IAVImporter> importer(Manager().CreateImporterByName("Tesselin"));
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  timeline->InsertItem(0, stage.Plain({200, 200, 200, 128}).c_str(), "ImageImporter", 0, 1000, 0, 0);
  ASSERT_TRUE(timeline->SaveToFile(path.c_str()));
  const tagClipInfo info = At(0, 0);
  stage.clips->AddClip(path.c_str(), &info);
  // 200 at an alpha of 128 over black is 200 * 128 / 255 = 100. If the ground shone through, its
  // green of 90 would add about 45.
  EXPECT_LE(ColourAt(stage.Show().get(), 4, 2).DistanceTo({100, 100, 100}), 2);
}

// Opacity and place go from their first to their last values between the run times. Where both of
// those are 0, the opacity follows the clip's duration instead and the place stays, even though
// x_end is set.
TEST(Compositor, OpacityAndPlaceFollowTheTime) {
  struct Case {
    int begin, end, runStart, runEnd, duration, ms, opacity, x;
  };
  // At 250 of 1000 ms the opacity is a quarter of 255, about 64. Halfway between 1000 and 2000 it
  // is 128, and x is 4 + 20 / 2 = 14. Before the move the first values hold, after it the last
  // ones. An opacity of 0 at both ends counts as opaque.
  const Case cases[] = {
      {0, 0, 0, 0, -1, 500, 255, 4},              // records that were only zeroed
      {128, 128, 0, 0, -1, 500, 128, 4},          //
      {0, 255, 0, 0, 1000, 250, 64, 4},           // over the clip's time
      {0, 255, 1000, 2000, -1, 500, 0, 4},        // over its move: before,
      {0, 255, 1000, 2000, -1, 1500, 128, 14},    // halfway,
      {255, 128, 1000, 2000, -1, 9000, 128, 24},  // behind
  };
  for (const unsigned format : formats)
    for (const Case& c : cases) {
      const Stage stage;
      tagClipInfo info = At(4, 4);
      info.watermark_transparent_begin = c.begin;
      info.watermark_transparent_end = c.end;
      info.run_start_time = c.runStart;
      info.run_end_time = c.runEnd;
      info.duration = c.duration;
      info.x_end = 24;
      info.y_end = 4;
      stage.clips->AddClip(stage.Plain(white).c_str(), &info);
      const Frame frame = stage.Show(c.ms, format);
      // The plain mix of white over the ground. An opacity of 128 turns the ground's red of 30
      // into 30 + 225 * 128 / 255 = 142.
      const auto mixed = [&](int from) { return from + (255 - from) * c.opacity / 255; };
      const Colour expected{mixed(ground.r), mixed(ground.g), mixed(ground.b)};
      const Colour found = ColourAt(frame.get(), c.x + 5, 7);
      EXPECT_LE(found.DistanceTo(expected), 4) << c.begin << '-' << c.end << " at " << c.ms << ": " << found;
      // The clip ends at x + 9. This pixel is ground, but a clip ten pixels too far to the right
      // would cover it.
      EXPECT_LE(ColourAt(frame.get(), c.x + 12, 7).DistanceTo(ground), 2) << c.ms;
    }
}

TEST(Compositor, ClipsComeAndGoAndLieInTheirOrder) {
  const Stage stage;
  tagClipInfo upper = At(4, 4), lower = At(4, 4), brief = At(4, 4);
  // Added first but with the higher zIndex, so red over white shows that zIndex decides and not
  // the order of adding.
  upper.zIndex = 3;
  brief.zIndex = 7;
  // On from 1000 up to but not including 1500: at 999 and at 1500 the red below is seen.
  brief.start = 1000;
  brief.duration = 500;
  const int first = stage.clips->AddClip(stage.Plain(red).c_str(), &upper);
  stage.clips->AddClip(stage.Plain(white).c_str(), &lower);
  stage.clips->AddClip(stage.Plain({0, 0, 250}).c_str(), &brief);
  // The pixel lies in all three boxes, which are the same 10 x 6 at 4, 4, so its colour tells
  // which clip is on top.
  const auto colour = [&](int ms) { return ColourAt(stage.Show(ms).get(), 8, 7); };
  EXPECT_EQ(colour(999).DistanceTo(red), 0);
  EXPECT_EQ(colour(1000).DistanceTo({0, 0, 250}), 0);
  EXPECT_EQ(colour(1500).DistanceTo(red), 0);
  stage.clips->RemoveClip(first);
  EXPECT_EQ(colour(1500).DistanceTo(white), 0);
}

// A mask of two pixels is stretched over a clip of 40 x 40 at 10, 10: columns 10 to 29 stay and 30
// to 49 are cut. The PNG is black throughout and differs only in alpha, so reading its brightness
// would cut everything. The other mask has only brightness to go by.
TEST(Compositor, MasksCutByAlphaOrElseByBrightness) {
  for (const bool alpha : {true, false}) {
    const Stage stage;
    const std::string mask = stage.Save(alpha ? "mask.png" : "mask.bmp", {2, 1}, [&](int x, int) {
      return alpha ? qRgba(0, 0, 0, x == 0 ? 255 : 0) : x == 0 ? qRgb(255, 255, 255) : qRgb(0, 0, 0);
    });
    // Only the last of four rows is opaque. Stretched to 40 it covers rows 40 to 49.
    const std::string ring =
        stage.Save("ring.png", {4, 4}, [](int, int y) { return qRgba(220, 30, 30, y == 3 ? 255 : 0); });
    tagClipInfo info = At(10, 10);
    info.width = info.height = 40;
    std::strcpy(info.any_shape_watermark_mask_path, mask.c_str());
    std::strcpy(info.any_shape_watermark_mask_ring_path, ring.c_str());
    ASSERT_GE(stage.clips->AddClip(stage.Plain(white).c_str(), &info), 0);
    const Frame frame = stage.Show();
    // The pixels keep away from column 30, where stretching may blur the mask. The last one is in
    // the half that was cut and still red, so the ring is drawn over the clip without being cut by
    // the mask.
    EXPECT_EQ(ColourAt(frame.get(), 14, 20).DistanceTo(white), 0) << alpha;
    EXPECT_EQ(ColourAt(frame.get(), 46, 20).DistanceTo(ground), 0) << alpha;
    EXPECT_EQ(ColourAt(frame.get(), 46, 47).DistanceTo(red), 0) << alpha;
  }
}

TEST(Compositor, AMaskThatIsClearNowhereCutsNothing) {
  const Stage stage;
  tagClipInfo info = At(10, 10);
  // This PNG is opaque everywhere. If its brightness were taken for the mask, red would dim the
  // white, so the exact white below shows that it isn't.
  std::strcpy(info.any_shape_watermark_mask_path, stage.Plain(red).c_str());
  stage.clips->AddClip(stage.Plain(white).c_str(), &info);
  EXPECT_EQ(ColourAt(stage.Show().get(), 12, 12).DistanceTo(white), 0);
}

TEST(Compositor, NewPlacesNeverOpenTheFileAgain) {
  const Stage stage;
  tagClipInfo info = At(4, 4);
  const std::string path = stage.Plain(white);
  const int id = stage.clips->AddClip(path.c_str(), &info);
  // The picture has to be read before its file is removed. From here on, opening the file again
  // could only fail.
  stage.Show();
  std::remove(path.c_str());
  ASSERT_TRUE(stage.clips->GetClipInfo(id, &info));
  // Only x and the width change, so the box keeps its place at y = 4 and the picture's height of
  // 6.
  info.x = 20;
  info.width = 30;
  stage.clips->SetClipInfo(id, &info);
  EXPECT_EQ(FindDrawn(stage.Show().get()), QRect(20, 4, 30, 6));
}

TEST(Compositor, AnUnknownClipDoesNothingAndABadFileSaysWhy) {
  const Stage stage;
  tagClipInfo info;
  EXPECT_EQ(stage.clips->AddClip("/nowhere/logo.png", &info), -1);
  EXPECT_NE(GetKavroException()->GetExceptionCode(), 0);
  // A file that exists and can be read but has sound only, so the reason has to be the lack of
  // pictures.
  const std::string song = stage.folder.filePath("song.wav").toStdString();
  ASSERT_EQ(std::system(("ffmpeg -v error -f lavfi -i sine=d=1 " + song).c_str()), 0);
  EXPECT_EQ(stage.clips->AddClip(song.c_str(), &info), -1);
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("no pictures"));
  // Both AddClip calls failed, so no id is in use. The calls without a result have only to return.
  for (const int id : {-1, 7}) {
    stage.clips->RemoveClip(id);
    stage.clips->RefreshClip(id);
    EXPECT_FALSE(stage.clips->SetClipInfo(id, &info));
    EXPECT_EQ(stage.clips->GetClipSource(id), nullptr);
  }
  EXPECT_EQ(FindDrawn(stage.Show().get()), QRect());
}

TEST(Compositor, DrawsIntoACopyWhenTheFrameMustNotChange) {
  const Stage stage;
  const tagClipInfo info = At(4, 4);
  stage.clips->AddClip(stage.Plain(white).c_str(), &info);
  const Frame frame = Paint(pfBGRA, 64, 48, [](int, int) { return ground; });
  // The filter then has to hand back another frame. The first check shows that the input stayed as
  // it was, the second that the clip is in the result.
  frame->SetCanBeModified(false);
  IRawVideoFrame* result = stage.filter->ProcessFrame(nullptr, 0, frame.get());
  ASSERT_TRUE(result);
  EXPECT_EQ(FindDrawn(frame.get()), QRect());
  EXPECT_EQ(FindDrawn(result), QRect(4, 4, 10, 6));
}

TEST(Compositor, ClipsHaveEffectsOfTheirOwn) {
  const Stage stage;
  const tagClipInfo info = At(4, 4);
  const int id = stage.clips->AddClip(stage.Plain(red).c_str(), &info);
  auto* effects = static_cast<IAVCompositeClipEffect*>(stage.filter->GetInterface("IAVCompositeClipEffect"));
  // Runs from 1000 for 500 ms, so 900 and 1600 show the clip's own red. In between each channel c
  // becomes 255 - c: {220, 30, 30} turns into {35, 225, 225}. The effect belongs to the clip's id,
  // which both interfaces of the filter share.
  const int effect = effects->AddEffect(id, "invert", 1000, 500);
  ASSERT_TRUE(effects->GetEffect(id, effect));
  EXPECT_EQ(effects->AddEffect(id, "no such effect", 0, -1), -1);
  EXPECT_EQ(effects->GetEffect(id, 5), nullptr);
  for (const auto& [ms, expected] : {std::pair{900, red}, {1200, Colour{35, 225, 225}}, {1600, red}})
    EXPECT_LE(ColourAt(stage.Show(ms).get(), 8, 7).DistanceTo(expected), 3) << ms;
}

// Every tenth of a second of the film has a grey of its own; its sound is longer than its pictures.
TEST(Compositor, AFilmFollowsTheTimeLoopsOrHoldsItsLastPicture) {
  const Stage stage;
  const std::string film = stage.folder.filePath("film.mkv").toStdString();
  // Twenty pictures with a luma of 30 + N * 10, so 30 to 220. FFV1 is lossless and keeps these
  // steps exact. The sound lasts 2.4 s against 2 s of pictures, and the longer of the two sets the
  // length of a loop.
  ASSERT_EQ(std::system(("ffmpeg -v error -f lavfi -i "
                         "'color=black:s=16x16:r=10:d=2,format=yuv420p,geq=lum=30+N*10:cb=128:cr=128' "
                         "-f lavfi -i 'sine=d=2.4' -c:v ffv1 -c:a pcm_s16le " +
                         film)
                            .c_str()),
            0);
  const struct {
    int start, offset, loop;
    // The order counts, since one clip shows the whole list: going back after 9000 makes it return
    // from its end. With a loop, 2600 is 200 ms into the second round, so picture 2, and 5310 - 2
    // * 2400 = 510 gives picture 5.
    std::vector<std::pair<int, int>> pictures;  // ms, number of the picture
  } cases[] = {
      {0, 0, 0, {{0, 0}, {40, 0}, {120, 1}, {560, 5}, {1950, 19}, {2300, 19}, {9000, 19}, {250, 2}}},
      {0, 0, 0, {{9000, 19}, {300, 3}}},
      {1000, 0, 0, {{1000, 0}, {1450, 4}}},
      {0, 700, 0, {{0, 7}, {400, 11}}},
      {0, 0, 1, {{1950, 19}, {2450, 0}, {2600, 2}, {24000, 0}}},
      // Later rounds come from memory where the first was shown, and from the film where it wasn't.
      {0,
       0,
       1,
       {{500, 5}, {540, 5}, {1500, 15}, {2910, 5}, {3950, 15}, {3020, 6}, {5310, 5}, {3030, 6}, {640, 6}}},
  };
  for (const auto& c : cases) {
    tagClipInfo info = At(0, 0);
    info.start = c.start;
    info.watermark_item_offset = c.offset;
    info.loop = c.loop;
    const int id = stage.clips->AddClip(film.c_str(), &info);
    ASSERT_GE(id, 0) << GetKavroException()->GetExceptionMsg();
    for (const auto& [ms, number] : c.pictures) {
      const Frame frame = stage.Show(ms, pfYUV420P);
      // Undoes the luma formula: a sample of 80 is picture 5. The tolerance of 0.3 is three steps
      // of luma, well under the ten between neighbours.
      EXPECT_NEAR((*SampleAt(frame.get(), 0, 8, 8) - 30) / 10.0, number, 0.3) << ms << " loop " << c.loop;
    }
    // The Stage serves all cases, so an old clip would still be drawn in the next one.
    stage.clips->RemoveClip(id);
  }
}

TEST(Compositor, AShortLoopIsReadOnceAndStillFollowsItsBox) {
  const Stage stage;
  const std::string film = stage.folder.filePath("film.mkv").toStdString();
  ASSERT_EQ(
      std::system(("ffmpeg -v error -f lavfi -i color=white:s=16x16:r=25:d=1 -c:v ffv1 " + film).c_str()), 0);
  tagClipInfo info = At(0, 0);
  info.loop = 1;
  const int id = stage.clips->AddClip(film.c_str(), &info);
  // Two rounds of 25 pictures, 40 ms apart. The last picture is at 960, and the source still
  // stands there after the second round because that one came from memory.
  for (int ms = 0; ms < 2000; ms += 40) stage.Show(ms);
  EXPECT_EQ(stage.clips->GetClipSource(id)->GetCurTime(), 960);
  stage.Show(2000);
  EXPECT_EQ(stage.clips->GetClipSource(id)->GetCurTime(), 960) << "read again";
  // Pictures that are kept in memory have to be stretched to the new box too, not shown in the
  // size they were kept in.
  info.width = info.height = 30;
  stage.clips->SetClipInfo(id, &info);
  EXPECT_EQ(FindDrawn(stage.Show(2040).get()), QRect(0, 0, 30, 30));
}

TEST(Compositor, OnlyForWhoWatchesAStandInTakesThePlaceOfAFilmThatIsLate) {
  const Stage stage;
  // A white timeline that can't be read before somebody has written a mask into a pipe.
  const std::string pipe = stage.folder.filePath("pipe.png").toStdString(), plain = stage.Plain(white),
                    path = stage.folder.filePath("late.qvl").toStdString();
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  // Opening a pipe for writing blocks until somebody opens it for reading, so this returns only
  // once the timeline has asked for its mask.
  const auto letIn = [&] { std::ofstream(pipe) << std::ifstream(plain).rdbuf(); };
  const Owned<IAVImporter> importer(Manager().CreateImporterByName("Tesselin"));
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  timeline->InsertItem(0, plain.c_str(), "ImageImporter", 0, 9000, 0, 0);
  tagClipInfo masked;
  std::strcpy(masked.any_shape_watermark_mask_path, pipe.c_str());
  timeline->InsertItemWaterMark(0, 0, plain.c_str(), "", &masked);
  ASSERT_TRUE(timeline->SaveToFile(path.c_str()));
  const std::string url = path + "?" + standInParam + "=" + stage.Plain(red);
  const tagClipInfo info = At(0, 0);
  const auto shows = [&](int ms, Colour colour) {
    return ColourAt(stage.Show(ms).get(), 4, 2).DistanceTo(colour) < 20;
  };

  int id = stage.clips->AddClip(url.c_str(), &info);
  auto later = std::async(std::launch::async, [&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    letIn();
  });
  EXPECT_TRUE(shows(0, white));
  later.get();
  // Otherwise this clip, white by now, would lie in the same place as the next one.
  stage.clips->RemoveClip(id);

  stage.filter->SetParameter("live", "1");
  id = stage.clips->AddClip(url.c_str(), &info);
  EXPECT_TRUE(shows(0, red));
  EXPECT_TRUE(shows(2000, red));
  letIn();
  // Asks for the same time again and again, for at least a minute if need be. The film starts its
  // clock at the 3000 at which it first appears, so 3400 is 400 ms into it.
  for (int i = 0; i < 6000 && !shows(3000, white); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_TRUE(shows(3400, white));
  EXPECT_EQ(stage.clips->GetClipSource(id)->GetCurTime(), 400) << "it plays from its beginning";
}

TEST(Compositor, ATimelineThatLiesOverItselfFailsInsteadOfOpeningForEver) {
  const Stage stage;
  const std::string path = stage.folder.filePath("itself.qvl").toStdString();
  const Owned<IAVImporter> importer(Manager().CreateImporterByName("Tesselin"));
  ASSERT_TRUE(importer);
  auto* timeline = static_cast<ISimpleEditTimeLine*>(importer->GetInterface(ISimpleEditTimeLineName));
  timeline->InsertItem(0, stage.Plain(white).c_str(), "ImageImporter", 0, 1000, 0, 0);
  const tagClipInfo info;
  // Two copies of itself, so each level would open twice as many timelines as the one above: 2, 4,
  // 8 and so on. The limit must end that quickly as well as at all.
  for (int i = 0; i < 2; ++i) timeline->InsertItemWaterMark(0, 0, path.c_str(), "", &info);
  ASSERT_TRUE(timeline->SaveToFile(path.c_str()));

  const Owned<IAVSource> source(
      Manager().CreateSource(path.c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  // Either step may notice the nesting: a missing source and a failed read are both accepted, as
  // long as the message gives the reason.
  EXPECT_FALSE(source && source->ReadFrame(&audio, &video, nullptr, dtEither));
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("nested too deeply"));
}
