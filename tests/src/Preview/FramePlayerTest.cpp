/*
 * Plays generated clips in a real view and compares what is seen and heard with what the title
 * renders for the disc. A project imports the clips and owns the films, and the view is given a
 * film or a whole title as its source. Pictures and states arrive through the event loop, so the
 * tests poll with qWaitFor instead of reading once. The title is switched to e_DVDFrame for the
 * disc's version, which serves as the reference.
 */
#include <QBackingStore>
#include <functional>

#include "Preview/PictureLayout.h"
#include "platform/player/SoundDevice.h"
#include "src/Preview/PlayerView.h"

namespace {

TEST(PictureLayout, FollowsZoomAndCrop) {
  CRZVideoItem film;
  IRZPlaySourceItem* item = &film;
  const QSize pal(720, 576);
  // Places are left, top, right, bottom. Keep uses the shape of the source: 450 * 720 / 576 is
  // 562.5 wide, centred from 118.75 to 681.25 and expected as 119 to 681. In 400 by 300 a 16:9
  // picture is 225 high, which leaves 37.5 above and below.
  const struct {
    QSize view;
    RZFrameCropZoomType zoom;
    rect_t place;
  } cases[] = {
      {{800, 450}, e_ZoomKeep, {119, 0, 681, 450}},    {{800, 450}, e_Zoom16x9, {0, 0, 800, 450}},
      {{800, 450}, e_Zoom4x3, {100, 0, 700, 450}},     {{300, 450}, e_ZoomFull, {0, 0, 300, 450}},
      {{400, 300}, e_Zoom16x9, {0, 37.5, 400, 262.5}},
  };
  for (const auto& [view, zoom, place] : cases) {
    film.SetFrameZoomType(zoom);
    EXPECT_EQ(LayOutPicture(view, pal, item, false), place) << zoom;
    // With the last argument true the zoom of the item has no say: the place is the same as with
    // no item.
    EXPECT_EQ(LayOutPicture(view, pal, item, true), LayOutPicture(view, pal, nullptr, false));
  }
  // A picture without a size has no shape to keep, so it gets the whole view.
  EXPECT_EQ(LayOutPicture({320, 240}, {}, item, false), (rect_t{0, 0, 320, 240}));
}

TEST(FramePlayer, IsInTheStateThatCallsLeaveItIn) {
  Project project;
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = project.Film();
  PlayerView shown({400, 300});
  VRZFramePlayer& view = shown.view;
  EXPECT_EQ(view.GetPlayerRunState(), e_RunClosed);
  // The chain stops at the first true, so the five calls are reached only as long as each one
  // before has failed.
  EXPECT_FALSE(view.Play() || view.Pause() || view.Stop() || view.Seek(0) || view.NextFrame());
  ASSERT_TRUE(view.SetSourceItem(film));
  EXPECT_EQ(view.GetPlayerRunState(), e_RunStopped);
  EXPECT_NEAR(view.GetDuration().ToSeconds(), 3, 0.1);
  std::string path = project.folder.filePath("shot.png").toStdString();
  // Having a source is not enough for a snapshot: no picture has been played or sought yet.
  EXPECT_FALSE(view.Snapshot(-1, -1, e_PNG, path));
  EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "Fail to get player video buffer");

  EXPECT_TRUE(view.Play());
  EXPECT_EQ(view.GetPlayerRunState(), e_RunPlaying);
  // The player counts in milliseconds, while GetDuration above is read in seconds.
  EXPECT_TRUE(QTest::qWaitFor([&] { return view.GetIPlayerCurTime() > 200; }, 30000));
  EXPECT_TRUE(view.SetSourceItem(film));  // nothing changed: it goes on
  EXPECT_EQ(view.GetPlayerRunState(), e_RunPlaying);
  // A seek in the middle of playing leaves the player paused, exactly at the time asked for.
  EXPECT_TRUE(view.Seek(1000));
  EXPECT_EQ(view.GetPlayerRunState(), e_RunPaused);
  EXPECT_EQ(view.GetIPlayerCurTime(), 1000u);
  EXPECT_TRUE(view.Snapshot(-1, -1, e_PNG, path));
  // The reference is decoded straight from the file at the same time. A small difference is
  // allowed, as the two pictures take different ways to RGB.
  EXPECT_LT(Difference(QImage(path.c_str()),
                       PictureOf(OpenSource(film->GetSrcFileFullPath().toStdString()).get(), 1000)),
            3);
  EXPECT_TRUE(view.Stop());
  // A step is allowed from the stopped state. It ends paused at 40 ms, one picture on at 25 a
  // second, and not at 0.
  EXPECT_TRUE(view.NextFrame());
  EXPECT_EQ(view.GetPlayerRunState(), e_RunPaused);
  EXPECT_EQ(view.GetIPlayerCurTime(), 40u);
  view.Close();
  EXPECT_TRUE(view.IsPlayerClose());
  // Close refuses a seek but keeps the source, which is why Play can open it again without another
  // SetSourceItem.
  EXPECT_FALSE(view.Seek(0));
  EXPECT_TRUE(view.Play());  // and from the start again
  EXPECT_EQ(view.GetPlayerRunState(), e_RunPlaying);

