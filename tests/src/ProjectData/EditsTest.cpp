/*
 * Checks that the edits of a film look alike in its thumbnail and in what the disc plays, and that
 * crops, trims, borders and sound stay within their rules. OnDisc and Thumbnail are the two ways
 * to a picture: the first writes the film's qvl file and reads it back through an importer, the
 * second lets the grabber draw the film directly. The tests import clips into a Project, change
 * the film it holds and compare the pictures or the loudness that come out. Both helpers read the
 * film as it is at the time of the call, so an edit has to come first.
 */
#include "ProjectData/CRZVideoItemPicGrapper.h"
#include "ProjectData/DiscFrame.h"
#include "src/Project.h"

namespace {

// What the disc shows of the project's film, without the black borders.
QImage OnDisc(Project& project, bool wide) {
  CRZVideoItem* film = project.Film();
  // The file is written anew for each call, so it holds the latest edits. The same shape has to go
  // to BordersForDisc below, or the cut would not match the borders in the picture.
  film->UpdateQvlFile(true, wide);
  const Owned<AVBased::IAVImporter> importer(
      Manager()->CreateImporterByFile(film->GetQvlFilePath().toUtf8()));
  EXPECT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
  const Owned<AVBased::IAVSource> source(importer->CreateRawSource(0, 0, -1));
  const QImage picture = PictureOf(source.get(), 0);
  const RZVideoEdits edits = film->GetEdits();
  const RZBorders borders = BordersForDisc(edits.crop, 1, edits.zoom, wide);
  // The counts become int before the minus, so that right and bottom move inwards by a negative
  // number instead of a huge unsigned one.
  return picture.copy(picture.rect().adjusted(borders.horizontal, borders.vertical, -int(borders.horizontal),
                                              -int(borders.vertical)));
}

QImage Thumbnail(const Project& project) {
  CRZVideoItem* film = project.Film();
  CRZVideoItemPicGrapper grabber(Manager(), film);
  // Each kind of edit is switched on by itself. One left out would be missing in the thumbnail
  // while the disc shows it.
  grabber.SetEnableEffect(true);
  grabber.SetEnableImgWatermark(true);
  grabber.SetEnableTextWatermark(true);
  grabber.SetEnableCrop(true);
  const QString path = project.folder.filePath("thumbnail.png");
  EXPECT_TRUE(
      grabber.GrapPic(path.toStdString(), e_PNG, film->GetPixelWidth(), film->GetPixelHeight(), false, false))
      << GetKavroException()->GetExceptionMsg();
  // The picture is read into memory here, so the next call may overwrite the same file without
  // changing this result.
  return QImage(path);
}

TEST(Edits, ShowInThumbnailAndOnDiscInTheSamePlace) {
  Project project;
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = project.Film();
  const QString mark = project.folder.filePath("mark.png");
  QImage white(8, 8, QImage::Format_RGB32);
  white.fill(Qt::white);
  SavePicture(white, mark);
  const auto markAt = [&](short x, short y) {
    film->SetEnableImgWatermark(true);
    film->SetImgWatermarkFullPath(mark);
    film->SetImgWatermarkX(x);
    film->SetImgWatermarkY(y);
  };
  const struct {
    const char* name;
    // The edits are stored as functions and run later, one in each round, after the film has been
    // put back.
    std::function<void()> edit;
  } cases[] = {
      {"trim", [&] { film->SetTrimStartPoint(1.5); }},
      {"crop", [&] { film->SetCrop(40, 20, 200, 180); }},
      {"mirror", [&] { film->SetMirror(true); }},
      {"flip", [&] { film->SetVerReverse(true); }},
      {"brightness", [&] { film->SetBrightness(40); }},
      {"contrast", [&] { film->SetContrast(-60); }},
      {"saturation", [&] { film->SetSaturation(-80); }},
      {"blur", [&] { film->SetEffectType(e_GaussBlur); }},
      {"sharpen", [&] { film->SetEffectType(e_LaplacianSharpen); }},
      {"gray", [&] { film->SetEffectType(e_Gray); }},
      {"flip colour", [&] { film->SetEffectType(e_FlipColor); }},
      {"invert", [&] { film->SetEffectType(e_Invert); }},
      {"aged film", [&] { film->SetEffectType(e_AgedFilm); }},
      {"image", [&] { markAt(100, 30); }},
      {"image on a crop that is mirrored and flipped",
       [&] {
         film->SetCrop(0, 0, 160, 120);
         film->SetMirror(true);
         film->SetVerReverse(true);
         markAt(10, 20);
       }},
      {"text",
       [&] {
         film->SetEnableTextWatermark(true);
         // The angle brackets would read as a tag wherever the text went into markup without being
         // escaped.
         film->SetTextWatermarkText("Summer <1>");
         film->SetTextWatermarkX(60);
         film->SetTextWatermarkY(90);
         film->SetFontColor(QColor(255, 0, 0, 128));
       }},
      {"text on a crop",
       [&] {
         film->SetCrop(100, 80, 300, 200);
         film->SetEnableTextWatermark(true);
         film->SetTextWatermarkX(10);
       }},
  };
  // Taken before the first edit, as it is the state to which each round returns.
  const RZVideoEdits untouched = film->GetEdits();
  const QImage plain = Thumbnail(project);
  for (const auto& [name, edit] : cases) {
    // Without this the edits would pile up, and a later case could pass because of an earlier one.
    film->SetEdits(untouched);
    edit();
    const QImage thumbnail = Thumbnail(project);
    // An edit ignored by thumbnail and disc alike would pass the comparison below, so it first has
    // to show at all.
    EXPECT_GT(Difference(thumbnail, plain), 0.4) << name << " changes nothing";
    for (const bool wide : {false, true})
      EXPECT_LT(Difference(thumbnail, OnDisc(project, wide)), 0.7) << name << (wide ? ", 16:9" : ", 4:3");
  }
}

// Letters for another film: white everywhere, and most of it transparent.
TEST(Edits, OfATransparentFilmShowItOnBlackButAsAWatermarkOnTheFilm) {
  // The second input becomes the alpha of the first: its white box makes the left 100 of 321
  // columns opaque, and the black rest makes the others transparent. The odd size means that
  // colour planes of half the width have to round up, to 161 columns.
  const std::string inAlpha =
      "-f lavfi -i color=white:s=321x241:d=0.2 -f lavfi -i "
      "color=black:s=321x241:d=0.2,drawbox=w=100:c=white:t=fill "
      "-filter_complex [0][1]alphamerge ";
  const QString letters = Clip("letters.mov", (inAlpha + "-pix_fmt yuva444p10le -c:v prores_ks").c_str());
  // Column 20 lies in the opaque part and column 300 in the transparent one.
  const auto greys = [](const QImage& picture) {
    return std::pair(qGray(picture.pixel(20, 100)), qGray(picture.pixel(300, 100)));
  };
  // With 255 and 0 this accepts at least 251 on the left and at most 4 on the right, which leaves
  // room for lossy codecs.
  const auto near = [](int light, int dark) {
    return testing::Pair(testing::Ge(light - 4), testing::Le(dark + 4));
  };
  // The VP8 encoder refuses transparency while alternate reference frames are on, hence the extra
  // option for it.
  for (const auto& [name, codec] :
       {std::pair("8.webm", "libvpx -auto-alt-ref 0"), {"9.webm", "libvpx-vp9"}}) {
    Project project;
    const std::string arguments = inAlpha + "-pix_fmt yuva420p -c:v " + codec;
    ASSERT_EQ(project.Import({Clip(name, arguments.c_str())}), QStringList());
    EXPECT_THAT(greys(Thumbnail(project)), near(255, 0)) << codec;
  }
  Project project;
  ASSERT_EQ(project.Import({letters}), QStringList());
  EXPECT_THAT(greys(Thumbnail(project)), near(255, 0));
  EXPECT_THAT(greys(OnDisc(project, false)), near(255, 0));
  // In a row picture 640 wide the opaque part would end near column 199, so column 600 must show
  // the black ground.
  EXPECT_EQ(qGray(QImage(project.Film()->GetThumbnailPicPath()).pixel(600, 200)), 0) << "in its row";

  ASSERT_EQ(project.Import({Clip("blue.mp4", "-f lavfi -i color=blue:s=320x240:d=0.2")}), QStringList());
  CRZVideoItem* film = project.Film(1);
  film->SetEnableImgWatermark(true);
  film->SetImgWatermarkFullPath(letters);
  // Stretched to the size of the blue film, the letters cover all of it, with the opaque part on
  // the left.
  film->SetImgWatermarkWidth(320);
  film->SetImgWatermarkHeight(240);
  film->UpdateThumbnail();
  const QImage marked(film->GetThumbnailPicPath());
  // White and blue both have full blue, so it is red that tells whether the letters or the film
  // show.
  EXPECT_GT(marked.pixelColor(40, 200).red(), 250);
  EXPECT_LT(marked.pixelColor(600, 200).red(), 10);
  EXPECT_GT(marked.pixelColor(600, 200).blue(), 240);
}

TEST(Edits, In3DPartWhatIsNearIntoRedAndCyan) {
  // White fills the left 200 columns and black the right 200, which puts a single edge at column
  // 200.
  const auto source =
      OpenSource(MakeClip("edge.png", "-f lavfi -i color=white:size=200x100,pad=400:100 -frames:v 1"));
  CEffectsProc effects(Manager());
  effects.setEnable3DEffect(true);
  effects.set3DEffectDepth(100);
  // Follows the setters, so that what it builds has the new depth.
  effects.rebuild3DEffectProc();
  AVBased::IRawVideoFrame* frame = ReadPictureAt(source.get(), 0);
  ASSERT_TRUE(effects.ProcFrame(frame));
  const QTemporaryDir folder;
  // ProcFrame changes the frame in place, so this saves the result. The columns checked below
  // count on the frame's own width of 400.
  CRZAVBaseGrapPic(frame).grapPicAndSaveTo(folder.filePath("deep.png").toUtf8(), e_PNG, -1, -1);
  const QImage deep(folder.filePath("deep.png"));
  // The bottom of the picture counts as near and the top as far. Near row 97 red reaches past the
  // edge to column 203 and green already ends before column 197, while in row 2 red has not moved
  // that far.
  EXPECT_LT(deep.pixelColor(203, 2).red(), 40);
  EXPECT_GT(deep.pixelColor(203, 97).red(), 200);
  EXPECT_LT(deep.pixelColor(197, 97).green(), 40);

  effects.set3DEffectType(0);
  EXPECT_FALSE(effects.ProcFrame(frame));
}

TEST(Edits, StayWithinTheFilm) {
  Project project;
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = project.Film();
  EXPECT_EQ(film->GetCrop(), (rect_t{0, 0, 320, 240}));
  const struct {
    rect_t wanted, kept;
  } crops[] = {
      {{-5, 10, 400, 200}, {0, 10, 320, 200}},
      {{100, 0, 110, 240}, {0, 10, 320, 200}},  // too narrow: as before
      {{310, 0, 315, 240}, {275, 0, 315, 240}},
      {{5, 0, 20, 240}, {5, 0, 40, 240}},
      {{30, 0, 38, 240}, {8, 0, 40, 240}},
  };
  for (const auto& [wanted, kept] : crops) {
    film->SetCrop(wanted);
    const rect_t crop = film->GetCrop();
    EXPECT_EQ(crop.left, kept.left);
    EXPECT_EQ(crop.right, kept.right);
    // The refused case is measured against the crop before it, so each round ends with a known
    // one.
    film->SetCrop({0, 10, 320, 200});
  }

  film->SetTrimEndPoint(99);
  EXPECT_EQ(film->GetTrimEndPoint(), film->GetDuration());
  film->SetTrimEndPoint(2);
  film->SetTrimStartPoint(2.5);
  // The start stops at the end point, so a span of no length is allowed.
  EXPECT_EQ(film->GetTrimStartPoint(), 2);
  film->SetTrimStartPoint(-1);
  EXPECT_EQ(film->GetTrimStartPoint(), 0);
}

TEST(Edits, FitTheFilmIntoTheDiscsFrame) {
  const struct {
    float width, height;
    // The factor for the height: 576 lines at 405 / 576 count as 405, and 720 x 405 is exactly
    // 16:9, so no border is needed.
    double squeeze;
    RZFrameCropZoomType zoom;
    bool wide;
    unsigned horizontal, vertical;
  } cases[] = {
      {640, 480, 1, e_ZoomKeep, false, 0, 0},         {1920, 1080, 1, e_ZoomKeep, false, 0, 180},
      {1920, 1080, 1, e_ZoomKeep, true, 0, 0},        {640, 480, 1, e_ZoomKeep, true, 108, 0},
      {720, 576, 405. / 576, e_ZoomKeep, true, 0, 0}, {1080, 1920, 1, e_ZoomKeep, false, 740, 0},
      {640, 480, 1, e_Zoom16x9, false, 0, 80},        {640, 480, 1, e_ZoomFull, true, 0, 0},
  };
  for (const auto& c : cases) {
    // Borders are counted in pixels of the film, for one side. A film of 1920 x 1080 needs 1440
    // lines to be 4:3, and half of the missing 360 is 180. With e_Zoom16x9 a 640 x 480 film is
    // shown as 16:9 and takes 3/4 of the height of a 4:3 frame: 480 / 0.75 = 640, which leaves 80
    // above and below.
    const RZBorders borders = BordersForDisc({0, 0, c.width, c.height}, c.squeeze, c.zoom, c.wide);
    EXPECT_EQ(borders.horizontal, c.horizontal) << c.width << " " << c.zoom << " " << c.wide;
    EXPECT_EQ(borders.vertical, c.vertical) << c.width << " " << c.zoom << " " << c.wide;
  }
}

TEST(Edits, AreHeardOnDisc) {
  Project project;
  // The maps keep both sounds, a tone and silence; by default ffmpeg would take only one audio
  // stream.
  ASSERT_EQ(project.Import(
                {Clip("two-tones.mkv",
                      "-f lavfi -i testsrc2=size=320x240:rate=25:duration=3 -f lavfi -i sine=duration=3 "
                      "-f lavfi -i anullsrc=duration=3 -map 0 -map 1 -map 2 -c:v libx264 -preset ultrafast "
                      "-pix_fmt yuv420p -c:a aac")}),
            QStringList());
  CRZVideoItem* film = project.Film();
  CRZTitleItem* title = project.Title();
  title->SwitchSourceMode(e_DVDFrame);
  // The source is rebuilt for each measurement, so that it has the edits made since the last one.
  const auto loudness = [&](unsigned from, unsigned to) {
    EXPECT_TRUE(title->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    return Loudness(title->GetAVSourse(), from, to);
  };
  const double normal = loudness(500, 2500);
  EXPECT_GT(normal, 0.05);
  film->SetVolume(0.25);
  EXPECT_NEAR(loudness(500, 2500), normal / 4, normal / 50);
  film->SetVolume(1);

  film->SetEnableAudioReplace(true);
  EXPECT_NEAR(loudness(500, 2500), normal, normal / 50) << "without a file, its own sound stays";
  // The new sound lasts 1 s, so anything heard from 1500 ms on must come from a repeat.
  film->SetAudioReplaceFullPath(Clip("second.wav", "-f lavfi -i sine=duration=1,volume=0.5"));
  EXPECT_NEAR(loudness(1500, 2500), normal / 2, normal / 20) << "looped";
  film->SetAudioReplaceLoop(false);
  EXPECT_EQ(loudness(1500, 2500), 0);
  film->SetEnableAudioReplace(false);

  // The choice is made on a copy, which the caller owns, and the manager then carries it over to
  // the film. Audio streams count from 0, so 1 is the silent one.
  const std::unique_ptr<CRZVideoItem> chosen(film->Clone());
  ASSERT_EQ(chosen->GetStreamCount(AVBased::stAudio), 2);
  EXPECT_TRUE(chosen->SetCurStreamIndex(AVBased::stAudio, 1));
  project.manager.slot_changeVideoSourceStream(film, chosen.get());
  EXPECT_LT(loudness(500, 2500), 0.001);
}

}  // namespace
