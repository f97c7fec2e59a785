/*
 * Uses the main window as a person would: clicks, keys, drops and menus go in, and the rows of the
 * source list, the dialogs and the state of the player are compared with what is expected. The
 * fixture starts the program and lends its hands to the tests, with the list told as plain
 * strings. Imports run on while the event loop does, so a test waits for the rows before it goes
 * on. Questions are answered by a User, who has to be there before the step that asks. The skin
 * belongs to the whole application, so a guard takes it off again after a test.
 */
#include <gmock/gmock.h>

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QComboBox>
#include <QContextMenuEvent>
#include <QDropEvent>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMimeData>
#include <QProgressDialog>
#include <QPushButton>
#include <QScopeGuard>
#include <QScrollBar>
#include <QTabBar>
#include <QTest>
#include <QTextEdit>
#include <csignal>

#include "Components/FileChoice.h"
#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "Preview/VRZFramePlayer.h"
#include "Preview/VRZMainPlayer.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/Skin.h"
#include "QtBased/windows/VPollingDialog.h"
#include "SourceDataWidget/VFloatingScrollBar.h"
#include "SourceDataWidget/VRZSourceDataItemWidget.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"
#include "SourceDataWidget/VSourceDataPropertyDlg.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"
#include "main/CurrentSkin.h"
#include "main/RZMainWindow.h"
#include "platform/media/import/Clips.h"
#include "src/Browser.h"
#include "src/OutputWidget/User.h"
#include "src/walk/Person.h"

namespace {

using testing::ElementsAre;

// The program as it stands after its start, with hands on its source list.
class Window : public testing::Test {
 protected:
  // The members below are complete by now, so the panel and the tree were found before the program
  // runs.
  Window() { window.run(); }

  static QString Film(const char* name) {
    return QString::fromStdString(MakeClip(name, "-f lavfi -i testsrc2=size=160x120:rate=25:duration=1"));
  }

  static QString HourOfFilm() {  // still plays when the test looks
    return QString::fromStdString(MakeClip("hour.mp4", "-f lavfi -i color=size=64x48:rate=1:duration=3600"));
  }

  // Returns when there are so many rows more.
  void Import(const QStringList& files, int more) {
    // Counted before the files go in. An import into an empty list brings a title along, so one
    // film makes two rows more there.
    const qsizetype before = tree->AllRows().size();
    panel->slot_addFiles(files);
    WaitForRows(before + more);
  }
  void WaitForRows(qsizetype count) {
    // Exactly so many: a row too many fails the test just as one too few does.
    EXPECT_TRUE(QTest::qWaitFor([&] { return tree->AllRows().size() == count; }, 20000));
    QTest::qWait(100);  // the progress would be shown by now
    EXPECT_TRUE(QTest::qWaitFor([&] { return window.findChild<QProgressDialog*>()->isHidden(); }, 20000));
    window.activateWindow();  // there is no window manager to do it
    EXPECT_TRUE(QTest::qWaitFor([&] { return QApplication::activeWindow() == &window; }, 20000));
  }

