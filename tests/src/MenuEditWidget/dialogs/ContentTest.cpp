/*
 * Drives the background and thumbnail dialogs through their own controls and checks both what the
 * page keeps and what the resulting files show. Several films carry their time in their
 * brightness, so a single pixel tells which moment was taken. A round goes from Open(), which
 * loads the page into the dialog, through the controls and Ok() to Take(), which copies the result
 * back into the page; a further Open() shows whether it survived. The rounds of a Background test
 * share one dialog and one page, so a Hands made earlier still works after a later Open().
 */
#include "Hands.h"
#include "MenuEditWidget/dialogs/VRZBGFrameSettingDlg.h"
#include "MenuEditWidget/dialogs/VRZCustomThumbnailDlg.h"
#include "ProjectData/menu/CRZMenuBGPlayItem.h"
#include "QtBased/widgets/VRZVideoTrimBar.h"
#include "src/Project.h"

using testing::ElementsAre;

namespace {

// 50 s, and five steps brighter with every second.
QString Dawn() {
  // With 5 pictures a second, each is one step brighter than the last. Second 40 has the value 200
  // and the last picture, at 49.8 s, has 249, which is still below 255, so brightness never
  // saturates.
  return Clip(
      "dawn.mp4",
      "-f lavfi -i \"color=s=64x48:r=5:d=50,format=rgb24,geq=r='5*T':g='5*T':b='5*T'\" -pix_fmt yuv420p");
}
// Undoes the factor 5 of Dawn(), so the two must change together. A tolerance of 0.7 s in the
// tests is 3.5 steps of brightness, which leaves room for losses in encoding and scaling.
double Second(const QImage& picture) { return picture.pixelColor(picture.rect().center()).green() / 5.0; }

struct Background : testing::Test {
  Background() { dialog.SetAVManager(Manager()); }
  Hands Open() {
    dialog.SetMenuBGFrame(&page);
    return Hands(dialog);
  }
  void Take() { page.SetMenuBGFramInfo(dialog.GetBGFrameItem()); }
  // Leaves the path typed but not confirmed, so that the test decides which key ends the typing.
  // The field needs real focus, because leaving it is what some tests look at, and focus arrives
  // through the event loop, hence the wait. Keys are sent because setText() emits no textEdited
  // and clears the modified mark.
  QLineEdit* TypePath(Hands& hands, const QString& film) {
    hands.Click("rbtnVideo");
    auto* path = hands.Find<QLineEdit>("edtVideoPath");
    dialog.activateWindow();
    path->setFocus();
    EXPECT_TRUE(QTest::qWaitFor([&] { return path->hasFocus(); }, 30000));
    QTest::keyClicks(path, film);
    return path;
  }

