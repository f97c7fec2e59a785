/*
 * Works the slideshow editor through its widgets, found by object name, and checks the slide list,
 * the editor's data and what is finally rendered. The editor changes a picture group of its own,
 * which Copy() returns; the title's group gets the result only through Accept(). Changes made by
 * project.Run() therefore need another Open() before the editor is used on them. The last test
 * follows the same settings all the way to a finished disc and compares its pictures and sound
 * with those of the editor.
 */
#include <QCheckBox>
#include <QFileDialog>
#include <QFontComboBox>
#include <QGraphicsItem>
#include <QLineEdit>
#include <QListWidget>
#include <QScrollArea>
#include <QScrollBar>
#include <QSpinBox>
#include <QTabWidget>
#include <QTest>
#include <filesystem>

#include "Preview/VRZFramePlayer.h"
#include "SourceDataWidget/slideshow/VRZPicEditWidget.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"
#include "Wheel.h"
#include "src/OutputWidget/User.h"
#include "src/Preview/dvd/DiscProject.h"
#include "src/Project.h"
#include "src/walk/Person.h"

namespace {

// The editor, open on the pictures a, b and c.
class SlideshowEditor : public testing::Test {
 protected:
  SlideshowEditor() {
    project.Run("import " + Photo("a", "smptebars") + "; import " + Photo("b", "rgbtestsrc") + "; import " +
                Photo("c", "yuvtestsrc"));
    Open();
  }

  static std::string Photo(const std::string& name, const std::string& pattern, bool upright = false) {
    return MakeClip(name + ".png",
                    "-f lavfi -i " + pattern + (upright ? "=s=480x640" : "=s=640x480") + " -frames:v 1");
  }
  static std::string Music() { return MakeClip("music.wav", "-f lavfi -i sine=d=20,volume=4 -ac 2"); }

  CRZTitleItem* Title() { return project.Project().data.GetTitleItemByIndex(-1); }
  CRZPicGroupItem* Copy() { return editor.GetPicGroupItem(); }
  void Open() {
    editor.SetPicGroupItem(Title()->GetPicGroupItem());
    editor.show();
  }
  // Closing the dialog alone leaves the title as it was. The slot carries the result over, and it
  // still reads the editor's group after the dialog has closed.
  void Accept() {
    editor.accept();
    project.Project().sources.slot_ApplyPicGroupEditResult(Copy(), Title()->GetPicGroupItem());
  }
  // The settings begin with the start and end of the used part in seconds, so "5 17 1" gives a
  // Trim() of 5 and 17.
  void OpenWithMusic(const std::string& settings) {
    project.Run("music " + Music() + " " + settings);
    Open();
  }

  // The default type suits the many callers that only click or check something. For other widgets
  // the caller names a type that the widget really has, or findChild() returns null.
  template <class T = QAbstractButton>
  T* Find(const char* name) {
    return editor.findChild<T*>(name);
  }
  void Click(const char* name) { Find(name)->click(); }
  void Choose(int row) { Find<QListWidget>("lstImages")->setCurrentRow(row); }
  void Spin(const char* name, int value) { Find<QSpinBox>(name)->setValue(value); }
  void Type(const QString& caption) { Find<QTextEdit>("edtText")->setPlainText(caption); }
  bool IsEditable() {
    return Find<QWidget>("tbEdit")->isEnabled() && Find<QWidget>("frmPicEditor")->isVisible();
  }
  // Setting the index from code doesn't make a combo box emit activated(), which stands for a
  // user's choice, so it is sent by hand. The effect's number serves as the row.
  void ChooseTransition(SlideShowEffectType effect) {
    Find<QComboBox>("cbxEffect")->setCurrentIndex(effect);
    emit Find<QComboBox>("cbxEffect")->activated(effect);
  }
  // A view lists its topmost item first, and here that is the caption. It is gripped 4 pixels
  // inside its corner, so that the press surely hits it.
  void DragCaption(QPoint by) {
    auto* view = Find<VRZPicEditWidget>("frmPicEditor");
    const QPoint from =
        view->mapFromScene(view->items().front()->sceneBoundingRect().topLeft()) + QPoint(4, 4);
    QTest::mousePress(view->viewport(), Qt::LeftButton, {}, from);
    QTest::mouseMove(view->viewport(), from + by);
    QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, from + by);
  }