  CRZVideoItem lost;
  lost.SetAVManager(Manager());
  lost.SetSrcFileFullPath("/nowhere.mp4");
  // A file that cannot be opened does not make SetSourceItem fail; the media flag of the inner
  // player tells it.
  EXPECT_TRUE(view.SetSourceItem(&lost));
  EXPECT_FALSE(view.GetVideoPlayer()->GetMediaEnabled());
  EXPECT_TRUE(view.SetSourceItem(nullptr));
  EXPECT_TRUE(view.IsSourceItemEmpty());
}

// A window that was busy for a moment has old pictures waiting when the next film comes.
TEST(FramePlayer, ShowsNoPictureOfWhatNoLongerPlays) {
  Project project;
  // Red for the first 0.2 s and green for the rest of its 9 s. Green therefore proves that the
  // film has been playing, and red that it is back at its beginning.
  const QString film =
      Clip("turns-green.mp4",
           "-f lavfi -i \"color=red:s=320x240:r=25:d=9,drawbox=w=320:h=240:color=lime:t=fill:"
           "enable='gte(t,0.2)'\" -c:v libx264 -preset ultrafast -pix_fmt yuv420p");
  ASSERT_EQ(project.Import({film}), QStringList());
  ASSERT_EQ(project.Import({PlainFilm("blue.mp4", "blue", "320x240")}), QStringList());
  PlayerView shown({320, 240});
  VRZFramePlayer& view = shown.view;
  const auto shows = [&](const QColor& colour) {  // a grab would paint the view anew
    // The cast gives null when the window is not painted into a QImage, and then no colour
    // matches.
    const auto* window = dynamic_cast<QImage*>(view.backingStore()->paintDevice());
    return window && Near(window->pixelColor(160, 120), colour);
  };
  const auto becomes = [&](const QColor& colour) {
    return QTest::qWaitFor([&] { return shows(colour); }, 20000);
  };
  // Each way of leaving has its own next colour: the other film is blue, no source is black, and a
  // stopped film goes back to its red start.
  for (const auto& [leave, next] : std::initializer_list<std::pair<std::function<void()>, QColor>>{
           {[&] { view.SetSourceItem(project.Film(1)); }, Qt::blue},
           {[&] { view.SetSourceItem(nullptr); }, Qt::black},
           {[&] { view.Stop(); }, Qt::red}}) {
    view.SetSourceItem(project.Film(0));
    view.Play();
    ASSERT_TRUE(becomes(Qt::green));
    // A real sleep, not qWait: the event loop must stand still while the film plays on, so that
    // green pictures can be waiting when the source changes.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    leave();
    EXPECT_TRUE(becomes(next)) << next.name().toStdString();
  }

  view.Play();
  ASSERT_TRUE(becomes(Qt::green));
  // The same change behind a hidden window. What was painted before hiding must not come up with
  // the first events after show(), whatever else is there by then.
  view.hide();
  view.SetSourceItem(project.Film(1));
  view.Play();
  view.show();
  QApplication::processEvents();
  EXPECT_FALSE(shows(Qt::green));
}

