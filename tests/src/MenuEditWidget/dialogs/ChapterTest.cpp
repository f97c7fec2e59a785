/*
 * Tests the dialog that divides titles into chapters, together with the manager that receives the
 * result. The fixture imports two clips into one title, opens the dialog on it and connects the
 * dialog's signal to the manager. Changes are made to the dialog's own copies, which GetEditTitles
 * returns, and reach the project's titles only on accepting. Hands works the widgets, and User
 * answers the questions and records what was said.
 */
#include <QListWidget>
#include <QSlider>
#include <QSpinBox>

#include "Hands.h"
#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"
#include "src/Menus.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

QString Plain(const char* colour, double seconds) {
  // Five pictures a second make each last 200 ms. The name is built from both arguments, as in
  // red6.4.mp4, so clips of different colour or length do not collide.
  const QString source = QString("-f lavfi -i color=%1:s=64x48:r=5:d=%2").arg(colour).arg(seconds);
  return Clip(QString("%1%2.mp4").arg(colour).arg(seconds).toUtf8(), source.toUtf8());
}

// The title is 4 s of blue followed by 6.4 s of red, 10.4 s in all, so the colour of a picture
// tells which side of 4 s it was taken from.
struct Chapters : testing::Test, MenuProject {
  Chapters() {
    Start();
    Import({Plain("blue", 4), Plain("red", 6.4)});
    dialog.SetSourceDataNode(&data);
    QObject::connect(&dialog, &VRZChapterSettingDlg::signal_setTitleChapters, &manager,
                     &CRZMediaSrcMgr::slot_setTitleChapters);
  }
  // Also used to open the dialog again without closing it. The Hands it returns refers to the one
  // dialog of the fixture.
  Hands Open(int title = 0) {
    dialog.SetEditTitleItem(Title(title));
    return Hands(dialog);
  }
  static std::vector<int> Starts(const CRZTitleItem* title) {
    std::vector<int> starts;
    for (const CRZChapterItem* chapter : title->GetChapters())
      starts.push_back(chapter->GetStartPoint().ToMillisecond());
    return starts;
  }
  // Agrees, and returns what else was said.
  std::string Divide(Hands& hands, bool byLength, int value) {
    hands.Click(byLength ? "rbtnInsertByDuration" : "rbtnInsertEvenly");
    if (byLength)
      hands.SetTime("tEdtDuration", value);
    else
      hands.Find<QSpinBox>("spbChapterCount")->setValue(value);
    // Must exist before the click. Its first message is the question about replacing chapters, so
    // a complaint is the second, and value(1) gives an empty string if there was none.
    User user({User::Buttons::Yes});
    hands.Click(byLength ? "btnInsertByDuration" : "btnInsertEvenly");
    return user.said.value(1).toStdString();
  }

  VRZChapterSettingDlg dialog{Manager()};
};

TEST_F(Chapters, AreMadeOnlyAsADiscCanHaveThem) {
  // Run in this order on one open dialog. A refused case keeps the chapters of the one before,
  // which is why {0, 5000} is repeated three times. Four even parts of 10.4 s are 2.6 s each.
  const struct {
    bool byLength;
    int value;
    std::vector<int> starts;
    const char* said = "";
  } cases[] = {
      {true, 3, {0, 3000, 6000, 9000}},
      {true, 5, {0, 5000}},  // and none for the last 0.4 s
      {true, 1, {0, 5000}, "longer than or equal to 1s"},
      {true, 11, {0, 5000}, "shorter than title duration"},
      {false, 10, {0, 5000}, "longer than or equal to 1s"},
      {false, 4, {0, 2600, 5200, 7800}},
      {false, 1, {0}},
  };
  Hands hands = Open();
  for (const auto& one : cases) {
    const std::string said = Divide(hands, one.byLength, one.value);
    EXPECT_THAT(said, HasSubstr(one.said));
    // Needed besides the line above, because every string contains an empty one.
    EXPECT_EQ(said.empty(), !*one.said) << said;
    EXPECT_EQ(Starts(dialog.GetEditTitles().front()), one.starts) << one.value;
  }
  // The copy holds only the chapter at 0 by now. Of these places 7000 and 1000 are taken, in order
  // of time. 0 exists already, 800 and 7800 are less than 1 s after another chapter, and 10000
  // leaves only 0.4 s to the end.
  for (const unsigned ms : {0, 800, 7000, 1000, 7800, 10000}) {
    hands.Seek(ms);
    hands.Click("btnInsert");
  }
  {
    User user({User::Buttons::No});
    hands.Click("btnInsertEvenly");
  }
  EXPECT_THAT(Starts(Title()), ElementsAre(0, 4000)) << "so far only the copy changed";
  ASSERT_TRUE(hands.Ok());
  EXPECT_THAT(Starts(Title()), ElementsAre(0, 1000, 7000));

  Import({Plain("green", 200)});
  Open();
  // The 200 s of green alone make 100 chapters of 2 s, one too many. The refusal leaves the three
  // accepted before.
  EXPECT_THAT(Divide(hands, true, 2), HasSubstr("at most 99 chapters"));
  EXPECT_EQ(hands.Find<QListWidget>("lstChapters")->count(), 3);
}