  // Titles with what is in them, as the rows show it; what is selected has a star.
  std::vector<std::string> Rows() const {
    // A title reads "Title1", a film in it "  a", and either gets a star when it is selected, as
    // in "  a*". Files show without their ending.
    std::vector<std::string> rows;
    for (const auto* row : tree->AllRows())
      rows.push_back((row->parent() ? "  " : "") + Name(row)->text().toStdString() +
                     (row->isSelected() ? "*" : ""));
    return rows;
  }
  static QLineEdit* Name(const VRZSourceDataWidgetItem* row) {
    // The name stands in an edit field inside the row's own widget, whether or not it is being
    // edited.
    return row->GetViewWidget()->findChild<QLineEdit*>("edtName");
  }
  VRZSourceDataWidgetItem* Row(int index) const { return tree->AllRows()[index]; }
  void Select(int row) { tree->setCurrentItem(Row(row)); }
  void Rename(int row, const char* name) {
    // Goes straight to the row's widget, for tests that care about the new name and not about how
    // it is typed. Return confirms it.
    Row(row)->GetViewWidget()->performRenameOption();
    Name(Row(row))->setText(name);
    QTest::keyClick(Name(Row(row)), Qt::Key_Return);
  }
  // As a hand does it: the first click on a name chooses all of it.
  void Type(int row, const char* name) {
    // Sent to the window and not to the field, so that Qt finds the widget under the pointer as it
    // does for a real mouse.
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {},
                      Name(Row(row))->mapTo(&window, QPoint(20, 10)));
    TypeOver(row, name);
  }
  void TypeOver(int row, const char* name) {
    // The letters replace the old name only once all of it is marked; typed sooner, they would be
    // added to it.
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return Name(Row(row))->selectedText() == Name(Row(row))->text(); }, 30000));
    for (; *name; ++name) Press(*name);
  }
  template <class Key>
  void Press(Key key) {
    // Takes a Qt::Key as well as a character. The window passes it to the widget that has the
    // focus, so a test may have to set the focus first.
    QTest::keyClick(window.windowHandle(), key);
  }
  QPoint At(int row) const {
    const QWidget* view = Row(row)->GetViewWidget();
    // In the window's coordinates, because the clicks are sent to the window.
    return view->mapTo(&window, view->rect().center());
  }
  void ChooseFor(int row, const char* entry) {
    QCoreApplication::processEvents();  // the list puts its rows in their places
    // The click has to return with the menu still open, for it is Choose() that looks for the menu
    // afterwards.
    QTest::mouseClick(window.windowHandle(), Qt::RightButton, {}, At(row));
    Choose(entry);
  }
  static void ChooseFile(const std::function<void()>& open, const QString& path) {
    Person::Uses<QFileDialog>(open, [&](QFileDialog* files) {
      // Gives the field the focus, which is where the typed path goes; the line break at its end
      // confirms the dialog.
      Person::Clicks(files, "fileNameEdit");
      Person::Types(path + "\n");
    });
  }
  static void Choose(const char* entry) {
    // Null if no popup is open or if it is something other than a menu.
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(menu);
    for (QAction* action : menu->actions())
      if (action->text() == entry)
        return QTest::mouseClick(menu, Qt::LeftButton, {}, menu->actionGeometry(action).center());
    // A match has returned from within the loop, so this is reached only when no entry has the
    // text.
    FAIL() << "no entry " << entry;
  }
  void Drop(int row, const QStringList& files) {
    QMimeData data;
    // A web address travels with the files. It is no local file and has to be passed over, so the
    // tests don't count a row for it.
    QList<QUrl> urls{QUrl("https://example.org/film.mp4")};
    for (const QString& file : files) urls.append(QUrl::fromLocalFile(file));
    data.setUrls(urls);
    // A negative row stands for the empty space below the rows.
    const QPoint at = row < 0 ? QPoint(20, tree->height() - 20) : tree->visualItemRect(Row(row)).center();
    // A drag enters a widget before it drops something there, so the list gets both events in that
    // order.
    QDragEnterEvent enter(at, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(tree->viewport(), &enter);
    QDropEvent event(at, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(tree->viewport(), &event);
    // Moving is offered too, but the list has to settle for copying: a move would tell the program
    // the files come from that it may remove them.
    EXPECT_EQ(event.dropAction(), Qt::CopyAction);
  }

  void EndsWhileItAsks(void (*end)()) {
    Import({Film("a.mp4")}, 1);
    // The question that close() brings up runs its own event loop inside this call, and the second
    // timer fires in there 100 ms later.
    QTimer::singleShot(0, &window, &QWidget::close);
    bool asks = false;
    QTimer::singleShot(100, [&] {
      // Noted before the end comes, since without an open question the test would show nothing.
      asks = QApplication::activeModalWidget();
      end();
    });
    // Returns only if the end gets through to the outer loop although the question is unanswered.
    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_TRUE(asks);
  }

  // The order of these four counts: the window takes the platform, and the other two are looked
  // for in the window.
  IProductPlatform* const platform = CreateProductPlatform();
  RZMainWindow window{platform};
  VRZSourceDataWidget* const panel = window.findChild<VRZSourceDataWidget*>();
  VRZSourceTreeWidget* const tree = window.findChild<VRZSourceTreeWidget*>();
};

TEST_F(Window, ListsWhatComesAndGoes) {
  EXPECT_THAT(Rows(), ElementsAre("Title1*"));
  Import({Film("b.mp4"), Film("a.mp4")}, 2);
  // The files were given as b and a, but they are listed by name.
  EXPECT_THAT(Rows(), ElementsAre("Title1*", "  a", "  b"));

  Select(1);
  panel->findChild<QAbstractButton*>("btnMoveDown")->click();
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  b", "  a*"));
  panel->findChild<QAbstractButton*>("btnMoveUp")->click();
  // A row that has been moved must still show its edit button.
  EXPECT_TRUE(Row(1)->GetViewWidget()->findChild<QWidget*>("btnEdit")->isVisibleTo(Row(1)->GetViewWidget()));
  panel->findChild<QAbstractButton*>("btnMoveDown")->click();
  // Dropped on the row of a, the new film takes its place in front of it.
  Drop(2, {Film("c.mp4")});
  WaitForRows(4);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  b", "  c", "  a*"));

  emit panel->signal_cloneSourceItem(Row(0)->GetSourcItem());
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  b", "  c", "  a*", "Title2", "  b", "  c", "  a"));
  // Another title has this name, so Title2 has to keep its own.
  Rename(4, "Title1");  // which is taken
  Rename(1, "Harbour");
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  Harbour", "  c", "  a*", "Title2", "  b", "  c", "  a"));

  // The deleted film was the last of its title, so the selection goes to the one above and not on
  // to the next title.
  QTest::keyClick(panel, Qt::Key_Delete);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  Harbour", "  c*", "Title2", "  b", "  c", "  a"));
  Select(0);
  {
    // Films go without a question, but a title that has some is asked about, whichever of the two
    // keys is pressed.
    const User user({QDialogButtonBox::Yes});
    QTest::keyClick(panel, Qt::Key_Backspace);
  }
  EXPECT_THAT(Rows(), ElementsAre("Title2*", "  b", "  c", "  a"));

  auto* bin = panel->findChild<QAbstractButton*>("btnClearTitles");
  {
    const User user({QDialogButtonBox::No, QDialogButtonBox::Yes});
    bin->click();
    EXPECT_THAT(Rows(), ElementsAre("Title2*", "  b", "  c", "  a"));
    bin->click();
  }
  EXPECT_THAT(Rows(), ElementsAre());
  Drop(-1, {Film("a.mp4")});
  WaitForRows(2);
  // The list was empty, so a title is made for the film, and its number goes on from those that
  // were used before.
  EXPECT_THAT(Rows(), ElementsAre("Title3*", "  a"));
}

TEST_F(Window, AsksOnceBeforeFilledTitlesOrASlideshowGo) {
  Import({Film("a.mp4"), QString::fromStdString(MakeClip("p.png", "-f lavfi -i testsrc2 -frames:v 1"))}, 2);
  {
    // One answer for each question, in this order: No for the title, then No and Yes for the
    // slideshow. A question too many would use up an answer too early and change the rows.
    const User user({QDialogButtonBox::No, QDialogButtonBox::No, QDialogButtonBox::Yes});
    // The Return at the end closes the field, so that the Backspace after it is about the title
    // and not about a letter.
    Type(0, "Our tripp\r");
    Press(Qt::Key_Backspace);
    EXPECT_THAT(Rows(), ElementsAre("Our tripp*", "  a", "  p"));
    ChooseFor(2, "Delete");
    EXPECT_THAT(Rows(), ElementsAre("Our tripp", "  a", "  p*"));
    ChooseFor(2, "Delete");
    EXPECT_THAT(Rows(), ElementsAre("Our tripp", "  a*"));
  }
  emit panel->signal_cloneSourceItem(Row(0)->GetSourcItem());
  emit panel->signal_AddTitle(false);
  {
    const User user;
    // Rows 0 to 3 are two titles with a film each, so row 4 is the new, empty title.
    ChooseFor(4, "Delete");
    EXPECT_THAT(user.said, testing::IsEmpty()) << "nothing is in it";
  }
  tree->selectAll();
  // Two filled titles go at once, and a single answer has to be enough for both.
  const User user({QDialogButtonBox::Yes});
  ChooseFor(0, "Delete");
  EXPECT_THAT(Rows(), ElementsAre());
}

TEST_F(Window, AsksBeforeSeveralFilmsGoButNotForOne) {
  Import({Film("a.mp4"), Film("b.mp4"), Film("c.mp4")}, 3);
  Select(1);
  // Adds to the selection, whereas Select() would replace it.
  Row(2)->setSelected(true);
  {
    const User user({QDialogButtonBox::No, QDialogButtonBox::Yes});
    panel->setFocus();
    Press(Qt::Key_Delete);
    EXPECT_THAT(Rows(), ElementsAre("Title1", "  a*", "  b*", "  c"));
    ChooseFor(1, "Delete");
  }
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  c*"));
  // No answers are prepared, as a single film goes without a question.
  const User user;
  ChooseFor(1, "Delete");
  EXPECT_THAT(Rows(), ElementsAre("Title1"));
}

TEST_F(Window, AKeyThatIsHeldDeletesOneFilm) {
  Import({Film("a.mp4"), Film("b.mp4"), Film("c.mp4"), Film("d.mp4")}, 4);
  Select(1);
  panel->setFocus();
  const auto hold = [&](Qt::Key key) {
    // The first press is a fresh one and the other three are repeats, as a keyboard sends them
    // while a key stays down. Four films are there, so each repeat that counted would show.
    for (const bool again : {false, true, true, true})
      QTest::simulateEvent(window.windowHandle(), true, key, {}, {}, again);
  };
  hold(Qt::Key_Delete);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  b*", "  c", "  d"));
  hold(Qt::Key_Backspace);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  c*", "  d"));
}

TEST_F(Window, SilencesTheQuestionThatWasTickedAlone) {
  // Both are std::function because the loop below pairs them in either order, which takes a common
  // type.
  const std::function<void()> clear = [&] { Person::Clicks(panel, "btnClearTitles"); };
  const std::function<void()> remove = [&] {
    panel->setFocus();
    Press(Qt::Key_Delete);
  };
  for (const auto& [silenced, other] : {std::pair(clear, remove), {remove, clear}}) {
    // Runs at the end of each round, so the question that was silenced in the first is heard again
    // in the second.
    const auto askAgain = qScopeGuard([] {
      for (const char* key : {STR_VARIABLECONFG_NAME_SHOW_CONFIRM_CLEAR_TITLES_MSGBOX,
                              STR_VARIABLECONFG_NAME_SHOW_CONFIRM_REMOVE_SELECTED_MSGBOX})
        CAppVariableInfo::GetInstance()->SetInfoValue(key, true);
    });
    const auto fill = [&] {
      // Empties the list without a question. The import then makes a title too, hence two rows.
      emit panel->signal_clearAllTitles();
      Import({Film("a.mp4")}, 2);
      Select(0);
    };
    fill();
    Person::Uses<VRichMessageBox>(silenced, [](VRichMessageBox* box) {
      Person::Clicks(box, "cbxNotShowAgain");
      Person::Answers(box, QDialogButtonBox::Yes);
    });
    fill();
    // Nobody is there to answer, so this works only if the tick was remembered.
    silenced();
    EXPECT_THAT(Rows(), ElementsAre());
    fill();
    // The other action must still ask, and its No keeps both rows.
    const User user({QDialogButtonBox::No});
    other();
    EXPECT_EQ(Rows().size(), 2);
  }
}

TEST_F(Window, ClosesWithoutAQuestionOnlyWhileNothingIsLost) {
  Import({Film("a.mp4")}, 1);
  {
    const User user({QDialogButtonBox::No, QDialogButtonBox::Yes});
    // Answered with No, so the window stays and can be closed again.
    EXPECT_FALSE(window.close());
    EXPECT_TRUE(window.isVisible());
    EXPECT_TRUE(window.close());
  }
  // Shown again to try the same window with an empty list, which can be closed without loss.
  window.show();
  emit panel->signal_clearAllTitles();
  const User user;
  EXPECT_TRUE(window.close());
  EXPECT_THAT(user.said, testing::IsEmpty());
}

// Nobody is there to answer.
TEST_F(Window, ASignalEndsTheProgramEvenWhileItAsks) {
  // The signal comes while the question's event loop runs. It has to lead to a normal return from
  // exec() with 0 instead of killing the process.
  EndsWhileItAsks([] { ::raise(SIGTERM); });
}

TEST_F(Window, TheSessionsEndIsTheProgramsEvenWhileItAsks) { EndsWhileItAsks(&QCoreApplication::quit); }

TEST_F(Window, NoDialogAsksWhenTheProgramEnds) {
  struct Job : QDialog {
    using QDialog::QDialog;
    // Stands for a dialog that would ask before it goes: it notes the request and stays open, as
    // it doesn't call QDialog::reject().
    void reject() override { asked = true; }
    bool asked = false;
  } job(&window);
  job.setModal(true);
  job.show();
  QTimer::singleShot(0, [] { ::raise(SIGTERM); });
  // The open modal dialog must neither hold up the end nor be told to close.
  EXPECT_EQ(QApplication::exec(), 0);
  EXPECT_FALSE(job.asked);
}

TEST_F(Window, NeverSelectsTitlesTogetherWithFilms) {
  Import({Film("a.mp4"), Film("b.mp4")}, 2);
  Select(0);
  // The row that is selected last decides: a film drives out the selected title, and a title
  // drives out the films.
  Row(1)->setSelected(true);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  a*", "  b"));
  Row(2)->setSelected(true);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  a*", "  b*"));
  Row(0)->setSelected(true);
  EXPECT_THAT(Rows(), ElementsAre("Title1*", "  a", "  b"));
}

TEST_F(Window, SelectsFilmsAcrossTitlesUpToTheOneThatWasClicked) {
  Import({Film("a.mp4"), Film("b.mp4")}, 2);
  emit panel->signal_cloneSourceItem(Row(0)->GetSourcItem());
  // Rows 2 and 4 are a film in each title, and row 3 between them is the second title. Whichever
  // end is clicked first, the range takes both films and leaves that title out.
  for (const auto& [from, to] : {std::pair(2, 4), {4, 2}}) {
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, {}, At(from));
    QTest::mouseClick(window.windowHandle(), Qt::LeftButton, Qt::ShiftModifier, At(to));
    EXPECT_THAT(Rows(), ElementsAre("Title1", "  a", "  b*", "Title2", "  a*", "  b"));
  }
  panel->setFocus();
  // The last round started at row 4 and ended at row 2, so the range grows upwards by row 1.
  QTest::keyClick(window.windowHandle(), Qt::Key_Up, Qt::ShiftModifier);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  a*", "  b*", "Title2", "  a*", "  b"));
}