  // "a4/2 b4/2*": the rows with their times; the chosen one has a star.
  std::string Rows() {
    QStringList rows;
    const auto* list = Find<QListWidget>("lstImages");
    for (int i = 0; i < list->count(); ++i) {
      const QListWidgetItem* row = list->item(i);
      // Row i has to name picture i of the group, so each call also checks that the list and the
      // data are in the same order.
      EXPECT_EQ(row->text(), QFileInfo(Copy()->GetPicItem(i)->GetSrcFileFullPath()).baseName());
      rows << row->text() + row->data(Qt::UserRole + 1).toString() + "/" +
                  row->data(Qt::UserRole).toString() + (row->isSelected() ? "*" : "");
    }
    return rows.join(' ').toStdString();
  }
  std::pair<double, double> Trim() {
    const CRZMusicPlayItem* music = Copy()->GetBackGroundMusicItem();
    return {music->GetTrimStartPoint().ToSeconds(), music->GetTrimEndPoint().ToSeconds()};
  }

  // The project has to stand before the editor, which is built from its Media().
  DiscProject project{"menu 0; quality 8000"};
  VRZSlideShowEditDlg editor{project.Media()};
};

TEST_F(SlideshowEditor, MovesSlidesWithoutShorteningTheMusic) {
  OpenWithMusic("0 12 1");
  EXPECT_FALSE(Find("btnMoveUp")->isEnabled());
  // The third step down finds the slide at the end already and changes nothing, so the step up
  // leaves it in the middle.
  for (const char* button : {"btnMoveDown", "btnMoveDown", "btnMoveDown", "btnMoveUp"}) Click(button);
  EXPECT_EQ(Rows(), "b4/2 a4/2* c4/2");
  EXPECT_EQ(Trim(), std::pair(0., 12.));
  Click("btnRemovePic");
  EXPECT_EQ(Rows(), "b4/2 c4/2*");
  // Removing c leaves b alone, and the next click has no effect, because the last slide can't be
  // removed.
  Click("btnRemovePic");
  Click("btnRemovePic");
  EXPECT_EQ(Rows(), "b4/2*");
}

TEST_F(SlideshowEditor, AlwaysHasASlideChosen) {
  auto* list = Find<QListWidget>("lstImages");
  const QPoint second = list->visualItemRect(list->item(1)).center();
  QTest::mousePress(list->viewport(), Qt::LeftButton, {}, second);
  const QPoint outside(-50, second.y() + 1);
  // The event carries the left button as held, so the list sees a drag that leaves it sideways and
  // not a mere hover.
  QMouseEvent drag(QEvent::MouseMove, outside, list->viewport()->mapToGlobal(outside), Qt::NoButton,
                   Qt::LeftButton, {});
  QApplication::sendEvent(list->viewport(), &drag);
  QTest::mouseRelease(list->viewport(), Qt::LeftButton, {}, outside);
  EXPECT_EQ(Rows(), "a4/2 b4/2* c4/2");
  // With Control held, a click on a chosen row would normally unselect it.
  QTest::mouseClick(list->viewport(), Qt::LeftButton, Qt::ControlModifier, second);
  EXPECT_EQ(Rows(), "a4/2 b4/2* c4/2");
  Spin("sbDuration", 7);
  EXPECT_EQ(Rows(), "a4/2 b7/2* c4/2");
}

TEST_F(SlideshowEditor, KeepsTransitionsWithinTheirSlidesAndTheMusicAsLongAsAll) {
  OpenWithMusic("5 17 1");
  // A transition can't outlast its slide, so 6 becomes 4. When the slide then shrinks to 1, the
  // transition follows.
  Spin("sbTrDuration", 6);
  EXPECT_EQ(Rows(), "a4/4* b4/2 c4/2");
  Spin("sbDuration", 1);
  EXPECT_EQ(Rows(), "a1/1* b4/2 c4/2");
  // The slides now last 1 + 4 + 4 = 9 seconds, so the music that starts at 5 ends at 14.
  EXPECT_EQ(Trim(), std::pair(5., 14.));
  Spin("sbDuration", 6);
  Click("btnEffectApply");
  EXPECT_EQ(Rows(), "a6/1* b6/1 c6/1");
  // Three slides of 6 seconds need 18, but from 5 the file of 20 seconds has only 15 left. The
  // start therefore moves back to 2.
  EXPECT_EQ(Trim(), std::pair(2., 20.));
  Click("btnDefault");
  EXPECT_EQ(Rows(), "a4/2* b6/1 c6/1");

  // The 1 of a 12 is no time yet, and the list takes no focus that would end the typing.
  Find<QSpinBox>("sbDuration")->selectAll();
  QTest::keyClicks(Find<QSpinBox>("sbDuration"), "12");
  Choose(1);
  EXPECT_EQ(Rows(), "a12/2 b6/1* c6/1");
  // The slides take 12 + 6 + 6 = 24 seconds, more than the file has, so all of its 20 are used.
  EXPECT_EQ(Trim(), std::pair(0., 20.));
  Find<QSpinBox>("sbDuration")->setFocus();
  QTest::keyClick(Find<QSpinBox>("sbDuration"), Qt::Key_Return);
  EXPECT_TRUE(editor.isVisible()) << "Enter only ends the typing";
}