TEST_F(Chapters, BeginWithEachFile) {
  Hands hands = Open();
  // Makes other chapters first, so that the start of the second file at 4 s must come from the
  // division by file.
  Divide(hands, false, 3);
  hands.Click("rbtnInsertbyFile");
  User user({User::Buttons::Yes});
  hands.Click("btnInsertbyFile");
  ASSERT_TRUE(hands.Ok());
  EXPECT_THAT(Starts(Title()), ElementsAre(0, 4000));
}

TEST_F(Chapters, TakeATypedLengthFromTheFieldThatIsStillBeingTypedIn) {
  Hands hands = Open();
  hands.Click("rbtnInsertByDuration");
  auto* length = hands.Find<QTimeEdit>("tEdtDuration");
  length->selectAll();
  // Neither Return nor a change of focus is sent here, so the dialog has to read what stands in
  // the field when the button is clicked.
  QTest::keyClicks(length, "00:00:03");
  User user({User::Buttons::Yes});
  hands.Click("btnInsertByDuration");
  EXPECT_THAT(Starts(dialog.GetEditTitles().front()), ElementsAre(0, 3000, 6000, 9000));
}

TEST_F(Chapters, AreFoundWithTheSlidersKeys) {
  Hands hands = Open();
  auto* slider = hands.Find<QSlider>("sldPlayer");
  const auto* view = hands.Find<VRZFramePlayer>("frmContent");
  // Adds up the ideal steps, not the measured times, so rounding to a picture does not pile up.
  // The places are 1040, 1248 and 1040 ms; of the 10400 ms a page is a tenth and an arrow key a
  // fiftieth.
  int before = 0;
  for (const auto& [key, step] :
       {std::pair(Qt::Key_PageDown, 1040), {Qt::Key_Right, 208}, {Qt::Key_Left, -208}}) {
    QTest::keyClick(slider, key);
    EXPECT_NEAR(view->GetIPlayerCurTime(), before + step, 200) << "a picture lasts 200 ms";
    before += step;
  }
}

TEST_F(Chapters, PlayCanBeClickedRightAfterAnotherButton) {
  // Leaves the player running when the title is set again. The next click must start it and not be
  // taken for a pause.
  Open().Click("btnPlay");
  Hands hands = Open();  // as the arrows to other titles do
  hands.Click("btnPlay");
  EXPECT_EQ(hands.Find<VRZFramePlayer>("frmContent")->GetPlayerRunState(), e_RunPlaying);
  hands.Click("btnPlay");
  for (const char* before : {"btnStop", "btnNextFrame"}) {
    // Starts, interrupts by the other button and starts again. The click after the check pauses,
    // so that the next round begins with a player at rest.
    for (const char* button : {"btnPlay", before, "btnPlay"}) hands.Click(button);
    EXPECT_EQ(hands.Find<VRZFramePlayer>("frmContent")->GetPlayerRunState(), e_RunPlaying) << before;
    hands.Click("btnPlay");
  }
}

