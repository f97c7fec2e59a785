/*
 * Tests the video editor dialog by its controls, from opening a film to accepting or cancelling.
 * Each test starts with a new project that holds one small film, acts through Editor, and compares
 * what the controls show, what the dialog's item holds and what reaches the film. Those are three
 * different places: the item follows the controls at once, the film only on acceptance. Players
 * and some controls answer later, so such checks wait with Eventually, while the plain ones demand
 * the result at once.
 */
#include "src/EditorWidgets/Editor.h"

#include <QTabWidget>
#include <QTextEdit>

#include "QtBased/widgets/VRZVideoTrimBar.h"
#include "main/CurrentSkin.h"
#include "src/OutputWidget/User.h"
#include "src/Preview/PlayerView.h"

namespace {

// The members depend on their order: the editor needs the project's manager, and the bar is looked
// up in the editor.
class VideoEditor : public testing::Test {
 protected:
  VideoEditor() {
    EXPECT_EQ(project.Import({SmallFilm()}), QStringList());
    film = project.Film();
  }
  // An import adds at the end of the title, so the new film is its last child.
  CRZVideoItem* Add(const QString& file) {
    EXPECT_EQ(project.Import({file}), QStringList());
    return project.Film(project.Title()->ChildCount() - 1);
  }
  // The film's timeline file and its thumbnail in one, so a single comparison notices that either
  // was written anew. A file that can't be opened adds nothing.
  QByteArray Files() const {
    QByteArray bytes;
    for (const QString& path : {film->GetQvlFilePath(), film->GetThumbnailPicPath()})
      if (QFile file(path); file.open(QIODevice::ReadOnly)) bytes += file.readAll();
    return bytes;
  }
  QString Text(const char* name) const { return editor.Find(name)->property("text").toString(); }
  bool OutputIs(const QColor& color) const {
    const QImage picture = editor.Output()->grab().toImage();
    return Near(picture.pixelColor(picture.rect().center()), color);
  }