TEST_F(SlideshowEditor, KeepsACaptionInsideItsPicture) {
  const auto place = [&](int index) {
    return QPoint(Copy()->GetPicItem(index)->GetTextWatermarkX(),
                  Copy()->GetPicItem(index)->GetTextWatermarkY());
  };
  Type("One line");
  DragCaption({2000, 2000});
  const QPoint corner = place(0);
  // Dragged far beyond the picture, the caption stops with its right and lower edges at those of
  // the picture, which measures 720 by 540 in these units.
  EXPECT_THAT(corner.x(), testing::AllOf(testing::Gt(580), testing::Lt(660)));
  Type("One line\nOne line");
  DragCaption({2000, 2000});
  EXPECT_EQ(place(0).x(), corner.x());
  // With its lower edge held at 540, a caption of two lines begins twice as far above that edge as
  // one of a single line.
  EXPECT_NEAR(540 - place(0).y(), 2 * (540 - corner.y()), 1);

  Choose(1);
  // The turned picture is upright, and at a height of 540 it is only 540 * 3 / 4 = 405 wide. A
  // caption at the right edge has to move left by 720 - 405 = 315 when it is applied there.
  Click("btnAntiClockWise");
  Choose(0);
  Click("btnTextApply");
  EXPECT_EQ(place(2), place(0));
  EXPECT_EQ(Copy()->GetPicItem(1)->GetPicRotationAngle(), 270);
  EXPECT_EQ(place(1), place(0) - QPoint(720 - 405, 0)) << "though nobody has looked at it";
}

TEST_F(SlideshowEditor, TakesTheFaceThatIsTyped) {
  Person::OpensTab(&editor, "tbEdit", 1);
  const auto* list = Find<QFontComboBox>("cbxFont");
  // Some face other than the present one, so that typing it is a real change. The unknown name
  // typed after it must fall back to this face.
  const QString other = list->itemText(list->currentIndex() ? 0 : 1);
  for (const QString& typed : {other, QString("No Such Face")}) {
    Person::Clicks(&editor, "cbxFont");
    Person::Types(typed + "\t");
    EXPECT_EQ(list->currentText(), other);
    EXPECT_EQ(Copy()->GetPicItem(0)->GetTextWatermarkFaceName(), other);
  }
}

TEST_F(SlideshowEditor, ChangesNothingUnlessToldTo) {
  // The uneven times and volume would give away any control that rounds a value merely by showing
  // it.
  project.Run("caption 2 30 40 13 Harbour; music " + Music() + " 1.234 9.876 0.29; chapters at 3 5");
  Title()->GetPicGroupItem()->GetPicItem(1)->SetTextWatermarkFaceName("No Such Face");
  // The project file is written anew before it is read, so the bytes reflect the title's present
  // data. A file that can't be opened adds nothing.
  const auto state = [&] {
    Title()->UpdateQvlFile();
    QByteArray bytes = QByteArray::number(Title()->GetChapterCount());
    const CRZPicGroupItem* slideshow = Title()->GetPicGroupItem();
    for (const QString& path : {slideshow->GetQvlFilePath(), slideshow->GetThumbnailPicPath()})
      if (QFile file(path); file.open(QIODevice::ReadOnly)) bytes += file.readAll();
    return bytes;
  };
  const QByteArray before = state();

  Open();
  Type("Other");
  for (const char* button :
       {"btnClockwise", "btnBold", "btnTextApply", "btnMoveDown", "btnRemovePic", "btnPlay"})
    Click(button);
  editor.reject();
  EXPECT_EQ(state(), before);

  Open();
  EXPECT_TRUE(IsEditable());
  Find<QTabWidget>("tbEdit")->setCurrentIndex(1);
  // Visiting each slide fills the controls with its values, which must not be written back as
  // edits.
  for (const int row : {1, 2, 0}) Choose(row);
  Click("cbxEnableBGMusic");
  // The waits run the event loop, so that work put off by the click happens before the next one.
  QTest::qWait(300);
  Click("cbxEnableBGMusic");
  QTest::qWait(300);
  Accept();
  EXPECT_EQ(state(), before);
}