TEST_F(Window, OpensATitleThatGetsFilms) {
  Import({Film("a.mp4")}, 1);
  // Closes the title; the import has to open it again and set the button to match.
  Person::Clicks(Row(0)->GetViewWidget(), "btnExpand");
  EXPECT_FALSE(Row(0)->isExpanded());
  Import({Film("b.mp4")}, 1);
  EXPECT_TRUE(Row(0)->isExpanded());
  EXPECT_TRUE(Row(0)->GetViewWidget()->findChild<QAbstractButton*>("btnExpand")->isChecked());
}

TEST_F(Window, KeepsTheNameThatIsBeingTyped) {
  Import({Film("a.mp4")}, 1);
  Type(1, "Harb");
  // Adds and selects a new title while the name is half typed; the field has to stay open with
  // what is in it.
  emit panel->signal_AddTitle(false);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  Harb", "Title2*"));
  // Sent to the field itself; the letters must follow "Harb" and not replace it.
  QTest::keyClicks(Name(Row(1)), "our\r");
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  Harbour", "Title2*"));
}

TEST_F(Window, KeysThatLeadThroughTheListEndTheTypingOfAName) {
  Import({Film("a.mp4"), Film("b.mp4"), Film("c.mp4")}, 3);
  Type(1, "x");
  // Down confirms the x and goes on to b. The space that follows must reach the list and not
  // become part of a name.
  Press(Qt::Key_Down);
  Press(Qt::Key_Space);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  x", "  b*", "  c"));
  Type(3, "z");
  Press(Qt::Key_Up);
  // Removes the film b as a whole, since Up has ended the typing and moved the selection there.
  Press(Qt::Key_Delete);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  x", "  z*"));
  Type(1, "y");
  // Escape drops the y, so the name is still x, and the next Delete is about the film.
  Press(Qt::Key_Escape);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  x*", "  z"));
  Press(Qt::Key_Delete);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  z*"));
}