TEST_F(Chapters, AreAcceptedByDefaultAlsoAfterACancel) {
  for (int time = 0; time < 2; ++time) {
    Hands hands = Open();
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return dialog.isActiveWindow(); }, 30000));
    EXPECT_TRUE(hands.OkButton()->isDefault()) << time;
    auto* cancel = hands.Find<QDialogButtonBox>("btnBox")->button(QDialogButtonBox::Cancel);
    // A focused button of a dialog can become its default, so Cancel is given the focus to see
    // that the second opening makes OK the default again.
    cancel->setFocus();
    cancel->click();
  }
}

TEST_F(Chapters, OnlyTitlesThatChangedGetNewPages) {
  manager.slot_createTitle(false);  // an empty one, which is passed over
  AddTitles(1);
  // Looks the page up at every call, because accepting can replace it and an address kept from
  // before would be stale.
  const auto page = [&](int title) {
    return menus.GetTitleContentNode(Title(title)->Name())->GetChildMenu(0);
  };
  // The volume serves as a mark: 3 stays on a page that is kept, while a newly made one starts at
  // 1.
  for (const int title : {0, 2}) page(title)->GetBGMusic()->SetVolume(3);
  // Cancel comes first, as it must leave the marks in place for the round that accepts.
  for (const bool ok : {false, true}) {
    Hands hands = Open();
    EXPECT_FALSE(hands.Find("btnPreTitle")->isEnabled());
    hands.Click("btnNextTitle");
    // Three titles exist, but the empty one is not counted.
    EXPECT_EQ(hands.Find<QLabel>("lblSwitch")->text(), "2/2");
    Divide(hands, false, 2);
    hands.Click("btnPreTitle");
    if (ok)
      dialog.accept();
    else
      dialog.reject();
    EXPECT_EQ(Title(2)->GetChapterCount(), ok ? 2 : 1);
    EXPECT_EQ(page(2)->GetBGMusic()->GetVolume(), ok ? 1 : 3);
    EXPECT_EQ(page(0)->GetBGMusic()->GetVolume(), 3);
  }
}

TEST_F(Chapters, GetTheirPicturesAlsoWhenNobodyWaitsForThem) {
  Hands hands = Open();
  const QImage view = hands.Find<QWidget>("frmContent")->grab().toImage();
  EXPECT_GT(view.pixelColor(view.rect().center()).blue(), 200) << "the title is seen at once";
  Divide(hands, false, 9);
  // Divides again at once, while pictures for the nine chapters may still be on their way; the new
  // rows must get theirs all the same.
  Divide(hands, true, 2);
  const QListWidgetItem* row = hands.Find<QListWidget>("lstChapters")->item(1);
  EXPECT_TRUE(
      QTest::qWaitFor([&] { return !row->data(Qt::DecorationRole).value<QPixmap>().isNull(); }, 30000));
  Divide(hands, true, 3);
  // Accepted without waiting, so the pictures have to reach the title after the dialog is closed.
  ASSERT_TRUE(hands.Ok());
  const auto shown = [&](int chapter) { return QImage(Title()->GetChapter(chapter)->GetThumbnailPicPath()); };
  ASSERT_TRUE(QTest::qWaitFor([&] { return !shown(3).isNull(); }, 30000));
  // The chapters start at 0, 3, 6 and 9 s. The first two lie in the blue part and the others in
  // the red, hence i >= 2.
  for (int i = 0; i < 4; ++i) EXPECT_EQ(shown(i).pixelColor(9, 9).red() > 200, i >= 2) << i;
}

TEST_F(Chapters, AFilmThatIsGoneIsToldOf) {
  const QString film = folder.filePath("gone.mp4");
  // Works on a copy, since the clip itself serves other tests. It is removed only after the
  // import, so that the dialog is the one to find it gone.
  QFile::copy(Plain("red", 6.4), film);
  Import({film});
  QFile::remove(film);
  User user({User::Buttons::Ok});
  Open();
  // The message comes some time after opening, so events are run until it has been said.
  ASSERT_TRUE(QTest::qWaitFor([&] { return !user.said.isEmpty(); }, 30000));
  EXPECT_THAT(user.said.front().toStdString(), HasSubstr("gone.mp4"));
}

}  // namespace