TEST_F(SlideshowEditor, IsLockedWhileSomethingPlays) {
  ChooseTransition(e_NoTransition);
  EXPECT_TRUE(IsEditable());
  ChooseTransition(e_Clock);
  EXPECT_FALSE(IsEditable());
  EXPECT_LT(Find<VRZFramePlayer>("frmContent")->GetDuration(), 1);
  ASSERT_TRUE(QTest::qWaitFor([&] { return IsEditable(); }, 20000));

  Spin("sbDuration", 12);
  // The slides last 12 + 4 + 4 = 20 seconds. Position 700 stands for second 7 here, and moving
  // there locks the editor just as playing does.
  Find<QSlider>("sldPlayer")->setValue(700);
  EXPECT_FALSE(Find<QWidget>("btnBox")->isEnabled());
  EXPECT_TRUE(
      QTest::qWaitFor([&] { return Find<QLabel>("lblPlayTime")->text() == "00:00:07/00:00:20"; }, 30000));
  Click("btnPlay");
  // Playing goes on from the chosen position instead of starting over.
  EXPECT_GE(Find<VRZFramePlayer>("frmContent")->GetIPlayerCurTime(), 7000u);
  Click("btnStop");
  EXPECT_TRUE(IsEditable());

  Click("btnPlay");
  QTest::keyClick(&editor, Qt::Key_Escape);
  EXPECT_TRUE(IsEditable() && editor.isVisible()) << "Escape ends only what plays";
  QTest::keyClick(&editor, Qt::Key_Escape);
  EXPECT_FALSE(editor.isVisible());
}

TEST_F(SlideshowEditor, ClosesItsMusicWithItself) {
  const auto isOpen = [] {
    // On Linux this folder holds a link for each file the process has open, so a music file still
    // in use shows up by its name.
    for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd")) {
      std::error_code gone;  // the folder's own
      if (read_symlink(file, gone).string().find("music.wav") != std::string::npos) return true;
    }
    return false;
  };
  OpenWithMusic("0 12 1");
  Click("btnPlayMusic");
  EXPECT_TRUE(QTest::qWaitFor(isOpen, 20000));
  Accept();
  EXPECT_FALSE(isOpen());
}

TEST_F(SlideshowEditor, TakesMusicThatIsBrowsedFor) {
  Click("cbxEnableBGMusic");
  // Clicking the button blocks in a modal dialog, so the answer is queued beforehand and runs in
  // that dialog's own event loop.
  QTimer::singleShot(0, [] {
    auto* files = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    files->findChild<QLineEdit*>("fileNameEdit")->setText(QString::fromStdString(Music()));
    // QFileDialog keeps accept() protected. The call through QDialog is allowed and, being
    // virtual, still reaches the file dialog's own version.
    static_cast<QDialog*>(files)->accept();
  });
  Click("btnBrowse");
  const auto* path = Find<QLineEdit>("edtMusicPath");
  EXPECT_EQ(path->text().toStdString(), Music());
  Person::Clicks(&editor, "edtMusicPath");
  Person::Types("other.wav\t");
  EXPECT_EQ(path->text().toStdString(), Music()) << "what is typed there chooses nothing";
  Accept();
  const CRZMusicPlayItem* music = Title()->GetPicGroupItem()->GetBackGroundMusicItem();
  ASSERT_TRUE(music);
  EXPECT_EQ(music->GetMusicFile().toStdString(), Music());
  EXPECT_EQ(music->GetDuration(), 20);
}