TEST_F(Window, ANameIsMarkedOnlyWhileItIsTyped) {
  // Waits until the window is active, as the focus would not change without that.
  WaitForRows(1);
  Row(0)->GetViewWidget()->performRenameOption();
  // The focus leaves before any event has run, so marking the name afterwards would come too late
  // and must not happen.
  panel->setFocus();
  QCoreApplication::processEvents();
  EXPECT_EQ(Name(Row(0))->selectedText(), "");
}

TEST_F(Window, ADoubleClickOnANamePlaysAndOneInTheOpenFieldMarksAWord) {
  Import({HourOfFilm()}, 1);
  Rename(1, "Old harbour");
  const auto* play = window.findChild<VRZMainPlayer*>()->findChild<QAbstractButton*>("btnPlay");
  // A point near the start of the name, and so within its first word.
  const QPoint at = Name(Row(1))->mapTo(&window, QPoint(10, 10));
  // The name isn't being edited, so the double click is for the film, and the field must not keep
  // the focus.
  QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, at);
  EXPECT_TRUE(play->isChecked());
  EXPECT_FALSE(Name(Row(1))->hasFocus());
  Type(1, "New harbour");
  QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, at);
  // Trimmed, because marking a word can take the space behind it along.
  EXPECT_EQ(Name(Row(1))->selectedText().trimmed(), "New");
}

TEST_F(Window, AnEmptyTitleAsksForFilmsAndPlaysThemOnceTheyAreThere) {
  const auto* play = window.findChild<VRZMainPlayer*>()->findChild<QAbstractButton*>("btnPlay");
  // The title has nothing to play yet, so the button has to stay disabled until a film is in.
  QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, At(0));
  EXPECT_FALSE(play->isEnabled());
  Import({Film("a.mp4")}, 1);
  EXPECT_TRUE(QTest::qWaitFor([&] { return play->isEnabled(); }, 30000));
}

TEST_F(Window, TheFileMenuImportsAndADoubleClickPlays) {
  const QString film = Film("a.mp4");
  ChooseFile(
      [&] {
        QMenuBar* bar = window.menuBar();
        // Clicks the first menu in the bar where it is drawn; Choose() then looks for the entry in
        // what has popped up.
        Person::Clicks(bar, bar->actionGeometry(bar->actions().front()).center());
        Choose("Add Files");
      },
      film);
  WaitForRows(2);
  EXPECT_THAT(Rows(), ElementsAre("Title1*", "  a"));

  const auto* player = window.findChild<VRZMainPlayer*>();
  const auto* play = player->findChild<QAbstractButton*>("btnPlay");
  EXPECT_FALSE(play->isChecked());
  QTest::mouseDClick(window.windowHandle(), Qt::LeftButton, {}, At(1));
  EXPECT_TRUE(QTest::qWaitFor([&] { return play->isChecked(); }, 30000));
  // Compares addresses: the player has to show the very item of this row and not one that is like
  // it.
  EXPECT_EQ(player->findChild<VRZFramePlayer*>()->GetSourceItem(),
            dynamic_cast<CRZVideoItem*>(Row(1)->GetSourcItem()));
}

TEST_F(Window, AsksForFilmsAtHomeWhenTheLastFolderIsGone) {
  // This folder doesn't exist. The dialog has to fall back to the home folder, and no part of the
  // old path may be left as a file name.
  CAppVariableInfo::GetInstance()->SetInfoValue(VARIABLE_INFO_IMPORTFILE_PATH, "/media/card/DCIM/100");
  Person::Uses<QFileDialog>([&] { Person::Clicks(panel, "btnAddTitle"); },
                            [&](QFileDialog* files) {
                              EXPECT_EQ(files->directory(), QDir::home());
                              EXPECT_EQ(files->findChild<QLineEdit*>("fileNameEdit")->text(), "");
                              files->reject();
                            });
}