  // Declared before the dialog, so it is destroyed after it; the dialog is given a pointer to this
  // page.
  CRZMenuBGFrame page;
  VRZBGFrameSettingDlg dialog;
};

TEST(PreviewItem, KeepsItsSpanBetweenOneAndThirtySeconds) {
  CRZMenuBGPlayItem item;
  item.SetAVManager(Manager());
  // The exception object outlives this test, so an older code is cleared first; otherwise the zero
  // below would prove nothing.
  GetKavroException()->Clear();
  EXPECT_FALSE(item.UpdateAVSource());
  EXPECT_EQ(GetKavroException()->GetExceptionCode(), 0) << "nothing to open is no error";
  item.SetSourceFilePath(Dawn());
  item.SetMaxTrimLength(30);
  ASSERT_TRUE(item.OpenImporter());
  CRZMenuBGFrame& frame = item;
  // Each step starts from the span the one before left. An end at 45 drags the start to 15, since
  // 30 s is the most. A start of 40 beyond the end at 35 stops there and pushes the end to 36, to
  // keep one second; an end of 10 does the same the other way round. Values outside the film stop
  // at 0 or 50.
  const struct {
    bool start;
    double to, from, until;
  } steps[] = {{false, 45, 15, 45}, {true, 5, 5, 35},   {true, 40, 35, 36},  {false, 10, 34, 35},
               {true, -3, 0, 30},   {false, 0.5, 0, 1}, {false, 99, 20, 50}, {true, 99, 49, 50}};
  for (const auto& step : steps) {
    if (step.start)
      frame.SetTrimStartPoint(step.to);
    else
      frame.SetTrimEndPoint(step.to);
    EXPECT_EQ(frame.GetTrimStartPoint().ToSeconds(), step.from) << step.to;
    EXPECT_EQ(frame.GetTrimEndPoint().ToSeconds(), step.until) << step.to;
  }
}

TEST_F(Background, APortionIsCutAndFittedToThePageAndComesBackAsItWas) {
  // The slot answers by writing into the sender's variable, so it has to run directly, before the
  // emit returns.
  QObject::connect(&dialog, &VRZBGFrameSettingDlg::signal_queryDVDFrameRatio,
                   [](bool& wide) { wide = true; });
  Hands hands = Open();
  hands.ChooseVideo(Dawn());
  EXPECT_EQ(hands.Time("edtEndTime"), 30);
  // The end goes first. From the initial 0-30, an end of 44 gives 14-44, and then a start of 40
  // fits. By the rule of the PreviewItem test, a start of 40 set first would be held at the old
  // end, 30.
  hands.SetTime("edtEndTime", 44);
  hands.SetTime("edtStartTime", 40);
  ASSERT_TRUE(hands.Ok());
  Take();

  const QImage view(page.GetViewPicFilePath());
  EXPECT_EQ(view.size(), QSize(720, 404));
  EXPECT_NEAR(Second(view), 40, 0.7);
  // The file holds just the cut: 44 - 40 = 4 s, given here in milliseconds. Its first picture must
  // therefore be the one the view shows.
  const auto source = OpenSource(page.GetQvlFilePath().toStdString());
  EXPECT_EQ(source->GetDuration(), 4000);
  const QImage played = PictureOf(source.get(), 0).scaled(view.size());
  EXPECT_LT(Difference(played, view), 8) << "with the same black borders";

  // Wrong text is put in on purpose, so that the right path afterwards can only come from the
  // page.
  hands.Find<QLineEdit>("edtVideoPath")->setText("of another page");
  Open();
  EXPECT_EQ(hands.Find<QLineEdit>("edtVideoPath")->text(), Dawn());
  EXPECT_EQ(hands.Time("edtStartTime"), 40);
  EXPECT_EQ(hands.Time("edtEndTime"), 44);

  // A frame without a video has to empty the field, or the film of the page before would seem to
  // belong to this one.
  const CRZMenuBGFrame another;
  dialog.SetMenuBGFrame(&another);
  EXPECT_EQ(hands.Find<QLineEdit>("edtVideoPath")->text(), "");
}

TEST_F(Background, FilmsOfEveryShapePlayAsTheEditorShowsThem) {
  const QString upright = Clip("upright.mp4", "-f lavfi -i smptebars=s=320x180:d=2 -pix_fmt yuv420p");
  // In turn: a film that is turned on playing, an interlaced one whose pixels aren't square, one
  // with odd width and height, sound longer than its picture and URL characters in its name, and a
  // photo chosen as if it were a video.
  const QString films[] = {
      QString::fromStdString(TurnedClip("phone.mp4", upright.toStdString(), 90)),
      Clip("tape.mpg", "-f lavfi -i smptebars=s=720x576:d=2 -aspect 16:9 -c:v mpeg2video -flags +ilme+ildct"),
      Clip("odd ?&.webm",
           "-f lavfi -i smptebars=s=320x180:d=2,scale=333:101,setsar=1 -f lavfi -i sine=d=4 -c:v vp8 "
           "-deadline realtime"),
      Clip("photo.jpg", "-f lavfi -i smptebars=s=300x400 -frames:v 1")};
  for (const QString& film : films) {
    Hands hands = Open();
    hands.ChooseVideo(film);
    ASSERT_TRUE(hands.Ok()) << film.toStdString();
    Take();
    const QImage view(page.GetViewPicFilePath());
    const auto source = OpenSource(page.GetQvlFilePath().toStdString());
    EXPECT_LT(Difference(PictureOf(source.get(), 1500).scaled(view.size()), view), 8) << film.toStdString();
  }
}

TEST_F(Background, OneFrameIsTheOneOnScreenAndStaysIt) {
  // Anamorphic, and each picture four steps brighter than the one before.
  const QString film =
      Clip("steps.mp4",
           "-f lavfi -i \"color=s=64x48:r=30000/1001:d=2,format=rgb24,geq=r='4*N':g='4*N':b='4*N',"
           "setdar=16/9\" -pix_fmt yuv420p -crf 5");
  // Picture N has the brightness 4 * N; at most 60 pictures fit into the 2 s, so the brightest is
  // 236. The 64x48 pixels are declared to be 16:9, which makes 720 wide pixels 405 high.
  Hands hands = Open();
  hands.ChooseVideo(film);
  EXPECT_EQ(dialog.calcSnapShotSize(), QSize(720, 405));
  hands.Click("cbxUseVideoFrame");
  // Picture 40 begins at 40 * 1001 / 30000 = 1.3347 s and picture 41 at 1.3680 s, so 1340 ms lies
  // safely inside the former.
  hands.Seek(1340);  // picture 40
  // Each round reopens the page and moves on by one picture from what was kept. A reopening that
  // landed one picture off would show here: the tolerance of 2 is half the step between
  // neighbours, such as 164 for picture 41 and 168 for picture 42.
  for (int picture = 41; picture < 45; ++picture) {
    hands.Click("btnNextFrame");
    ASSERT_TRUE(hands.Ok());
    Take();
    EXPECT_EQ(page.GetBGMode(), CRZMenuBGFrame::e_VideoFrame);
    EXPECT_NEAR(QImage(page.GetViewPicFilePath()).pixelColor(360, 270).green(), 4 * picture, 2);
    Open();
  }
}

TEST_F(Background, AFileThatWontDoGetsAMessageAndNoOK) {
  // Raw sound samples without a container, under the name of a video.
  const QString broken = Clip("broken.mp4", "-f lavfi -i sine=d=1 -f u8");
  const struct {
    const char *choice, *field;
    QString file;
    const char* said;
  } cases[] = {
      {"rbtnVideo", "edtVideoPath", "/not/there.mp4", "Invalid Video File."},
      {"rbtnVideo", "edtVideoPath", broken, "Invalid Video File."},
      {"rbtnVideo", "edtVideoPath", Clip("song.mp3", "-f lavfi -i sine=d=2"), "Invalid Video File."},
      {"rbtnVideo", "edtVideoPath", Clip("blink.mp4", "-f lavfi -i color=s=64x48:d=0.5"),
       "The video must be at least one second long."},
      {"rbtnPicture", "edtPicturePath", broken, "Invalid Image File."},
      {"rbtnPicture", "edtPicturePath", Dawn(), "Invalid Image File."},
  };
  Hands hands = Open();
  for (const auto& one : cases) {
    // A new User for each case starts with an empty list, so the check below also proves that
    // Return caused one message and not a second one.
    User user({User::Buttons::Ok});
    hands.Click(one.choice);
    hands.Find<QLineEdit>(one.field)->setText(one.file);
    QTest::keyClick(hands.Find<QLineEdit>(one.field), Qt::Key_Return);
    EXPECT_THAT(user.said, ElementsAre(one.said));
    EXPECT_FALSE(hands.OkButton()->isEnabled());
    // Called directly, past the disabled button: the dialog itself has to refuse as well.
    dialog.accept();
    EXPECT_TRUE(dialog.isVisible());
  }
}

TEST_F(Background, AFileThatVanishesIsToldOf) {
  const QTemporaryDir folder;
  const QString film = folder.filePath("film.mp4");
  // The film is deleted later, so a copy is used and the shared clip stays.
  QFile::copy(Dawn(), film);
  Hands hands = Open();
  hands.ChooseVideo(film);
  ASSERT_TRUE(hands.Ok());
  Take();

  Open();
  QFile::remove(film);
  // One answer for the refused OK and one for the reopening. The second message comes through the
  // event loop, hence the wait below.
  User user({User::Buttons::Ok, User::Buttons::Ok});
  EXPECT_FALSE(hands.Ok());
  dialog.reject();
  Open();
  EXPECT_TRUE(QTest::qWaitFor([&] { return user.said.size() == 2; }, 30000));
  EXPECT_FALSE(hands.OkButton()->isEnabled());
}

TEST_F(Background, ATypedPathIsOpenedByTabAndTriedAgainByEnter) {
  const QTemporaryDir folder;
  const QString film = folder.filePath("film.mp4");
  Hands hands = Open();
  QLineEdit* path = TypePath(hands, film);
  User user({User::Buttons::Ok});
  QTest::keyClick(path, Qt::Key_Tab);
  EXPECT_THAT(user.said, ElementsAre("Invalid Video File."));
  EXPECT_FALSE(path->hasFocus());

  // The text is still the same, so Return has to try the file again and not rely on the earlier
  // failure. It must not press OK either, which is why the dialog has to stay visible.
  QFile::copy(Dawn(), film);
  QTest::keyClick(path, Qt::Key_Return);
  EXPECT_TRUE(hands.OkButton()->isEnabled());
  EXPECT_TRUE(dialog.isVisible());
}

TEST_F(Background, ATypedPathIsOpenedWhenEscapeLeavesIt) {
  Hands hands = Open();
  // Escape, too, has to open the typed film; otherwise there would be no content for OK to accept.
  QTest::keyClick(TypePath(hands, Dawn()), Qt::Key_Escape);
  EXPECT_TRUE(hands.Ok());
}

TEST_F(Background, MarksAndPlayPositionHaveOneScaleAlsoWhenTheSoundIsLonger) {
  Hands hands = Open();
  hands.ChooseVideo(Clip("outlasted.mp4", "-f lavfi -i color=s=64x48:r=5:d=40 -f lavfi -i sine=d=60:r=8000"));
  const auto* bar = hands.Find<VRZVideoTrimBar>("trimBar");
  // The picture lasts 40 s and the sound 60 s. The end mark at its initial 30 s stands at 0.5, so
  // the scale is the longer 60 s; on the picture's scale it would be 0.75.
  EXPECT_NEAR(bar->GetTrimEndPercent(), 0.5, 0.001);
  hands.Seek(30000);
  const auto there = [&] { return std::abs(bar->sliderPosition() - bar->maximum() / 2) <= 10; };
  EXPECT_TRUE(QTest::qWaitFor(there, 30000)) << bar->sliderPosition();
}

TEST(Thumbnail, TakesEachKindOfContentAndItsDefaultBack) {
  Project project;
  project.Import({SmallFilm()});
  const CRZTitleItem& title = *project.Title();
  CRZMenuThumbnail thumbnail;
  thumbnail.SetDefaultContent(CRZMenuThumbnail::e_ChapterContent, title.GetThumbnailPicPath(),
                              title.GetQvlFilePath(), title.GetDuration());
  VRZCustomThumbnailDlg dialog;
  dialog.SetAVManager(Manager());
  bool forAll = false;
  // One visit to the dialog: load, act, accept and copy back. The lambda returns nothing because
  // ASSERT_TRUE needs that, and a failed assertion leaves just this visit, not the test.
  const auto edit = [&](auto what) {
    dialog.SetThumbnailItem(&thumbnail);
    Hands hands(dialog);
    what(hands);
    ASSERT_TRUE(hands.Ok());
    forAll = dialog.GetApplyToAll();
    thumbnail.SetThumbnailInfo(dialog.GetThumbnailItem());
    dialog.SetThumbnailItem(&thumbnail);  // the copy before is gone, with its files
  };

  edit([](Hands& hands) {
    EXPECT_TRUE(hands.Find("rbtnDefault")->isChecked());
    hands.ChooseVideo(Dawn());
    hands.SetTime("edtStartTime", 20);
    hands.Click("cbxApplyToAll");
  });
  EXPECT_TRUE(forAll);
  EXPECT_EQ(thumbnail.GetThumbnailType(), CRZMenuThumbnail::e_VideoPortion);
  // The span was 0-30 at first, so a start of 20 leaves 10 s.
  EXPECT_EQ(thumbnail.GetTrimDuration(), 10);
  EXPECT_NEAR(Second(QImage(thumbnail.GetThumbnailPicPath())), 20, 0.7);

  edit([](Hands& hands) {
    hands.Click("cbxUseVideoFrame");
    hands.Seek(49900);
  });
  // The visit before had ticked the box, so it has to be cleared each time the dialog is loaded.
  EXPECT_FALSE(forAll);
  EXPECT_EQ(thumbnail.GetThumbnailType(), CRZMenuThumbnail::e_VideoFrame);
  // The last picture starts at 49.8 s and is still on screen at 49.9 s.
  EXPECT_NEAR(Second(QImage(thumbnail.GetThumbnailPicPath())), 49.8, 0.7);

  const QString photo = project.folder.filePath("4x3.png");
  edit([&](Hands& hands) { hands.ChoosePicture(photo); });
  EXPECT_EQ(thumbnail.GetThumbnailType(), CRZMenuThumbnail::e_OwnPicture);
  EXPECT_EQ(thumbnail.GetThumbnailPicPath(), photo);

  // Going back to the default also takes back the wish to apply it to all, although the box was
  // ticked just before.
  edit([](Hands& hands) {
    hands.Click("cbxApplyToAll");
    hands.Click("rbtnDefault");
  });
  EXPECT_FALSE(forAll);
  EXPECT_EQ(thumbnail.GetThumbnailType(), CRZMenuThumbnail::e_ChapterContent);
  EXPECT_EQ(thumbnail.GetThumbnailPicPath(), title.GetThumbnailPicPath());
  EXPECT_EQ(thumbnail.GetThumbnailFilePath(), title.GetQvlFilePath());
}

}  // namespace
