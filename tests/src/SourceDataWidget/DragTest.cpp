/*
 * Drags rows and files with the desktop's real pointer, moved by xdotool, and then compares the
 * rows of the tree with the expected order. Drag() feeds the pointer one step at a time from a
 * timer while the event loop runs. ExpectRows() lets the tree settle before the next drag, which
 * matters because At() finds a row by its present position.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QDrag>
#include <QLineEdit>
#include <QMimeData>
#include <QProcess>
#include <QProgressDialog>
#include <QTest>
#include <QTimer>
#include <QUrl>

#include "PointerWatch.h"
#include "SourceDataWidget/VRZSourceDataItemWidget.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"
#include "main/CurrentSkin.h"
#include "main/RZMainWindow.h"
#include "platform/media/import/Clips.h"

namespace {

// A file manager's window, with some files to drag out of it.
class FileManager : public QWidget {
 public:
  explicit FileManager(const QStringList& files) : files_(files) { setGeometry(0, 0, 60, 60); }

 protected:
  void mouseMoveEvent(QMouseEvent*) override {
    auto* data = new QMimeData;
    QList<QUrl> urls;
    for (const QString& file : files_) urls.append(QUrl::fromLocalFile(file));
    data->setUrls(urls);
    auto* drag = new QDrag(this);
    drag->setMimeData(data);
    // A move is offered and even preferred, yet the drop has to come out as a copy, so that the
    // dragged files stay where they are.
    EXPECT_EQ(drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::MoveAction), Qt::CopyAction);
  }

 private:
  const QStringList files_;
};

// The Source page on a real screen: only there things can be dragged. The pointer is the desktop's own.
class Dragging : public testing::Test {
 protected:
  Dragging() {
    updateSkin();
    window.run();
    EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
  }

  static bool Sees(const std::function<bool()>& condition) { return QTest::qWaitFor(condition, 30000); }

  static QString Film(const char* name) {
    return QString::fromStdString(MakeClip(name, "-f lavfi -i testsrc2=size=160x120:rate=25:duration=1"));
  }

  void Drag(QPoint from, QPoint to) {
    // The step of 9 by 9 takes the pointer 18 pixels from the press, past Qt's usual start
    // distance of 10, so the drag begins before the pointer leaves for its target.
    QStringList moves{QString("mousemove %1 %2 mousedown 1").arg(from.x()).arg(from.y()),
                      "mousemove_relative 9 9", QString("mousemove %1 %2").arg(to.x()).arg(to.y()),
                      "mousemove_relative 1 1", "mouseup 1"};
    const auto move = [&] { EXPECT_EQ(QProcess::execute("xdotool", moves.takeFirst().split(' ')), 0); };
    move();
    // By a timer, since the program waits inside the drag for its end.
    QTimer next;
    // A step is sent only once HasFollowed() agrees, so the release can't overtake the moves. The
    // timer stops at the empty list, on which takeFirst() must not be called.
    next.callOnTimeout([&] {
      if (pointer.HasFollowed()) move();
      if (moves.isEmpty()) next.stop();
    });
    next.start(10);
    EXPECT_TRUE(Sees([&] { return moves.isEmpty(); }));
  }
  QPoint At(int row) const {
    const QWidget* view = tree->AllRows()[row]->GetViewWidget();
    return view->mapToGlobal(view->rect().center());
  }

  // Titles with what is in them.
  std::vector<std::string> Rows() const {
    std::vector<std::string> rows;
    for (const auto* row : tree->AllRows())
      rows.push_back((row->parent() ? "  " : "") +
                     row->GetViewWidget()->findChild<QLineEdit*>("edtName")->text().toStdString());
    return rows;
  }
  void ExpectRows(const std::vector<std::string>& wanted) {
    // A timeout isn't reported here, since the comparison below then fails and prints both lists.
    Sees([&] { return Rows() == wanted && window.findChild<QProgressDialog*>()->isHidden(); });
    EXPECT_EQ(Rows(), wanted);
  }

  PointerWatch pointer;
  RZMainWindow window{CreateProductPlatform()};
  VRZSourceDataWidget* const panel = window.findChild<VRZSourceDataWidget*>();
  VRZSourceTreeWidget* const tree = window.findChild<VRZSourceTreeWidget*>();
};

TEST_F(Dragging, RowsGoWhereTheyAreDropped) {
  panel->slot_addFiles({Film("a.mp4"), Film("b.mp4"), Film("c.mp4")});
  emit panel->signal_AddTitle(false);
  ExpectRows({"Title1", "  a", "  b", "  c", "Title2"});
  // Dropped on a film, c goes in before it.
  Drag(At(3), At(1));
  ExpectRows({"Title1", "  c", "  a", "  b", "Title2"});
  // Dropped on a title, a goes into it.
  Drag(At(2), At(4));
  ExpectRows({"Title1", "  c", "  b", "Title2", "  a"});
  Drag(At(2), At(4));
  ExpectRows({"Title1", "  c", "Title2", "  b", "  a"});
  // A title takes its films along and lands before the title it is dropped on.
  Drag(At(2), At(0));
  ExpectRows({"Title2", "  b", "  a", "Title1", "  c"});
}

TEST_F(Dragging, FilesBesideTheRowsGoToTheChosenTitleAndBelowThemToTheLast) {
  emit panel->signal_AddTitle(false);
  ExpectRows({"Title1", "Title2"});
  // With the first title chosen the two drops can be told apart: the one on the player goes to
  // Title1, the one near the lower edge of the tree to Title2.
  tree->setCurrentItem(tree->AllRows().front());
  FileManager files({Film("a.mp4"), Film("b.mp4")});
  files.show();
  EXPECT_TRUE(QTest::qWaitForWindowExposed(&files));
  const QPoint from = files.mapToGlobal(files.rect().center());
  const auto* player = window.findChild<QWidget*>("frmPlayer");
  Drag(from, player->mapToGlobal(player->rect().center()));
  ExpectRows({"Title1", "  a", "  b", "Title2"});
  Drag(from, tree->mapToGlobal(QPoint(tree->width() / 2, tree->height() - 20)));
  ExpectRows({"Title1", "  a", "  b", "Title2", "  a", "  b"});
}

}  // namespace