// GTK's file dialog, which can't be had here, compares them letter by letter.
TEST_F(Window, FileDialogsKnowEndingsInSmallAndCapitalLetters) {
  const struct {
    std::function<void()> open;
    const char* ending;
  } dialogs[] = {
      {[&] { Person::Clicks(panel, "btnAddTitle"); }, " *.mov *.MOV "},
      {[&] { ChooseVideoFile(&window); }, " *.m2ts *.M2TS "},
      {[&] { ChoosePictureFile(&window); }, " *.heic *.HEIC "},
      {[&] { ChooseMusicFile(&window); }, " *.flac *.FLAC "},
      {[&] { ChooseWatermarkFile(&window); }, " *.png *.PNG "},
  };
  for (const auto& dialog : dialogs)
    Person::Uses<QFileDialog>(dialog.open, [&](QFileDialog* files) {
      // With the bracket turned into a space, each pattern stands between spaces. So " *.mov *.MOV
      // " matches whole patterns and not the beginning of a longer one.
      EXPECT_THAT(files->nameFilters()[0].replace('(', ' ').toStdString(), testing::HasSubstr(dialog.ending));
      EXPECT_EQ(files->nameFilters()[1], "All files (*)");
      // Lets the call that opened the dialog return without a file.
      files->reject();
    });
}

TEST_F(Window, ANewTitleAsksForItsFilmsAndGetsThoseThatFollow) {
  const QString film = Film("a.mp4");
  ChooseFile([&] { Person::Clicks(panel, "btnAddTitle"); }, film);
  // Title1, the new title and its film.
  WaitForRows(3);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "Title2*", "  a"));
  // The new title is still selected, so the next film goes there and not into the first one.
  Import({Film("b.mp4")}, 1);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "Title2*", "  a", "  b"));
}

TEST_F(Window, ANewTitleIsInSightHoweverManyThereAre) {
  for (int i = 0; i < 20; ++i) emit panel->signal_AddTitle(false);
  // Twenty-one titles are there now. The new one is appended at the end, so the list has to scroll
  // to show it.
  const QRect last = tree->visualItemRect(tree->AllRows().back());
  EXPECT_TRUE(tree->viewport()->rect().contains(last.center()));
}

TEST_F(Window, EachEntryOfTheRowsMenuDoesWhatItSays) {
  Import({Film("a.mp4"), HourOfFilm()}, 2);
  struct Case {
    int row;
    const char* entry;
    std::vector<std::string> rows;
  };
  // Each case starts with the rows that the one before it left, so their order matters. After
  // "Clone" in row 2, for example, "Delete" in row 1 takes away a and leaves the two hours.
  for (const Case& c : std::initializer_list<Case>{
           {1, "Move down", {"Title1", "  hour", "  a*"}},
           {2, "Move up", {"Title1", "  a*", "  hour"}},
           {2, "Clone", {"Title1", "  a", "  hour*", "  hour"}},
           {1, "Delete", {"Title1", "  hour*", "  hour"}},
           {0, "Clone", {"Title1*", "  hour", "  hour", "Title2", "  hour", "  hour"}},
           {0, "Move down", {"Title2", "  hour", "  hour", "Title1*", "  hour", "  hour"}},
       }) {
    ChooseFor(c.row, c.entry);
    EXPECT_EQ(Rows(), c.rows) << c.entry;
  }

  ChooseFor(1, "Rename");
  // The menu has opened the field already, so there is no first click as in Type().
  TypeOver(1, "New\r");
  EXPECT_EQ(Rows()[1], "  New*");
  ChooseFor(2, "Play");
  const auto* player = window.findChild<VRZMainPlayer*>();
  EXPECT_TRUE(player->findChild<QAbstractButton*>("btnPlay")->isChecked());
  EXPECT_EQ(player->findChild<VRZFramePlayer*>()->GetSourceItem(),
            dynamic_cast<CRZVideoItem*>(Row(2)->GetSourcItem()));
}

TEST_F(Window, TheRowsMenuEndsWithItsRow) {
  Import({Film("a.mp4"), Film("b.mp4")}, 2);
  Select(1);
  panel->setFocus();
  // A menu asked for by keyboard has no pointer to open at; the event carries an empty position,
  // and the selected row has to give the place.
  QContextMenuEvent key(QContextMenuEvent::Keyboard, {}, {});
  QCoreApplication::sendEvent(window.windowHandle(), &key);
  const QPointer<QWidget> menu = QApplication::activePopupWidget();
  ASSERT_TRUE(menu);
  // If the corner of the menu is at the middle of the row, a point 5 pixels further in lies within
  // it.
  EXPECT_TRUE(menu->geometry().contains(window.mapToGlobal(At(1)) + QPoint(5, 5)));
  // The menu is still open when its row is deleted. It has to close with it, or its entries would
  // act on a row that is gone.
  Press(Qt::Key_Delete);
  EXPECT_THAT(Rows(), ElementsAre("Title1", "  b*"));
  EXPECT_FALSE(QApplication::activePopupWidget());
}

TEST_F(Window, TheScrollBarOfTheListIsThereOnlyWhileThePointerIsNear) {
  updateSkin();
  // The next tests expect the application without a style sheet, however this one ends.
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  for (int i = 0; i < 20; ++i) emit panel->signal_AddTitle(false);
  // Title1 and the twenty new ones.
  WaitForRows(21);
  const auto* bar = tree->findChild<VFloatingScrollBar*>();
  window.move(-100, 0);  // all of the list is on the screen
  // Two pixels from the right edge and halfway down, where the bar is to appear.
  const QPoint edge = tree->mapToGlobal(QPoint(tree->width() - 2, tree->height() / 2));
  QCursor::setPos(edge);
  EXPECT_TRUE(QTest::qWaitFor([&] { return bar->isVisible(); }, 30000));
  // A small move once the bar is there, so that the bar itself gets to know of the pointer.
  QCursor::setPos(edge + QPoint(0, 1));
  EXPECT_TRUE(QTest::qWaitFor([&] { return bar->underMouse(); }, 30000));
  QCursor::setPos(edge - QPoint(100, 0));
  EXPECT_TRUE(QTest::qWaitFor([&] { return bar->isHidden(); }, 30000));
}