  Project project;
  CRZVideoItem* film = nullptr;
  Editor editor{project.manager};
  VRZVideoTrimBar* const bar = editor.Find<VRZVideoTrimBar>("trimBar");
};

TEST_F(VideoEditor, ChangesNothingWhenCancelledOrOnlyLookedAt) {
  RZVideoEdits edits = film->GetEdits();  // all that a control would round or replace
  // A third of a second has no exact milliseconds, the volume 0.295 lies between 29 and 30
  // percent, and alpha 100 is 39.2 percent of 255. If a control wrote back what it merely shows,
  // the comparison would fail.
  edits.trimStart = 1.0 / 3;
  edits.crop = {11, 13, 301, 211};
  edits.zoom = e_Zoom16x9;
  edits.textOn = edits.imageOn = true;
  edits.text = "<b>Hi</b>";
  edits.fontSize = 33;
  edits.fontColor.setAlpha(100);
  edits.imageX = 300;
  edits.volume = 0.295;
  film->SetEdits(edits);
  project.Title()->UpdateTitleContent();
  const QByteArray before = Files();

  editor.Open(film);
  for (int tab = 0; tab < 6; ++tab) {
    editor.Find<QTabWidget>("tabVideoEdit")->setCurrentIndex(tab);
    // The point differs from tab to tab, so that each time the mouse really moves.
    QTest::mouseMove(editor.Original(), editor.Original()->rect().center() + QPoint(tab, tab));
    QTest::qWait(50);
  }
  editor.Click("btnTrimStartSet");
  // New texts for the labels and lists must not reset a choice, and the typed tags must stay text
  // instead of becoming bold.
  QEvent language(QEvent::LanguageChange);
  QApplication::sendEvent(&editor.dialog, &language);
  EXPECT_EQ(editor.Find<QTextEdit>("edtTxtWaterMarkAdd")->toPlainText(), "<b>Hi</b>");
  editor.dialog.accept();
  EXPECT_EQ(film->GetEdits(), edits);

  // Now with real changes, which Escape has to drop. The files are compared with their state
  // before the first opening, so this covers the accepted dialog as well.
  editor.Open(film);
  editor.Click("btnResetCrop");
  editor.Click("btnMirrow");
  QTest::keyClick(&editor.dialog, Qt::Key_Escape);
  EXPECT_FALSE(editor.dialog.isVisible());
  EXPECT_EQ(film->GetEdits(), edits);
  EXPECT_EQ(Files(), before);
}

TEST_F(VideoEditor, TakesTypedTimesAndNoMistypedOnes) {
  editor.Open(film);
  // The rows build on each other in one dialog. A refused entry therefore repeats the times of the
  // row before: a colon in place of the dot, hour 24, or a word. Milliseconds may be left out, and
  // a start behind the end is moved back to the end, from an hour to 2.5 s.
  const struct {
    const char *field, *typed, *start, *end;
  } cases[] = {
      {"edtTrimEnd", "00:00:02.500", "00:00:00.000", "00:00:02.500"},
      {"edtTrimStart", "00:00:01.001", "00:00:01.001", "00:00:02.500"},
      {"edtTrimStart", "00:00:02:000", "00:00:01.001", "00:00:02.500"},
      {"edtTrimEnd", "24:00:00.000", "00:00:01.001", "00:00:02.500"},
      {"edtTrimEnd", "soon", "00:00:01.001", "00:00:02.500"},
      {"edtTrimStart", "00:00:02", "00:00:02.000", "00:00:02.500"},
      {"edtTrimStart", "01:00:00.000", "00:00:02.500", "00:00:02.500"},
  };
  for (const auto& [field, typed, start, end] : cases) {
    editor.Type(field, typed);
    EXPECT_EQ(Text("edtTrimStart"), start) << typed;
    EXPECT_EQ(Text("edtTrimEnd"), end) << typed;
  }
  // Position 9 is just behind the dot of "00:00:02.500". The keys make a colon of it, and Enter
  // must bring the valid time back.
  editor.Find<QLineEdit>("edtTrimEnd")->setCursorPosition(9);
  QTest::keyClick(editor.Find("edtTrimEnd"), Qt::Key_Backspace);
  QTest::keyClicks(editor.Find("edtTrimEnd"), ":\r");
  EXPECT_EQ(editor.Edits().trimEnd, 2.5);
  EXPECT_EQ(Text("edtTrimEnd"), "00:00:02.500");
  EXPECT_TRUE(editor.dialog.isVisible()) << "Enter only ends the typing";
}

TEST_F(VideoEditor, LetsALaterChoiceReplaceWhatIsStillBeingTyped) {
  editor.Open(film);
  editor.dialog.activateWindow();
  // Types without Enter, so the entry is still open when the next choice comes. The field must
  // really have the focus, which arrives only after the window is activated.
  const auto begin = [&](const char* field, const char* typed) {
    editor.Find(field)->setFocus();
    ASSERT_TRUE(Eventually([&] { return editor.Find(field)->hasFocus(); }));
    QTest::keyClicks(editor.Find(field), typed);
  };
  // The bar's positions 2000 and 8000 stand for 0.6 and 2.4 s of this film, 0.3 ms a step.
  // Clicking by code leaves the focus in the field, so the typing hasn't ended when the button
  // takes the position.
  for (const auto& [field, button, position] :
       {std::tuple("edtTrimStart", "btnTrimStart", 2000), std::tuple("edtTrimEnd", "btnTrimEnd", 8000)}) {
    begin(field, " ");
    bar->setValue(position);
    editor.Click(button);
  }
  begin("edtCropLeftShow", "5");
  editor.Click("btnResetCrop");
  // Leaving the field ends its typing, and the 5 must not come back after the reset.
  editor.Find("btnBoxFinish")->setFocus();
  editor.dialog.accept();
  EXPECT_NEAR(film->GetTrimStartPoint().ToSeconds(), 0.6, 0.001);
  EXPECT_NEAR(film->GetTrimEndPoint().ToSeconds(), 2.4, 0.001);
  EXPECT_EQ(film->GetCrop().left, 0);
}

TEST_F(VideoEditor, HasRoomForItsLongestNumbers) {
  updateSkin();
  // A large film gives the crop fields four digits to show.
  film = Add(PlainFilm("large.mp4", "red", "4096x2160"));
  editor.Open(film);
  for (int tab = 0; tab < 6; ++tab) {
    editor.Find<QTabWidget>("tabVideoEdit")->setCurrentIndex(tab);
    for (const QSpinBox* number : editor.dialog.findChildren<QSpinBox*>()) {
      // Only the fields of the open tab have their final size.
      if (!number->isVisible()) continue;
      const auto* text = number->findChild<QLineEdit*>();
      // The least value counts too, since a minus sign can make it the longer one. Four pixels are
      // left for the cursor and the edge.
      for (const int value : {number->minimum(), number->maximum()})
        EXPECT_LE(text->fontMetrics().horizontalAdvance(QString::number(value)) + 4, text->width())
            << number->objectName().toStdString() << " " << value;
    }
  }
}

TEST_F(VideoEditor, TrimsAtItsHandlesAndPlaysWhatStays) {
  updateSkin();  // it gives the handles their size
  editor.Open(film);
  const auto drag = [&](int from, int to) {
    bar->grab();  // it knows where its handles are when it was painted
    QTest::mousePress(bar, Qt::LeftButton, {}, {from, 8});
    QTest::mouseRelease(bar, Qt::LeftButton, {}, {to, 8});
  };
  bar->grab();
  const int middle = bar->width() / 2;
  // The left end of the track, where the start handle stands at first. Both drags press four
  // pixels left of the point that the handle marks.
  const int first = bar->GetTrimBarRect().center().x() - static_cast<int>(bar->GetLength() / 2);
  drag(first - 4, middle);
  EXPECT_NEAR(editor.Edits().trimStart.ToSeconds(), 1.5, 0.05);
  editor.Click("btnStop");
  // The next drag must end exactly at the play position, so that has to be back at 0 first.
  ASSERT_TRUE(Eventually([&] { return bar->value() == 0; }));
  drag(middle - 4, 0);  // to where the play position is already
  EXPECT_EQ(editor.Edits().trimStart, 0);

  editor.Type("edtTrimStart", "00:00:00.600");
  editor.Type("edtTrimEnd", "00:00:01.200");
  ASSERT_TRUE(Eventually([&] { return editor.Find("btnPlayTrim")->isEnabled(); }));
  editor.Click("btnPlayTrim");
  const auto* play = editor.Find<QAbstractButton>("btnPlay");
  EXPECT_TRUE(play->isChecked());
  // The clip of 0.6 s ends by itself, and then the player returns to its start.
  EXPECT_TRUE(Eventually([&] { return !play->isChecked(); }));
  // The time is unsigned; without the cast, 599 - 600 would wrap to a huge number.
  EXPECT_TRUE(Eventually([&] { return std::abs(int(editor.Original()->GetIPlayerCurTime()) - 600) < 5; }));
}

// A step of the trim bar is 0.7 s of it, and the handle of the play position hides more than a minute.
TEST_F(VideoEditor, FindsEveryMomentOfALongFilm) {
  // Two hours of tiny pictures, five a second, keep the file quick to make.
  editor.Open(Add(Clip(
      "opera.mp4", "-f lavfi -i color=s=64x36:r=5:d=7200 -c:v libx264 -preset ultrafast -pix_fmt yuv420p")));
  editor.Type("edtTrimStart", "00:10:00.000");
  // At 0.72 s a step, 605.4 s lies between steps 840 and 841, which are 604.8 and 605.52 s. So the
  // player and the end set below can only be right if they use the typed time and not the bar.
  editor.Type("edtTrimStart", "00:10:05.400");
  EXPECT_EQ(editor.Original()->GetIPlayerCurTime(), 605400u);
  editor.Click("btnTrimEnd");
  EXPECT_EQ(editor.Edits().trimEnd, 605.4);

  editor.Type("edtTrimEnd", "00:20:00.000");
  bar->setValue(833);  // a little before the clip
  ASSERT_TRUE(Eventually([&] { return editor.Find("btnPlayTrim")->isEnabled(); }));
  editor.Click("btnPlayTrim");
  // Step 833 is 599.76 s; playing the clip must jump ahead to its start.
  EXPECT_GE(editor.Original()->GetIPlayerCurTime(), 605400u);
}

TEST_F(VideoEditor, ShowsTheCropThatTheFilmAccepted) {
  editor.Open(film);
  editor.Set("edtCropLeftShow", 100);
  // The film is 320 by 240, and the right edge stays where it is: 320 - 100 = 220.
  EXPECT_EQ(editor.Number("edtCropWidthShow"), 220);
  // Too narrow, so the old width returns. Left 288 would leave 32 pixels, and the film stops at
  // 280, which leaves 40.
  editor.Set("edtCropWidthShow", 35);
  EXPECT_EQ(editor.Number("edtCropWidthShow"), 220);
  editor.Set("edtCropLeftShow", 288);
  EXPECT_EQ(editor.Edits().crop, (rect_t{280, 0, 320, 240}));
  editor.Set("edtCropLeftShow", 5);
  // 5 + 320 goes past the right edge. The film keeps the edge at 320, and the field has to correct
  // itself to 315.
  editor.Type("edtCropWidthShow", "320");
  EXPECT_EQ(editor.Edits().crop, (rect_t{5, 0, 320, 240}));
  EXPECT_EQ(editor.Number("edtCropWidthShow"), 315) << "though it has the focus";
  editor.dialog.GetEditVideoItem()->SetCrop(10, 20, 110, 220);  // as a drag in the original view does
  EXPECT_TRUE(Eventually([&] { return editor.Number("edtCropHeightShow") == 200; }));
}

TEST_F(VideoEditor, KeepsATextAsOpaqueAsItWasSet) {
  editor.Open(film);
  editor.Click("cbxTxtWatermarkEnable");
  editor.Set("edtTxtWatermarkAlpha", 49);
  // Two steps lead from 49 to 51 percent, which is alpha 130. Back in percent that is 50.98; if
  // each change of the position cut it to 50 and converted it again, the text would fade step by
  // step.
  for (int step = 0; step < 2; ++step) QTest::keyClick(editor.Find("sldTxtWatermarkAlpha"), Qt::Key_Right);
  for (int x = 1; x < 20; ++x) editor.Set("edtTxtWatermarkHorPos", x);
  EXPECT_EQ(editor.Edits().fontColor.alpha(), 130);
  editor.Choose("cbbxTxtWatermarkColor", "Red");
  EXPECT_EQ(editor.Number("edtTxtWatermarkAlpha"), 100);
}

TEST_F(VideoEditor, MutesAndGivesTheVolumeBack) {
  editor.Open(film);
  editor.Set("edtAudioVolumeShow", 29);
  editor.Click("btnAudioMute");
  EXPECT_EQ(editor.Edits().volume, 0);
  // Another audio control ends the silence, and the volume from before returns.
  editor.Click("cbxAudioReplaceEnable");
  EXPECT_EQ(editor.Edits().volume, 0.29);
  // In doubles 0.29 * 100 is slightly less than 29, so cutting instead of rounding would show 28.
  EXPECT_EQ(editor.Number("edtAudioVolumeShow"), 29);
  EXPECT_FALSE(editor.Find<QAbstractButton>("btnAudioMute")->isChecked());
}

TEST_F(VideoEditor, ResetsAllButTheFlips) {
  // Taken before any change, as the state that the six resets have to restore.
  RZVideoEdits fresh = film->GetEdits();
  editor.Open(film);
  editor.Type("edtTrimStart", "00:00:01.000");
  for (const char* button : {"btnMirrow", "cbxTxtWatermarkEnable", "btnTxtWatermarkItalic",
                             "cbxImgWatermarkEnable", "cbxEffectDeinterace", "cbxAudioReplaceEnable"})
    editor.Click(button);
  // Fields and lists on hidden tabs are found as well, so each tab has something to reset.
  for (QSpinBox* number : editor.dialog.findChildren<QSpinBox*>()) number->setValue(70);
  for (QComboBox* list : editor.dialog.findChildren<QComboBox*>()) list->setCurrentIndex(1);
  for (const char* tab : {"Trim", "Crop", "TxtWatermark", "ImgWatermark", "Effect", "Audio"})
    editor.Click(QByteArray("btnReset") + tab);
  fresh.mirror = true;
  EXPECT_EQ(editor.Edits(), fresh);
}

TEST_F(VideoEditor, ShowsNothingOfOneFilmInTheNext) {
  // Its height allows a mark at 1100, far below the first film's 240 rows. That value and its
  // range must not stay behind.
  CRZVideoItem* tall = Add(PlainFilm("tall.mp4", "red", "50x1200"));
  CRZVideoItem* song = Add(Clip("song.wav", "-f lavfi -i sine=duration=2"));
  film->SetTrimEndPoint(0.3);
  editor.Open(tall);
  editor.Type("edtTrimStart", "00:00:00.800");
  editor.Click("cbxImgWatermarkEnable");
  editor.Set("edtImgWatermarkTopShow", 1100);
  EXPECT_EQ(editor.Edits().imageY, 1100);
  EXPECT_TRUE(Eventually([&] { return OutputIs(Qt::red); }));
  editor.dialog.accept();

  editor.Open(song);
  // Checked without waiting: a song has no picture, and the red of the film before must be gone at
  // once.
  EXPECT_TRUE(OutputIs(Qt::black));
  EXPECT_FALSE(editor.Find("pageCrop")->isEnabled());
  editor.Type("edtTrimEnd", "00:00:01.500");
  editor.Set("edtAudioVolumeShow", 50);
  editor.dialog.accept();
  EXPECT_EQ(song->GetTrimEndPoint(), 1.5);
  EXPECT_EQ(song->GetVolume(), 0.5);

  editor.Open(film);
  EXPECT_EQ(editor.Edits(), film->GetEdits());
  EXPECT_TRUE(editor.Find("pageCrop")->isEnabled());
  EXPECT_EQ(editor.Number("edtImgWatermarkTopShow"), 0);
  EXPECT_EQ(bar->GetTrimStartPercent(), 0);
  // 0.3 s of the 3 s film is a tenth of the bar.
  EXPECT_NEAR(bar->GetTrimEndPercent(), 0.1, 0.01);
}

TEST_F(VideoEditor, NamesAFileThatCannotBeReadAndKeepsWhatItHad) {
  const QString song = Clip("song.wav", "-f lavfi -i sine=duration=2");
  const QString logo = Clip("logo.png", "-f lavfi -i color=white:size=32x32 -frames:v 1");
  editor.Open(film);
  editor.Click("cbxImgWatermarkEnable");
  editor.Click("cbxAudioReplaceEnable");
  editor.Browse("btnImgWatermarkBrowse", logo);
  editor.Browse("btnAudioReplaceBrowse", song);
  const QString half = project.folder.filePath("half.jpg");
  // Copied first, because the resizing cuts the file itself. Half of it still begins like a
  // picture, so a look at its start alone would accept it.
  ASSERT_TRUE(QFile::copy(Clip("photo.jpg", "-f lavfi -i testsrc=s=320x240 -frames:v 1"), half));
  ASSERT_TRUE(QFile::resize(half, QFileInfo(half).size() / 2));
  // Answers the three messages to come with OK and keeps their texts. It must exist before the
  // first bad file is chosen, as a message waits for its answer.
  const User user({User::Buttons::Ok, User::Buttons::Ok, User::Buttons::Ok});
  editor.Browse("btnImgWatermarkBrowse", song);
  editor.Browse("btnAudioReplaceBrowse", logo);
  editor.Browse("btnImgWatermarkBrowse", half);
  EXPECT_TRUE(user.said.value(0).contains(song));
  EXPECT_TRUE(user.said.value(2).contains(half));
  EXPECT_EQ(editor.Edits().imagePath, logo);
  EXPECT_EQ(editor.Edits().audioPath, song);
}

TEST_F(VideoEditor, LosesNothingWhenTheFilmVanishes) {
  const QString path = project.folder.filePath("stick.mp4");
  QFile::copy(SmallFilm(), path);
  film = Add(path);
  // Read into memory now, since accepting may write the file again.
  const QImage thumbnail(film->GetThumbnailPicPath());
  editor.Open(film);
  QFile::remove(path);
  editor.Set("edtEffectBrightnessShow", 30);
  editor.Click("btnPlay");
  editor.dialog.accept();
  EXPECT_EQ(film->GetBrightness(), 30);
  EXPECT_EQ(QImage(film->GetThumbnailPicPath()).size(), thumbnail.size());

  // Only the new opening has to report the missing file, by its path, and the brightness accepted
  // without it is still there.
  const User user({User::Buttons::Ok});
  editor.Open(film);
  EXPECT_TRUE(Eventually([&] { return user.said.value(0).contains(path); }));
  EXPECT_EQ(editor.Number("edtEffectBrightnessShow"), 30);
}

}  // namespace