// Crop, flips, effect, picture and text over it: the same as on the disc.
TEST(FramePlayer, ShowsWhatTheDiscWillShow) {
  Project project;
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = project.Film();
  const QString logo = project.folder.filePath("logo.png");
  QImage red(40, 30, QImage::Format_RGB32);
  red.fill(Qt::red);
  red.save(logo);
  // GetEdits gives a set to change; the film takes it over with SetEdits.
  RZVideoEdits edits = film->GetEdits();
  edits.crop = {40, 20, 280, 200};
  edits.mirror = edits.imageOn = edits.textOn = true;
  edits.brightness = 25;
  edits.imagePath = logo;
  edits.imageX = 20;
  edits.imageY = 10;
  edits.imageWidth = 80;
  edits.imageHeight = 60;
  edits.textX = 40;
  edits.textY = 100;
  film->SetEdits(edits);
  // The mode comes first, since UpdateAVSource builds the source that PictureOf reads. The picture
  // is a copy, so the source can be freed before the view is made.
  project.Title()->SwitchSourceMode(e_DVDFrame);
  ASSERT_TRUE(project.Title()->UpdateAVSource());
  const QImage disc = PictureOf(project.Title()->GetAVSourse(), 1000);
  project.Title()->FreeAVSource();

  // Twice the disc's size, so the view has to scale and the reference is scaled smoothly to match.
  PlayerView shown(disc.size() * 2);
  ASSERT_TRUE(shown.view.SetSourceItem(film));
  shown.view.Seek(1000);
  const QImage expected = disc.scaled(disc.size() * 2, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                              .convertToFormat(QImage::Format_RGB32);
  // Starts far above the limit, so that a wait that fails prints the last difference measured.
  double difference = 1000;
  EXPECT_TRUE(
      QTest::qWaitFor([&] { return (difference = Difference(shown.Picture(), expected)) < 4; }, 30000))
      << difference;
  edits.effect = e_Invert;  // shows at the next paint
  film->SetEdits(edits);
  shown.view.update();
  // The reference is still the picture without the effect, so now a large difference is the proof.
  EXPECT_TRUE(QTest::qWaitFor([&] { return Difference(shown.Picture(), expected) > 40; }, 30000));
}

// At a cut the reader is ahead of what is shown: each film still gets its own effect and its own shape.
TEST(FramePlayer, KeepsTheEditsOfEachFilmAtACut) {
  Project project;
  ASSERT_EQ(project.Import({PlainFilm("a.mp4", "red", "320x240")}), QStringList());
  ASSERT_EQ(project.Import({PlainFilm("b.mp4", "blue", "120x240")}), QStringList());
  // Blue inverted is yellow. If the effect came too early the red film would turn cyan, and if it
  // came too late the second film would show blue.
  project.Film(1)->SetEffectType(e_Invert);
  PlayerView shown({320, 240});
  ASSERT_TRUE(shown.view.SetSourceItem(project.Title()));
  shown.view.Play();
  int first = 0, second = 0;
  EXPECT_TRUE(QTest::qWaitFor(
      [&] {
        const QImage picture = shown.Picture();
        // The second film is 120 wide in a view of 320, so it covers 100 to 220: 160 lies inside
        // it and 20 on the black bar. The first film covers both points.
        const QColor middle = picture.pixelColor(160, 120), side = picture.pixelColor(20, 120);
        if (Near(middle, Qt::red)) {
          ++first;
          EXPECT_TRUE(Near(side, Qt::red)) << side.name().toStdString();
        } else if (!Near(middle, Qt::black) || second) {
          // Black in the middle is passed over until the second film has been seen, as the view
          // may have no picture yet. After that it counts as a wrong colour.
          ++second;
          EXPECT_TRUE(Near(middle, Qt::yellow)) << middle.name().toStdString();
          EXPECT_TRUE(Near(side, Qt::black)) << side.name().toStdString();
        }
        return shown.view.Eof();
      },
      20000));
  // The checks above sit in a polled lambda, so these counts make sure that both films were really
  // looked at.
  EXPECT_GT(first, 3);
  EXPECT_GT(second, 3);
  shown.view.Stop();  // and the thumbnail has the first film's shape
  shown.view.update();
  EXPECT_TRUE(QTest::qWaitFor([&] { return Near(shown.Picture().pixelColor(20, 120), Qt::red); }, 30000));
}

TEST(FramePlayer, SoundsEachFilmOfATitleAsTheDiscWill) {
  // Made before the view, so that it is there when the player starts to sound.
  const SoundDevice device;
  const char* noise =
      "-f lavfi -i color=s=64x48:d=1 -f lavfi -i anoisesrc=c=pink:r=44100:d=1 -ac 2 -c:a pcm_s16le";
  Project project;
  ASSERT_EQ(project.Import({Clip("first.mkv", noise), Clip("second.mkv", "-f lavfi -i color=s=64x48:d=1")}),
            QStringList());
  // The second clip has no sound of its own; what is heard during it can come only from the
  // replacement.
  project.Film(1)->SetEnableAudioReplace(true);
  project.Film(1)->SetAudioReplaceFullPath(Clip("song.wav", noise));
  PlayerView shown({320, 240});
  ASSERT_TRUE(shown.view.SetSourceItem(project.Title()));
  shown.view.Play();
  EXPECT_TRUE(QTest::qWaitFor([&] { return shown.view.Eof(); }, 30000));
  shown.view.SetSourceItem(nullptr);

  project.Title()->SwitchSourceMode(e_DVDFrame);
  project.Title()->UpdateTitleContent();
  const Sound disc = ReadSound(project.Title()->GetQvlFilePath().toStdString(), 0);
  // 45 samples at 44100 a second are just over 1 ms.
  EXPECT_GE(device.Follow(disc), disc.size() - 45);  // edits begin within a ms
}

// Played from its beginning, as in the editor, and from where its trims begin, as on the Source page.
TEST(FramePlayer, ReplacementSoundBeginsWithTheTrimmedFilm) {
  const SoundDevice device;
  Project project;
  ASSERT_EQ(project.Import({PlainFilm("long.mp4", "red", "64x48", 3)}), QStringList());
  CRZVideoItem* film = project.Film();
  film->SetTrimStartPoint(1.5);
  film->SetEnableAudioReplace(true);
  // Without the loop the 1 s song ends before the 1.5 s that are left of the film.
  film->SetAudioReplaceLoop(false);
  film->SetAudioReplaceFullPath(
      Clip("song.wav", "-f lavfi -i anoisesrc=c=pink:r=44100:d=1 -ac 2 -c:a pcm_s16le"));
  project.Title()->SwitchSourceMode(e_DVDFrame);
  project.Title()->UpdateTitleContent();
  const Sound disc = ReadSound(project.Title()->GetQvlFilePath().toStdString(), 0);
  // In milliseconds of the untrimmed film, whereas the film's own trim point is in seconds. The
  // disc's sound is the reference for both rounds, since the trims decide where the song begins
  // and not the place where playing starts.
  for (const unsigned from : {0u, 1500u}) {
    PlayerView shown({320, 240});
    ASSERT_TRUE(shown.view.SetSourceItem(film));
    shown.view.SetTrimStartPoint(from);
    shown.view.Play();
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown.view.Eof(); }, 30000));
    shown.view.SetSourceItem(nullptr);
    EXPECT_GE(device.Follow(disc), disc.size() - 45) << from;
    const Sound heard = device.GetHeard();
    // The first sample that is not silence marks the start of the song. From 0 there must be 1500
    // ms of silence before it, at least 1500 * 44.1 - 45 = 66105 samples; from 1500 the bound is
    // below zero and asks for none.
    const auto begin = std::ranges::find_if(heard, [](auto sample) { return sample != Sound::value_type(); });
    EXPECT_GE(begin - heard.begin(), (1500 - from) * 44.1 - 45) << from;
  }
}

