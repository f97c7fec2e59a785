/*
 * Drives the real main window through one long session, then reads the result back from disc to
 * check that each edit survived. The steps build on one another: import fills the rows that the
 * two editors open, and the template is chosen before its heading is retyped. Pictures of the menu
 * page taken between steps are later compared with the menu that the disc player shows. The
 * expected numbers all follow from the source clips and the edits, a four second film followed by
 * two slides of three seconds.
 */
#include <gmock/gmock.h>

#include <QFileDialog>
#include <QGraphicsTextItem>
#include <QLabel>
#include <QListWidget>
#include <QProgressDialog>
#include <QTableWidget>

#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"
#include "Person.h"
#include "Preview/dvd/VRZDVDPreviewPlayer.h"
#include "QtBased/windows/SkinStyle.h"
#include "QtBased/windows/VRichMessageBox.h"
#include "SourceDataWidget/VRZSourceDataItemWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"
#include "main/CurrentSkin.h"
#include "main/RZMainWindow.h"
#include "platform/disc/author/DiscPlayer.h"
#include "road/Road.h"
#include "src/EditorView.h"

namespace {

using namespace Person;
using Buttons = QDialogButtonBox;

void Agree(QDialog* question) { Answers(question, Buttons::Yes); }

// The whole program, from its empty window to a disc that has all that was done to it.
class WholeProgram : public Road {
 protected:
  // The style and skin are set before the window is built, so its widgets are created with them in
  // place.
  WholeProgram() {
    QApplication::setStyle(new SkinStyle);
    updateSkin();
    window = new RZMainWindow(CreateProductPlatform());
    window->run();
  }
  ~WholeProgram() { delete window; }

  // A film that is red for two seconds, then lime at the left and blue at the right for four; and two photos.
  void Import() {
    const auto photo = [](const std::string& colour) {
      return "-f lavfi -i color=" + colour + ":s=1280x720 -frames:v 1";
    };
    QString names;
    // The red box is drawn last and over the whole frame, so it hides lime and blue until t
    // reaches 2. Any red left on the disc would therefore mean that the trim was lost.
    for (const std::string& file :
         {MakeClip("a.mp4",
                   "-f lavfi -i \"color=lime:s=640x360:r=30:d=6,drawbox=320:0:320:360:blue:fill,"
                   "drawbox=0:0:640:360:red:fill:enable='lt(t,2)'\" -f lavfi -i sine=d=5"),
          MakeClip("b.jpg", photo("yellow")), MakeClip("c.jpg", photo("magenta"))})
      names += QString("\"%1\" ").arg(file.c_str());
    Uses<QFileDialog>([&] { Clicks(window, "btnImport"); },
                      [&](QFileDialog* files) {
                        // Each path is in quotes so that one line can name several files. The
                        // final newline is typed as Return, which accepts the dialog.
                        Clicks(files, "fileNameEdit");
                        Types(names.trimmed() + "\n");
                      });
    // The row count is tested first, so the progress dialog is looked up only once three rows
    // exist. A failed ASSERT leaves only this method, and the test body goes on.
    ASSERT_TRUE(
        Sees([&] { return Rows().size() == 3 && window->findChild<QProgressDialog*>()->isHidden(); }));
  }

  QList<VRZSourceDataWidgetItem*> Rows() const {
    return window->findChild<VRZSourceTreeWidget*>()->AllRows();
  }
  void PressPencil(int row) {
    // The row is clicked before its pencil, and Finds then waits until the pencil is visible and
    // enabled. Row 1 opens the film editor and row 2 the slideshow editor, which holds both
    // photos.
    Clicks(Rows()[row]->GetViewWidget(), "lblDuration");
    Clicks(Rows()[row]->GetViewWidget(), "btnEdit");
  }

  void TrimAndMirrorTheFilm() {
    Uses<VRZVideoEditorDlg>([&] { PressPencil(1); },
                            [](QDialog* editor) {
                              Clicks(editor, "edtTrimStart");
                              Types("00:00:02.000");
                              Clicks(editor, "btnTrimStartSet");
                              Clicks(editor, "btnMirrow");
                              Answers(editor, Buttons::Ok);
                            });
  }