TEST_F(Window, ACancelledImportKeepsWhatCameSoFar) {
  const QTemporaryDir folder;
  const QString film = Film("a.mp4");
  // Five hundred links to one clip make an import long enough to be cancelled midway, at the cost
  // of a single film.
  for (int i = 0; i < 500; ++i) QFile::link(film, folder.filePath(QString::number(i) + ".mp4"));
  auto* dialog = window.findChild<QProgressDialog*>();
  panel->slot_addFiles({folder.path()});
  EXPECT_TRUE(Person::Sees([&] { return dialog->isVisible() && tree->AllRows().size() > 1; }));
  // The dialog has one push button to find, the one that cancels.
  Person::Clicks(dialog, dialog->findChild<QPushButton*>()->geometry().center());
  EXPECT_TRUE(dialog->isHidden());
  const auto* play = window.findChild<VRZMainPlayer*>()->findChild<QAbstractButton*>("btnPlay");
  // The films that did come in have to be usable, not merely listed.
  EXPECT_TRUE(Person::Sees([&] { return play->isEnabled(); }));
  // A full import would end at 501 rows, the title and its films; fewer than 400 show that it
  // really stopped.
  EXPECT_LT(tree->AllRows().size(), 400);
}

TEST_F(Window, ReturnPressedTwiceInTheFileDialogLeavesTheImportAlone) {
  auto* dialog = window.findChild<QProgressDialog*>();
  dialog->show();
  // In a progress dialog Return would usually press the cancel button. The second Return meant for
  // the file dialog can end up here, so it must do nothing, while Escape still cancels.
  QTest::keyClick(dialog->windowHandle(), Qt::Key_Return);
  EXPECT_TRUE(dialog->isVisible());
  QTest::keyClick(dialog->windowHandle(), Qt::Key_Escape);
  EXPECT_FALSE(dialog->isVisible());
}

TEST_F(Window, WhatTheDesktopDrawsHasTheSkinsColours) {
  // Starts from a bright palette, such as a desktop may have, so that dark colours afterwards can
  // come from the skin alone.
  QApplication::setPalette(Qt::white);
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  EXPECT_EQ(QApplication::palette().alternateBase(), ReadPalette(qApp->styleSheet()).alternateBase());
  // Lightness goes from 0 to 255, so below 50 is dark.
  EXPECT_LT(QApplication::palette().alternateBase().color().lightness(), 50);
}

TEST_F(Window, PropertiesShowAllThatThereIsToKnow) {
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  Import({Film("a.mp4")}, 1);
  const auto expect = [&](int row, const char* entry, const char* fact) {
    Person::Uses<VSourceDataPropertyDlg>([&] { ChooseFor(row, entry); },
                                         [&](VSourceDataPropertyDlg* dialog) {
                                           const auto* info = Person::Finds<QTextEdit>(dialog, "edtInfo");
                                           EXPECT_THAT(info->toPlainText().toStdString(),
                                                       testing::HasSubstr(fact));
                                           // A scroll bar without a range means that the whole
                                           // text fits.
                                           EXPECT_EQ(info->verticalScrollBar()->maximum(), 0);
                                           // The help on streams is tried for films and not for
                                           // the title.
                                           if (row > 0) {
                                             Person::PressesForTip(dialog, "btnVideoHelp");
                                             Person::PressesForTip(dialog, "btnAudioHelp");
                                           }
                                           Person::Answers(dialog, QDialogButtonBox::Ok);
                                         });
  };
  expect(0, "Properties", "Video(s): 1");
  // A second entry that has to lead to the same dialog.
  expect(1, "Choose Stream", "a.mp4");
}

TEST_F(Window, NoPencilStaysWhereThePointerLeftUnheard) {
  Import({Film("a.mp4")}, 1);
  VRZSourceDataItemWidget* row = Row(1)->GetViewWidget();
  const auto* pencil = row->findChild<QWidget*>("btnEdit");
  QCursor::setPos(row->mapToGlobal(row->rect().center()));
  ASSERT_TRUE(QTest::qWaitFor([&] { return pencil->isVisible(); }, 30000));

  // Swallows the row's Leave events. The row then isn't told that the pointer has gone, and its
  // pencil has to disappear all the same.
  struct : QObject {
    bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::Leave; }
  } deaf;
  row->installEventFilter(&deaf);
  QCursor::setPos(window.mapToGlobal(QPoint(10, 200)));
  EXPECT_TRUE(QTest::qWaitFor([&] { return pencil->isHidden(); }, 30000));
}

TEST_F(Window, ASlideshowsNameEndsBeforeTheNumberOfItsPictures) {
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  Import({QString::fromStdString(MakeClip("photo.png", "-f lavfi -i color=red:s=64x48 -frames:v 1"))}, 1);
  VRZSourceDataItemWidget* row = Row(1)->GetViewWidget();
  // Sets a number of four digits, far wider than the one picture would give, so that name and
  // number compete for room.
  row->setPicGroupCount(1500);
  const auto* count = row->findChild<QLabel*>("lblPicCount");
  // The layout needs a moment; the places are compared once the label has the width it asks for.
  EXPECT_TRUE(QTest::qWaitFor([&] { return count->width() >= count->sizeHint().width(); }, 20000));
  EXPECT_LT(Name(Row(1))->geometry().right(), count->geometry().left());
}

TEST_F(Window, ARowShowsAllOfAnUprightPicture) {
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  Import({QString::fromStdString(
             MakeClip("upright.mp4", "-f lavfi -i color=red:s=90x160:d=1,drawbox=0:16:90:128:blue:fill"))},
         1);
  auto* picture = Row(1)->GetViewWidget()->findChild<QLabel*>("lblThumbnail");
  const QImage shown = picture->grab().toImage();
  // Looks one pixel inside the upper and the lower edge. Red there means that the whole height is
  // shown; a picture cut to fill its place would have blue at the edge.
  for (const int y : {1, shown.height() - 2})
    EXPECT_GT(shown.pixelColor(shown.width() / 2, y).red(), 150) << "the edge at " << y;
}

TEST_F(Window, TheStreamsDialogIsPlacedAtItsFullSize) {
  Import({Film("a.mp4")}, 1);
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  VSourceDataPropertyDlg dialog(&window);
  dialog.setSourceItem(Row(1)->GetSourcItem());
  dialog.show();
  // The height right after show() has to be final. A dialog that grew later would no longer sit
  // where it was placed for its size.
  const int placed = dialog.height();
  QTest::qWait(100);
  EXPECT_EQ(dialog.height(), placed);
}