TEST_F(SlideshowEditor, ScrollsWithoutChangingASetting) {
  OpenWithMusic("0 12 1");
  const auto* bar = Find<QScrollArea>("scrSettings")->verticalScrollBar();
  for (const bool low : {true, false}) {
    // The low window needs a scroll bar and the high one doesn't. The wheel must scroll the
    // settings in the first case and may change the control under it only in the second.
    editor.resize(editor.width(), low ? 0 : 2000);
    ASSERT_TRUE(QTest::qWaitFor([&] { return (bar->maximum() > 0) == low; }));
    for (const char* name : {"sldVolume", "sbDuration", "cbxEffect"}) {
      auto* control = Find<QWidget>(name);
      // The user property is the one a widget marks as its main value, which lets one line read a
      // slider, a spin box and a combo box alike.
      const QVariant before = control->metaObject()->userProperty().read(control);
      TurnWheel(control, -120);
      EXPECT_EQ(control->metaObject()->userProperty().read(control) == before, low) << name;
    }
  }
}

TEST_F(SlideshowEditor, TellsTheMusicsVolumeWhileItIsDragged) {
  OpenWithMusic("0 12 1");
  auto* slider = Find<QSlider>("sldVolume");
  const QPoint left(10, slider->height() / 2);
  QTest::mousePress(slider, Qt::LeftButton, {}, left);
  // The button stays down throughout, so both the volume and the tip have to follow during the
  // drag and not just after a release.
  for (const int by : {20, 40}) {
    QMouseEvent drag(QEvent::MouseMove, left + QPoint(by, 0), slider->mapToGlobal(left), Qt::NoButton,
                     Qt::LeftButton, {});
    QCoreApplication::sendEvent(slider, &drag);
    const double volume = Copy()->GetBackGroundMusicItem()->GetVolume();
    EXPECT_GT(volume, 0);
    EXPECT_EQ(QToolTip::text(), QString("Volume:%1").arg(qRound(volume * 100)));
  }
}

TEST_F(SlideshowEditor, TellsOfMusicThatItCannotPlay) {
  const std::string gone = MakeClip("gone.wav", "-f lavfi -i sine=d=5");
  project.Run("music " + gone + " 0 5 1; remove " + gone);
  // This has to exist before the editor opens, to answer the message and keep its text.
  User user{{QDialogButtonBox::Ok}};
  Open();
  ASSERT_TRUE(QTest::qWaitFor([&] { return !user.said.isEmpty(); }, 20000));
  EXPECT_TRUE(user.said.front().endsWith("gone.wav"));
  // The missing file must not cost the user the settings made for it.
  EXPECT_EQ(Trim(), std::pair(0., 5.));
}

// Letters that a face lacks come from another one, with other lines. A long line goes on beside its picture.
TEST_F(SlideshowEditor, ShowsACaptionWhereTheSlideHasIt) {
  project.Run("import " + Photo("plain", "color", true));
  Open();
  Choose(3);
  ChooseTransition(e_NoTransition);
  // Anything brighter than half counts as ink, which works because the caption is white and the
  // picture is plain black.
  const auto inkOf = [](const QImage& picture) {  // in percent of the picture
    QRect ink;
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)
        if (qGray(picture.pixel(x, y)) > 128) ink |= QRect(x, y, 1, 1);
    return QTransform::fromScale(100. / picture.width(), 100. / picture.height()).mapRect(QRectF(ink));
  };
  for (const char* caption : {"Summer", "夏天", "夏天\nSummer\n\n夏天", "Summer holidays"}) {
    Type(caption);
    Find<QComboBox>("cbxSize")->setCurrentText("72");
    Find<QComboBox>("cbxColor")->setCurrentText("White");
    ASSERT_TRUE(Copy()->UpdateAVSource());
    // The three slides before this one take 12 seconds, so 13000 ms lies one second into it.
    const QImage slide = PictureOf(Copy()->GetAVSourse(), 13000);
    Copy()->FreeAVSource();
    QImage seen(slide.size(), QImage::Format_RGB32);
    QPainter painter(&seen);
    QGraphicsScene* scene = Find<VRZPicEditWidget>("frmPicEditor")->scene();
    // The lowest item of the scene gives the area to draw, so that the picture lines up with the
    // slide and the positions can be compared.
    scene->render(&painter, seen.rect(), scene->items().back()->sceneBoundingRect());
    const QRectF ink = inkOf(seen), onSlide = inkOf(slide);
    EXPECT_NEAR(ink.top(), onSlide.top(), 0.7) << caption;
    EXPECT_NEAR(ink.bottom(), onSlide.bottom(), 0.7) << caption;
    EXPECT_NEAR(ink.right(), onSlide.right(), 0.7) << caption;
  }
}