  void ReorderTimeAndCaptionTheSlides() {
    Uses<VRZSlideShowEditDlg>([&] { PressPencil(2); },
                              [](QDialog* editor) {
                                auto* slides = Finds<QListWidget>(editor, "lstImages");
                                // Item rectangles are in viewport coordinates, so the click has to
                                // go to the viewport and not to the list itself.
                                Clicks(slides->viewport(), slides->visualItemRect(slides->item(1)).center());
                                Clicks(editor, "btnMoveUp");
                                Clicks(editor, "sbDuration");
                                // Tab takes the focus out of the spin box, which makes it commit
                                // the typed value before the next click.
                                Types("3\t");
                                Clicks(editor, "btnEffectApply");
                                OpensTab(editor, "tbEdit", 1);
                                Clicks(editor, "edtText");
                                Types("Summer at the lake");
                                Answers(editor, Buttons::Ok);
                              });
  }

  void ChooseTemplate(const char* name) {
    auto* strip = Finds<QTableWidget>(window, "tbMenuStyle");
    QTableWidgetItem* cell = strip->findItems(name, Qt::MatchExactly).at(0);
    // The message box is answered from the timer in Uses, because the double click may not return
    // until the box is closed.
    Uses<VRichMessageBox>(
        [&] {
          const QPoint at = strip->visualItemRect(cell).center();
          Clicks(strip->viewport(), at);
          QTest::mouseDClick(strip->viewport(), Qt::LeftButton, {}, at);
        },
        Agree);
  }

  // Returns where on the page it then stands.
  QRect Retype(const QString& text, const QString& with) {
    auto* view = Finds<QGraphicsView>(Finds(window, "wMenuEditor"), {});
    for (QGraphicsItem* item : view->items())
      if (auto* words = dynamic_cast<QGraphicsTextItem*>(item); words && words->toPlainText() == text) {
        Clicks(view->viewport(), view->mapFromScene(words->sceneBoundingRect().center()));
        Types(with);
        // Measured after typing, since the new words can be wider or narrower than the old. The
        // rectangle is in scene coordinates, and the test uses it unchanged as pixels of the page
        // picture.
        return words->sceneBoundingRect().toRect();
      }
    ADD_FAILURE() << "no such text";
    return {};
  }

  void MakeFiveChapters() {
    Uses<VRZChapterSettingDlg>([&] { Clicks(window, "btnCreateChapter"); },
                               [](QDialog* chapters) {
                                 Clicks(chapters, "rbtnInsertEvenly");
                                 Clicks(chapters, "spbChapterCount");
                                 Types("5\t");
                                 // A dialog within a dialog: the inner Uses ignores the chapter
                                 // dialog, because the cast accepts only a VRichMessageBox, and
                                 // the outer timer has already stopped.
                                 Uses<VRichMessageBox>([=] { Clicks(chapters, "btnInsertEvenly"); }, Agree);
                                 Answers(chapters, Buttons::Ok);
                               });
  }

  void PreviewTheTitle() {
    Clicks(window, "btnPreviewPage");
    auto* player = Finds<VRZDVDPreviewPlayer>(window, {});
    Clicks(player, "btnEnter");
    const auto* time = Finds<QLabel>(player, "lblPlayTime");
    // The total is 4 s of trimmed film plus 2 x 3 s of slides. A start other than zero shows that
    // playback really moves on.
    EXPECT_TRUE(Sees(
        [=] { return time->text().endsWith("/00:00:10.000") && !time->text().startsWith("00:00:00.000"); }));
  }

  // Returns the folder with what was written.
  std::string Write() {
    Clicks(window, "btnBurnPage");
    Uses<VRichMessageBox>([&] { Clicks(window, "btnOutput"); },
                          [](QDialog* result) {
                            // Uses takes whichever VRichMessageBox appears, so the caption tells
                            // whether the output succeeded. A mismatch is not fatal, and the box
                            // still gets closed.
                            EXPECT_EQ(result->findChild<QLabel*>("lblCaption")->text(),
                                      "Output task complete");
                            Answers(result, Buttons::Ok);
                          });
    return window->findChild<QWidget*>("edtOutputPath")->property("text").toString().toStdString();
  }