// It begins with its film, wherever that stands in the title, and is cut with it.
TEST(FramePlayer, AFilmOverAFilmKeepsStepWithIt) {
  Project project;
  ASSERT_EQ(project.Import({PlainFilm("gray2.mp4", "gray", "320x240", 2)}), QStringList());
  ASSERT_EQ(project.Import({PlainFilm("gray1.mp4", "gray", "320x240")}), QStringList());
  // The colour tells the mark's own time: red before 0.9 s, blue from then on.
  const QString mark =
      Clip("turns-blue.mp4",
           "-f lavfi -i \"color=red:s=320x240:r=25:d=3,drawbox=w=320:h=240:color=blue:t=fill:"
           "enable='gte(t,0.9)'\" -c:v libx264 -preset ultrafast -pix_fmt yuv420p");
  for (CRZVideoItem* film : {project.Film(0), project.Film(1)}) {
    film->SetEnableImgWatermark(true);
    film->SetImgWatermarkFullPath(mark);
    film->SetImgWatermarkWidth(320);
    film->SetImgWatermarkHeight(240);
  }
  // This leaves 1 s of the first film, so the second one begins at 1000 ms of the title.
  project.Film(0)->SetTrimStartPoint(1);
  CRZTitleItem* title = project.Title();
  // At 200 ms the first film is at its own 1200 ms because of the trim, and the mark with it, so
  // it is blue. At 1200 ms the second film is 200 ms in and its mark is still red.
  for (const auto& [ms, colour] : {std::pair(200, Qt::blue), {1200, Qt::red}}) {
    title->SwitchSourceMode(e_DVDFrame);
    ASSERT_TRUE(title->UpdateAVSource());
    const QImage disc = PictureOf(title->GetAVSourse(), ms);
    EXPECT_TRUE(Near(disc.pixelColor(disc.rect().center()), colour)) << ms;
    title->FreeAVSource();
    // The view gets the title with its films as they are, after the disc's source has been freed.
    title->SwitchSourceMode(e_ChildrenAsTheyAre);
    PlayerView shown({320, 240});
    ASSERT_TRUE(shown.view.SetSourceItem(title));
    shown.view.Seek(ms);
    EXPECT_TRUE(QTest::qWaitFor([&] { return Near(shown.Picture().pixelColor(160, 120), colour); }, 10000))
        << ms;
  }
}