class SlideshowOnDisc : public SlideshowEditor, public testing::WithParamInterface<bool> {};

TEST_P(SlideshowOnDisc, IsWhatTheEditorShowed) {
  const bool wide = GetParam();
  for (int i = 3; i < 8; ++i)
    project.Run("import " + Photo(std::to_string(i), i % 2 ? "smptehdbars" : "pal75bars", i > 4));
  OpenWithMusic("2 10 0.5");
  for (const char* box : {"cbxFadeIn", "cbxFadeOut", "cbxAutoRepeat"}) Find(box)->setChecked(true);
  // Music is switched off while the slides get their times, so its 8 seconds from 2 to 10 stay and
  // have to repeat over the 8 * 2 = 16 seconds of the show.
  Click("cbxEnableBGMusic");  // or it would grow with the slides
  Spin("sbDuration", 2);
  Spin("sbTrDuration", 1);
  Click("btnEffectApply");
  Click("btnMoveDown");
  Click("cbxEnableBGMusic");

  // What lies in the middle 4:3 of a picture, small enough for an encoder to leave it as it is.
  const auto middle = [](const QImage& picture) {
    return picture.copy(FitIntoBox({4, 3}, picture.size()))
        .scaled(96, 72, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  };
  std::map<int, QImage> seen;  // ms
  for (int slide = 0; slide < 8; ++slide) {
    Choose(slide);
    // The slides get 0 to 3 quarter turns in rotation, and each has its own caption position and
    // transition, so a mix-up of two slides would show.
    for (int turns = slide % 4; turns > 0; --turns) Click("btnClockwise");
    Type("██\n█");
    Find<QComboBox>("cbxSize")->setCurrentText("72");
    DragCaption({15 * slide, 20 * slide});
    ChooseTransition(SlideShowEffectType(slide));
    Click("btnStop");
    // The preview has been stopped, so the grab shows the slide at rest. It is compared with the
    // moment 400 ms into the slide, for slide 3 at 6400 ms.
    seen[2000 * slide + 400] = middle(Find<QWidget>("frmPicEditor")->grab().toImage());
  }
  Click("btnPlay");
  Click("btnStop");
  ASSERT_TRUE(Copy()->UpdateAVSource());
  // On a wide disc a transition has another way to go.
  for (int ms = 1600; ms < 16000 && !wide; ms += 2000)
    seen[ms] = middle(PictureOf(Copy()->GetAVSourse(), ms));
  std::map<int, double> heard;
  // The music starts again at 8000 ms, so 9000 and 11500 are the same places in it as 1000 and
  // 3500. The quiet values at 1000 and 6500 come from the fades, and 3500 lies between them.
  for (const int ms : {1000, 3500, 6500, 9000, 11500})
    heard[ms] = Loudness(Copy()->GetAVSourse(), ms, ms + 500);
  EXPECT_LT(heard[1000], heard[3500] / 2);
  EXPECT_LT(heard[6500], heard[3500] / 2);
  EXPECT_NEAR(heard[11500], heard[3500], 0.01);
  Accept();

  project.Run(std::string("label Slides; aspect ") + (wide ? "16:9" : "4:3") + "; run");
  const std::string vob = project.folder.filePath("Slides/VIDEO_TS/VTS_01_1.VOB").toStdString();
  const auto disc = OpenSource(vob);
  constexpr int halfFrame = 20;  // there the sound begins a little before the pictures
  // A disc stores both shapes in frames of the same size, so each frame is first stretched to its
  // true shape, 1024 by 576 for 16:9 or 768 by 576 for 4:3. Only then does its middle match the
  // editor's.
  for (const auto& [ms, picture] : seen)
    EXPECT_LT(
        Difference(middle(PictureOf(disc.get(), ms + halfFrame).scaled(wide ? 1024 : 768, 576)), picture),
        2.5)
        << ms;
  for (const auto& [ms, loudness] : heard)
    EXPECT_NEAR(Loudness(disc.get(), ms, ms + 500), loudness, 0.01) << ms;
}

INSTANTIATE_TEST_SUITE_P(Wide, SlideshowOnDisc, testing::Bool());

}  // namespace
