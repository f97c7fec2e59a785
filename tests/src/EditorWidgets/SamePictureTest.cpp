/*
 * Checks that an edited film looks the same wherever it is shown. Each film shape runs two tests:
 * one applies the controls singly to the unedited film, the other applies them all and makes a
 * real disc. Accept compares the thumbnail with the editor's output view and the Source player,
 * and the tests then hold the timeline or the disc against that thumbnail. Pictures of different
 * sizes are compared by their proportions and their coarse colours, within a tolerance that the
 * tests set.
 */
#include <QTextEdit>

#include "main/CBurning.h"
#include "src/EditorWidgets/Editor.h"
#include "src/OutputWidget/User.h"
#include "src/Preview/PlayerView.h"

// Output view, thumbnail, Source player and disc show an edited film alike.

namespace {

// Three seconds, each a picture of its own, so that nobody has to hit one frame.
QString Film(const std::string& shape) {
  // The last shape has pixels that aren't square: 360 * 64 / 45 = 512, so it is shown as 512 by
  // 288, which is 16:9.
  const std::string picture = shape == "landscape"  ? "640x360"
                              : shape == "portrait" ? "270x480"
                                                    : "360x288,setsar=64/45";
  return Clip((shape + ".mp4").c_str(), ("-f lavfi -i testsrc2=rate=1:duration=3:size=" + picture +
                                         ",fps=25,scroll=hpos=0.1 -f lavfi -i sine=duration=3 -c:v libx264 "
                                         "-preset ultrafast -crf 10 -pix_fmt yuv420p")
                                            .c_str());
}

QString Logo() { return Clip("logo.png", "-f lavfi -i color=white:size=32x32 -frames:v 1"); }

void WriteText(const Editor& editor) {
  editor.Click("cbxTxtWatermarkEnable");
  // The tag is left open on purpose of the comparison: a view that read it as markup would show
  // other letters than the rest.
  editor.Find<QTextEdit>("edtTxtWaterMarkAdd")->setPlainText("<b>WM");
  editor.Choose("cbbxTxtWatermarkSize", "72");
  editor.Choose("cbbxTxtWatermarkColor", "White");
  editor.Click("btnTxtWatermarkBold");
  editor.Click("btnTxtWatermarkUdrLine");
  editor.Set("edtTxtWatermarkHorPos", 30);
  editor.Set("edtTxtWatermarkVerPos", 100);
  editor.Set("edtTxtWatermarkAlpha", 80);
}

void LayOver(const Editor& editor, const QString& file) {
  editor.Click("cbxImgWatermarkEnable");
  editor.Browse("btnImgWatermarkBrowse", file);
  editor.Set("edtImgWatermarkLeftShow", 70);
  editor.Set("edtImgWatermarkTopShow", 20);
  editor.Set("edtImgWatermarkWidthShow", 120);
  editor.Set("edtImgWatermarkHeightShow", 80);
}

// Fits into each of the shapes: the right edge is 21 + 201 = 222 of at least 270, the lower one 33
// + 221 = 254 of at least 288.
void Crop(const Editor& editor) {
  editor.Set("edtCropLeftShow", 21);
  editor.Set("edtCropTopShow", 33);
  editor.Set("edtCropWidthShow", 201);
  editor.Set("edtCropHeightShow", 221);
}

using Edit = std::function<void(const Editor&)>;
// The edit keeps the pointer and not a copy of the name, so give it literals. The same goes for
// the two below.
Edit Clicks(const char* button) {
  return [=](const Editor& editor) { editor.Click(button); };
}
Edit Sets(const char* field, int value) {
  return [=](const Editor& editor) { editor.Set(field, value); };
}
Edit Chooses(const char* list, const char* entry) {
  return [=](const Editor& editor) { editor.Choose(list, entry); };
}

// One test starts anew for each entry, the other applies them all in this order to one dialog, so
// an entry must also work on top of those before it.
const std::pair<const char*, Edit> controls[] = {
    {"trim", [](const Editor& editor) { editor.Type("edtTrimStart", "00:00:01.200"); }},
    {"crop", Crop},
    {"4:3", Chooses("cbbxCropZoom", "4:3")},
    {"mirror", Clicks("btnMirrow")},
    {"flip", Clicks("btnVerReverse")},
    {"brightness", Sets("edtEffectBrightnessShow", 20)},
    {"contrast", Sets("edtEffectContrastShow", -30)},
    {"saturation", Sets("edtEffectSaturationShow", -40)},
    {"effect", Chooses("cbbxEffectSelect", "Invert")},
    {"text", WriteText},
    {"picture", [](const Editor& editor) { LayOver(editor, Logo()); }},
};

double ShapeOf(const QImage& picture) { return double(picture.width()) / picture.height(); }

// Alike in their proportions, and in their colours everywhere.
testing::AssertionResult Alike(const QImage& a, const QImage& b, double tolerance) {
  // Scaling to 32 by 32 evens out sharp edges and coding noise and makes any two sizes comparable.
  // It also hides a wrong shape, which is why the proportions are compared separately, to within 2
  // percent.
  const auto small = [](const QImage& picture) {
    return picture.scaled(32, 32, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  };
  const double difference = Difference(small(a), small(b));
  return (difference < tolerance && std::abs(ShapeOf(a) / ShapeOf(b) - 1) < 0.02
              ? testing::AssertionSuccess()
              : testing::AssertionFailure())
         << "colours " << difference << " apart, shapes " << ShapeOf(a) << " and " << ShapeOf(b);
}

testing::AssertionResult ComesToShow(const std::function<QImage()>& view, const QImage& picture,
                                     double tolerance) {
  // The answer is dropped; the comparison is made once more, so that a failure tells how far apart
  // the last pictures were.
  Eventually([&] { return bool(Alike(view(), picture, tolerance)); });
  return Alike(view(), picture, tolerance);
}

// The film on the television's screen, when it has these proportions. Beside it there must be black.
QImage OnScreen(const QImage& frame, bool wide, QSize proportions) {
  // A disc's frame is stored at one size for both screens, so it is stretched to 16:9 or 4:3
  // first. A film of 640x360 then fills 768x432 of the narrow screen, with 72 black rows above and
  // below.
  const QImage screen = frame.scaled(wide ? 1024 : 768, 576, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  QRect place({}, proportions.scaled(screen.size(), Qt::KeepAspectRatio));
  place.moveCenter(screen.rect().center());
  int lit = 0;
  for (int y = 0; y < screen.height(); y += 4)
    for (int x = 0; x < screen.width(); x += 4)
      lit += !place.adjusted(-10, -10, 10, 10).contains(x, y) && !Near(screen.pixelColor(x, y), Qt::black);
  EXPECT_EQ(lit, 0);
  return screen.copy(place);
}

class SamePicture : public testing::TestWithParam<const char*> {
 protected:
  SamePicture() {
    // The import reports its end by a signal, so the loop is connected before it starts and waits
    // for it.
    QEventLoop loop;
    QObject::connect(&project.sources, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop,
                     &QEventLoop::quit);
    project.sources.slot_ImportMediaFiles({Film(GetParam())}, -1, -1);
    loop.exec();
    film = dynamic_cast<CRZVideoItem*>(title->Child(0));
  }

  QImage OutputView() const { return editor.Output()->grab(editor.Output()->GetResultAreaRect()).toImage(); }

  // Presses OK, and returns the thumbnail once the output view and the Source player were like it.
  QImage Accept() {
    // Stores the edits while the dialog is still open, so that its output view can be compared
    // with the new thumbnail. Accepting the dialog below stores them once more, by the connection
    // that Editor makes.
    project.sources.slot_videoEditDlg_accepted(film, editor.dialog.GetEditVideoItem());
    const QImage thumbnail(film->GetThumbnailPicPath());
    EXPECT_TRUE(ComesToShow([&] { return OutputView(); }, thumbnail, tolerance)) << "output view";
    editor.dialog.accept();

    player.view.SetSourceItem(film);
    // The thumbnail shows the film where its trim begins, so the player has to go there.
    player.view.Seek(film->GetTrimStartPoint().ToMillisecond());
    EXPECT_TRUE(ComesToShow([&] { return player.Picture().copy(player.view.GetCRZDrawFrameRect()); },
                            thumbnail, tolerance))
        << "Source player";
    // The player lets go of the film before the next round changes it.
    player.view.SetSourceItem(nullptr);
    return thumbnail;
  }

  // Declared in the order of need: the project uses the services, and the title and the editor use
  // the project.
  CServices services{QCoreApplication::applicationDirPath()};
  CProject project{services, QCoreApplication::applicationDirPath()};
  CRZTitleItem* const title = project.data.GetTitleItemByIndex(0);
  CRZVideoItem* film = nullptr;
  double tolerance = 4;
  Editor editor{project.sources};
  PlayerView player{{480, 360}};
};

TEST_P(SamePicture, ForEachControl) {
  const RZVideoEdits untouched = film->GetEdits();
  const QImage plain(film->GetThumbnailPicPath());
  for (const auto& [name, edit] : controls) {
    SCOPED_TRACE(name);
    film->SetEdits(untouched);
    editor.Open(film);
    edit(editor);
    EXPECT_NE(editor.Edits(), untouched);
    // The original view shows the film without its edits. Only a crop or a later start may change
    // it, so those two are left out.
    if (editor.Edits().crop == untouched.crop && editor.Edits().trimStart == 0) {
      VRZFramePlayer* original = editor.Original();
      EXPECT_TRUE(ComesToShow([&] { return original->grab(original->GetCRZDrawFrameRect()).toImage(); },
                              plain, tolerance))
          << "original view";
    }
    const QImage thumbnail = Accept();
    // Without this, a control that does nothing anywhere would pass.
    EXPECT_NE(thumbnail, plain);
    for (const bool wide : {false, true}) {
      film->UpdateQvlFile(true, wide);
      // The opened source is a temporary that lives to the end of this statement, long enough for
      // the picture to be taken.
      const QImage frame = PictureOf(OpenSource(film->GetQvlFilePath().toStdString()).get(), 0);
      EXPECT_TRUE(Alike(OnScreen(frame, wide, thumbnail.size()), thumbnail, tolerance))
          << "timeline, wide " << wide;
    }
  }
}

TEST_P(SamePicture, ForAllControlsOnAFinishedDisc) {
  tolerance = 8;  // so little is left of the film that half a pixel counts
  editor.Open(film);
  for (const auto& [name, edit] : controls) edit(editor);
  editor.Browse("btnImgWatermarkBrowse", Film("portrait"));  // a film over the film
  // The end goes first, then the start: 2.8 - 1.4 leaves the 1.4 s that the disc has to last.
  editor.Type("edtTrimEnd", "00:00:02.800");
  editor.Type("edtTrimStart", "00:00:01.400");
  editor.Click("cbxEffectDeinterace");
  editor.Click("cbxAudioReplaceEnable");
  const QString tone = Clip("tone.wav", "-f lavfi -i sine=duration=0.5,volume=4 -ac 2");
  editor.Browse("btnAudioReplaceBrowse", tone);
  editor.Set("edtAudioVolumeShow", 50);
  const QImage thumbnail = Accept();

  const QTemporaryDir folder;
  project.output.SetOutputPath(folder.path());
  project.output.SetEnableDisc(false);
  project.output.SetEnableISO(false);
  project.output.SetEnableDVDFloder(true);
  project.output.SetMenuMode(e_WithoutMenus);
  QWidget window;
  CBurning burning(&window, services, project);
  // Must be there before the click, since it answers the message that comes up meanwhile.
  const User user({User::Buttons::Ok});
  burning.GetPage()->findChild<QAbstractButton*>("btnOutput")->click();

  const auto disc = OpenSource(folder.filePath("My DVD/VIDEO_TS/VTS_01_1.VOB").toStdString());
  ASSERT_TRUE(disc);
  const bool wide = project.menus.GetDVDRatio() == e_Ratio16x9;
  // 200 ms into the disc is 1.6 s into the film, still in the same second, and so the same
  // picture, as the start at 1.4 s.
  EXPECT_TRUE(Alike(OnScreen(PictureOf(disc.get(), 200), wide, thumbnail.size()), thumbnail, tolerance));
  EXPECT_NEAR(disc->GetDuration(), 1400, 100);
  // The tone lasts only 0.5 s, so sound between 0.7 and 1.2 s proves that it repeats. Half the
  // loudness of the original tone is the 50 percent set above.
  EXPECT_NEAR(Loudness(disc.get(), 700, 1200) / Loudness(OpenSource(tone.toStdString()).get(), 0, 400), 0.5,
              0.05);
}

// The shape becomes part of the test's name, which allows only letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Films, SamePicture, testing::Values("landscape", "portrait", "anamorphic"),
                         [](const auto& film) { return film.param; });

}  // namespace