  RZMainWindow* window;
};

// Counts the pixels where some channel is off by more than 90, which leaves room for lossy video.
// Blue decoded as (20, 10, 200) differs by at most 55 and passes, while lime against blue differs
// by 255 and counts. An empty rectangle gives 0.
int PixelsUnlike(const QImage& picture, QRect place, const std::function<QColor(QPoint)>& wanted) {
  int count = 0;
  for (int y = place.top(); y <= place.bottom(); ++y)
    for (int x = place.left(); x <= place.right(); ++x) {
      const QColor a = picture.pixelColor(x, y), b = wanted({x, y});
      count +=
          std::max({qAbs(a.red() - b.red()), qAbs(a.green() - b.green()), qAbs(a.blue() - b.blue())}) > 90;
    }
  return count;
}

int PixelsUnlike(const QImage& picture, QRect place, const char* colour) {
  return PixelsUnlike(picture, place, [wanted = QColor(colour)](QPoint) { return wanted; });
}

// Both pictures are read at the same coordinates, so they must have the same size.
int PixelsUnlike(const QImage& picture, QRect place, const QImage& other) {
  return PixelsUnlike(picture, place, [&](QPoint at) { return other.pixelColor(at); });
}

TEST_F(WholeProgram, TheDiscHasAllThatAPersonDid) {
  Import();
  TrimAndMirrorTheFilm();
  ReorderTimeAndCaptionTheSlides();
  Clicks(window, "btnMenuPage");
  // Takes a new picture at each call, so the place of each call among the steps decides what it
  // shows.
  const auto page = [&] { return EditorView(*Finds<VRZMenuEditWidget>(window, "wMenuEditor")); };
  const QImage first = page();
  ChooseTemplate("Paper Garden");
  const QImage untouched = page();
  const QRect heading = Retype("Our Day", "Mia & Tom");
  const QImage edited = page();
  MakeFiveChapters();
  PreviewTheTitle();
  const std::string output = Write(), folder = output + "/My DVD";

  for (const std::string& disc : {folder, output + "/My DVD.iso"}) {
    SCOPED_TRACE(disc);
    // The quotes keep the space in the path from splitting it for the shell. The pattern stops at
    // the first decimal, so hundredths may vary a little.
    EXPECT_THAT(Read("lsdvd '" + disc + "' 2>&1"),
                testing::ContainsRegex("Title: 01, Length: 00:00:10.0.* Chapters: 05"));
    CDiscPlayer player(disc);
    // Scaled to the size of the editor pictures, because the comparisons go pixel by pixel and
    // heading is measured on the editor page.
    const QImage menu =
        player.Menu().picture.scaled(edited.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    EXPECT_GT(PixelsUnlike(menu, menu.rect(), first), 100000) << "the template";
    // The heading area has to differ from the page before retyping and match the one after it, so
    // together the two checks show that the new words reached the disc.
    EXPECT_GT(PixelsUnlike(menu, heading, untouched), 500);
    EXPECT_LT(PixelsUnlike(menu, heading, edited), 50);
    player.Press(1);
    // This area lies in the left part of the picture. Without the trim it would start red, and
    // without the mirroring it would be lime.
    EXPECT_EQ(PixelsUnlike(player.Screen(), {20, 20, 300, 500}, "blue"), 0) << "trimmed and mirrored";
    EXPECT_EQ(player.Title(), 1);
  }
  const QRect all(20, 20, 984, 536);
  // At 5 s the film has been over for one second and the first slide, from 4 to 7 s, is showing.
  // What is not magenta there should be lettering.
  const int letters = PixelsUnlike(Screen(folder, 1, 5, true), all, "magenta");
  EXPECT_GT(letters, 300) << "the caption";
  // The area has 984 x 536 = 527424 pixels, and nearly all would count if the yellow photo came
  // first.
  EXPECT_LT(letters, 30000) << "the second photo comes first";
  // 7.5 s falls in the second slide, from 7 to 10 s. Zero also means that the caption is not on
  // this one.
  EXPECT_EQ(PixelsUnlike(Screen(folder, 1, 7.5, true), all, "yellow"), 0);
}

}  // namespace