TEST(FramePlayer, AReplacementFollowsEachSeek) {
  const QString song = Clip("song.wav", "-f lavfi -i anoisesrc=c=pink:r=44100:d=4 -ac 2 -c:a pcm_s16le");
  const auto hear = [&](CAudioEffectProc& sound, int ms) {
    sound.SetEnableReplace(true);
    sound.SetReplacePath(song.toStdString());
    std::vector<int16_t> block(2048);
    const Owned<IAudioFrameFiller> filler(CreateRawAudioFrameFiller());
    // The size is in bytes: 2048 samples of two bytes each. The filler works on the block itself,
    // so what ProcFrameInPlace writes is what gets returned.
    filler->SetBuffer(block.data(), 4096);
    filler->SetTime(ms);
    AVBased::IRawAudioFrame* frame = filler->GetFrame();
    sound.ProcFrameInPlace(frame);
    return block;
  };
  CAudioEffectProc played(Manager());
  // One processor is kept through jumps forward and back, while a new one is made for each time.
  // Equal blocks mean that nothing of the earlier position is left in the kept one.
  for (const int ms : {0, 200, 3000, 1000, 2500}) {
    CAudioEffectProc there(Manager());
    EXPECT_EQ(hear(played, ms), hear(there, ms)) << ms;
  }
}

TEST(FramePlayer, LetsTheUserDragTheCrop) {
  Project project;
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZVideoItem* film = project.Film();
  PlayerView shown({640, 480});
  shown.view.SetCropSupport(true);
  QWidget result;  // the edited picture's place: the view itself shows all of the film
  RegisterVideoSurface(&result);
  shown.view.SetResultDrawWndHandle(&result);
  film->SetCrop(80, 60, 240, 180);
  ASSERT_TRUE(shown.view.SetSourceItem(film));
  const rect_t before = film->GetCrop();
  QTest::mouseMove(&shown.view, {320, 240});
  EXPECT_EQ(film->GetCrop(), before);  // pointing changes nothing
  // The left edge moves from 80 to 100, so the view has to take the crop as it is at the press;
  // with the old one it would look for the edge at 160 instead of 200.
  film->SetCrop(100, 60, 240, 180);    // typed in meanwhile
  // The view shows the film at twice its size, so 200 is the edge at 100 and 240 is halfway down
  // the crop. Dragging to 160 puts the edge at 80 and leaves the other three alone.
  QTest::mousePress(&shown.view, Qt::LeftButton, {}, {200, 240});
  // QTest::mouseMove takes no buttons. In this event no button changes, but the left one is held,
  // which makes it a drag.
  QMouseEvent drag(QEvent::MouseMove, QPointF(160, 240), shown.view.mapToGlobal(QPointF(160, 240)),
                   Qt::NoButton, Qt::LeftButton, {});
  QApplication::sendEvent(&shown.view, &drag);
  QTest::mouseRelease(&shown.view, Qt::LeftButton, {}, {160, 240});
  EXPECT_EQ(film->GetCrop(), (rect_t{80, 60, 240, 180}));
  // The result widget is declared after the view and so is destroyed before it; the view has to
  // let go of it first.
  shown.view.SetResultDrawWndHandle(nullptr);
  shown.view.SetSourceItem(nullptr);
  UnregisterVideoSurface(&result);
}

}  // namespace