TEST(MainWindow, OpensOnTheScreenAsAWhole) {
  CAppVariableInfo& settings = *CAppVariableInfo::GetInstance();
  for (const bool leftOnALargerOne : {false, true}) {
    // The second round starts with a size of 3000 x 2000 and a place 50 pixels above the screen,
    // as a larger screen could leave them.
    if (leftOnALargerOne) {
      settings.SetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTWIDTH, 3000);
      settings.SetInfoValue(STR_VARIABLECONFG_NAME_MAIN_WINDOW_LASTHEIGHT, 2000);
      settings.SetInfoValue(STR_VARIABLECONFG_NAME_MAINWIN_POS_Y, -50);
    }
    RZMainWindow window(CreateProductPlatform());
    window.run();
    // Compared with the frame, so that the title bar has to be on the screen too.
    const QRect screen = window.screen()->availableGeometry();
    EXPECT_TRUE(screen.contains(window.frameGeometry())) << window.width() << " x " << window.height();
  }
}

// 1366 x 768 at 150 %, less a panel and a title bar.
TEST_F(Window, NothingNeedsMoreThanASmallScreen) {
  // 1366 / 1.5 is about 910 and 768 / 1.5 is 512, so 9 are taken off the width and 80 off the
  // height.
  constexpr QSize room(901, 432);
  updateSkin();
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  Import({Film("a.mp4")}, 1);
  const auto expectFits = [&](QWidget& shown) {
    // The sizes in the style sheet count once a widget is polished, and the layouts take them up
    // when their events are handled.
    shown.ensurePolished();
    QCoreApplication::processEvents();
    const QSize least = shown.minimumSizeHint();
    // expandedTo() takes the larger width and the larger height, so the result equals the room
    // only if neither is exceeded: 900 x 440 would give 901 x 440 and fail.
    EXPECT_EQ(least.expandedTo(room), room)
        << shown.metaObject()->className() << " " << least.width() << " x " << least.height();
  };
  // The source page comes last, because the row whose editor is opened next is on it.
  for (const char* page : {"btnMenuPage", "btnPreviewPage", "btnBurnPage", "btnSourcePage"}) {
    SCOPED_TRACE(page);
    window.findChild<QAbstractButton*>(page)->click();
    expectFits(window);
  }
  Person::Uses<VRZVideoEditorDlg>([&] { ChooseFor(1, "Edit"); },
                                  [&](VRZVideoEditorDlg* editor) {
                                    expectFits(*editor);
                                    editor->reject();
                                  });
  VRZSlideShowEditDlg slideshow(nullptr);
  expectFits(slideshow);
}

TEST_F(Window, ALongNameLeavesTheImportsDialogAsItIs) {
  auto* dialog = window.findChild<QProgressDialog*>();
  dialog->show();
  const QSize size = dialog->size();
  // 250 letters without a space can't be wrapped, so a label that followed its text would widen
  // the dialog.
  dialog->setLabelText("/films/" + QString(250, 'x'));
  EXPECT_EQ(dialog->size(), size);
}

TEST_F(Window, ThePencilChangesAFilmOnlyWithOK) {
  Import({Film("a.mp4"), Film("b.mp4")}, 2);
  const auto* title = dynamic_cast<CRZTitleItem*>(Row(0)->GetSourcItem());
  auto* film = dynamic_cast<CRZVideoItem*>(Row(2)->GetSourcItem());
  const auto* player = window.findChild<VRZFramePlayer*>("frmPlayer");
  // The contents of the title's and the film's files in one string, so that a single comparison
  // finds a change in any of them. A file that can't be opened adds nothing.
  const auto files = [&] {
    QByteArray bytes;
    for (const QString& path : {title->GetQvlFilePath(), film->GetQvlFilePath(), film->GetThumbnailPicPath()})
      if (QFile file(path); file.open(QIODevice::ReadOnly)) bytes += file.readAll();
    return bytes;
  };
  const auto mirrorAndPress = [&](QDialogButtonBox::StandardButton button) {
    Row(2)->GetViewWidget()->findChild<QAbstractButton*>("btnEdit")->click();
    const auto* editor = window.findChild<VRZVideoEditorDlg*>();
    ASSERT_TRUE(editor && editor->isVisible());
    // The main player has to let go of the film while the editor is open, and it gets the same
    // item back afterwards with either button.
    EXPECT_TRUE(player->IsSourceItemEmpty());
    editor->findChild<QAbstractButton*>("btnMirrow")->click();
    editor->findChild<QDialogButtonBox*>()->button(button)->click();
    EXPECT_TRUE(editor->isHidden());
    EXPECT_EQ(player->GetSourceItem(), film);
  };

  const QByteArray before = files();
  mirrorAndPress(QDialogButtonBox::Cancel);
  EXPECT_FALSE(film->IsMirror());
  EXPECT_TRUE(files() == before);
  mirrorAndPress(QDialogButtonBox::Ok);  // which would undo the first, had that stayed in the editor
  EXPECT_TRUE(film->IsMirror());
  // After OK the files must have been written anew, not just the item changed.
  EXPECT_FALSE(files() == before);
}

TEST_F(Window, IsMinimisedWithAnEditorAndBringsItBack) {
  // The least that can be made of a VPollingDialog, so that what happens below comes from the base
  // class.
  struct Editor final : VPollingDialog {
    explicit Editor(QWidget* owner) : VPollingDialog(owner, std::chrono::seconds(1)) {}
    void ReTranslate() override {}
    void slot_timer_trigger() override {}
  } editor(&window);
  // Tries both ways back: the restored window brings the dialog along, and the restored dialog
  // brings the window.
  const auto minimise = [&](QDialog* dialog) {
    dialog->showMinimized();
    EXPECT_TRUE(window.isMinimized());
    window.showNormal();
    EXPECT_FALSE(dialog->isMinimized());
    dialog->showMinimized();
    dialog->showNormal();
    EXPECT_FALSE(window.isMinimized());
    dialog->close();
  };
  editor.setModal(true);
  editor.show();
  minimise(&editor);
  Import({Film("a.mp4")}, 1);
  // The same again with a real editor, which was opened from the menu.
  Person::Uses<VRZVideoEditorDlg>([&] { ChooseFor(1, "Edit"); }, minimise);
}

TEST_F(Window, NamesTheFilesThatItCannotTake) {
  QTemporaryDir folder;
  // An empty file that is no film, with a name that could be taken for markup or for the place
  // marks of a text with arguments.
  const QString path = folder.filePath("50% <b>&%2.avi");
  QFile(path).open(QIODevice::WriteOnly);
  const std::string locked =
      Protect(MakeClip("clear.vob", "-f lavfi -i testsrc2=d=1 -c:v mpeg2video -f vob"));
  // One answer is enough, because both kinds of refused files have to be named in a single
  // message.
  const User user{{QDialogButtonBox::Ok}};
  // Of the three files only the last gets a row.
  Import({path, QString::fromStdString(locked), Film("a.mp4")}, 1);
  EXPECT_THAT(user.said.value(0).toStdString(),
              testing::AllOf(testing::HasSubstr("the following 1 files so far : \n\"50% <b>&%2.avi\""),
                             testing::ContainsRegex("1 file.s. are copy-protected .*\n\"protected.vob\"")));
  EXPECT_THAT(Rows(), ElementsAre("Title1*", "  a"));
}

// With every page and dialog that the window keeps.
class WholeWindow : public Window {
 public:
  WholeWindow() {
    Import({Film("a.mp4"), QString::fromStdString(MakeClip("b.jpg", "-f lavfi -i color=red -frames:v 1"))},
           2);
    // Both editors are opened and closed once, the film's and the slideshow's, so that their
    // widgets exist and can be asked for their texts.
    for (const int row : {1, 2})
      Person::Uses<QDialog>(
          [&] { Row(row)->GetViewWidget()->findChild<QAbstractButton*>("btnEdit")->click(); },
          &QDialog::close);
    window.slot_ShowAbout();
    window.slot_ActBurnDisc();
    for (const char* page : {"btnMenuPage", "btnPreviewPage", "btnBurnPage"})
      window.findChild<QAbstractButton*>(page)->click();
  }

  void Speak(const QString& language) {
    platform->GetLangMgr()->LoadLanguages(QCoreApplication::applicationDirPath() + "/language");
    platform->GetLangMgr()->SelectLanguage(language);
    QTest::qWait(100);
  }

  // What each part of it says. Paths are no language, and times are told anew while they are seen.
  std::set<std::string> Texts(const QWidgetList& others = {}) const {
    // Widgets come in no order to rely on, and some say the same thing; a set makes neither
    // matter.
    std::set<std::string> texts;
    const auto note = [&](const QObject* part, const QString& text) {
      // Keeps what has at least one letter of any script, so bare numbers and signs are left out.
      if (text.contains(QRegularExpression("\\pL")) && !text.contains('/') &&
          !text.contains(QRegularExpression("\\d\\d:\\d\\d")))
        texts.insert((part->objectName() + ": " + text).toStdString());
    };
    for (const QWidget* part : QApplication::allWidgets()) {
      if (others.contains(part)) continue;
      // The text in a line edit is what the user has entered and not the program's language; its
      // tool tip and placeholder still count.
      for (const char* property : {"text", "title", "windowTitle", "toolTip", "placeholderText"})
        if (!part->inherits("QLineEdit") || property != QLatin1String("text"))
          note(part, part->property(property).toString());
      for (const QAction* action : part->actions()) note(action, action->text());
      if (const auto* box = qobject_cast<const QComboBox*>(part))
        for (int i = 0; i < box->count(); ++i) note(box, box->itemText(i));
      if (const auto* tabs = qobject_cast<const QTabBar*>(part))
        for (int i = 0; i < tabs->count(); ++i) note(tabs->parent(), tabs->tabText(i));
    }
    return texts;
  }

 private:
  // The body is abstract in testing::Test. An empty one lets a test make such windows as plain
  // objects, two of them at the same time.
  void TestBody() override {}
};

TEST(Language, AChangeReachesAllThatIsAlreadyOpen) {
  WholeWindow changed;
  const std::set<std::string> english = changed.Texts();
  changed.Speak("zh_CN");
  const std::set<std::string> chinese = changed.Texts();
  // Two sets that are nearly empty would be equal as well, so this makes sure that there is
  // something to compare.
  EXPECT_GT(chinese.size(), 200u);
  // The first window is still open, so its widgets are left out. What remains belongs to a window
  // that was built in Chinese from the start, and the changed one has to say the same.
  const QWidgetList before = QApplication::allWidgets();
  EXPECT_THAT(chinese, testing::ContainerEq(WholeWindow().Texts(before)));
  changed.Speak("en_US");
  // The way back must leave no Chinese text behind.
  EXPECT_THAT(changed.Texts(), testing::ContainerEq(english));
}

TEST_F(Window, HelpLeadsToPagesThatAreThereWithAllThatTheyShow) {
  Browser browser;
  QStringList entries;
  for (QAction* entry : window.findChild<QMenu*>("menuHelp")->actions())
    if (entry->isVisible() && !entry->isSeparator()) {
      entries.append(entry->text());
      // The first four entries are the ones that lead to pages; the last two open windows of the
      // program and are only listed.
      if (entries.size() <= 4) entry->trigger();
    }
  EXPECT_EQ(entries.join('|'), "Help|Product Page|DVD Knowledge|Get More Template|About|Preference");
  // Doubles fall out of the set, so four are left only if each entry has a page of its own.
  EXPECT_EQ(QSet(browser.pages.begin(), browser.pages.end()).size(), 4);
  for (const QUrl& address : browser.pages) {
    QFile page(address.toLocalFile());
    ASSERT_TRUE(page.open(QIODevice::ReadOnly)) << page.fileName().toStdString();
    // Takes what follows src=" or href=" up to the next quotation mark and resolves it against the
    // page's address. A link to the web has no local path, so it would fail here too.
    for (const auto& link : QRegularExpression("(?:src|href)=\"([^\"]+)").globalMatch(page.readAll()))
      EXPECT_TRUE(QFile::exists(address.resolved(link.captured(1)).toLocalFile()))
          << link.captured(1).toStdString();
  }
}

}  // namespace
