/*
 * Drives the menu page of a project as a person would and reads back what it shows. A script
 * builds the project, the page is opened on it, and mouse and key events are then sent to its
 * widgets. Positions of elements are taken from the menu data in scene coordinates and mapped to
 * the view just before an event goes out. A modal dialog blocks whoever opened it, so the work to
 * be done inside is handed over as a callback that a timer runs.
 */
#pragma once

#include <gmock/gmock.h>

#include <QClipboard>
#include <QComboBox>
#include <QDir>
#include <QLineEdit>
#include <QRadioButton>
#include <QTabWidget>
#include <QTest>
#include <QTreeWidget>
#include <optional>

#include "MenuEditWidget/VRZFontDlg.h"
#include "MenuEditWidget/items/VRZMenuPicItem.h"
#include "MenuEditWidget/items/VRZMenuTextItem.h"
#include "MenuEditWidget/styles/VRZButtonStyleWidget.h"
#include "MenuEditWidget/styles/VRZMenuStyleWidget.h"
#include "main/CMenuEditing.h"
#include "src/EditorView.h"
#include "src/OutputWidget/User.h"
#include "src/Preview/dvd/DiscProject.h"

// Somebody with mouse and keyboard on the Menu page of a project. Places are in page units.
struct MenuUser {
  using Elem = CRZMenuVisibleElem;

  explicit MenuUser(const std::string& script) : project(script) {
    page->resize(1200, 720);
    page->show();
    page->ShowMenuEditPage();
    Activate();
  }

  void Activate() {
    page->activateWindow();  // there is no window manager to do it
    EXPECT_TRUE(QTest::qWaitForWindowActive(page));
  }
  // Searches the whole widget tree below the page and gives null if nothing has that name and
  // type. The default type serves push buttons and check boxes alike, since both are
  // QAbstractButton.
  template <class Widget = QAbstractButton>
  Widget* Find(const char* name) const {
    return page->findChild<Widget*>(name);
  }

  // ---- The tree

  // The first row of that name.
  void Pick(const char* name, int which = 0) {
    // The matches are counted from 0 over the whole tree, so Pick("Chapter1", 1) takes the second
    // row called Chapter1. There must be that many matches.
    tree->setCurrentItem(tree->findItems(name, Qt::MatchExactly | Qt::MatchRecursive).at(which));
  }
  // As it is seen; the selected row has a star.
  std::string Rows() const {
    QStringList rows;
    // itemBelow follows the rows as they are laid out, so children of a collapsed row are left
    // out. An empty tree gives an empty string.
    for (const auto* row = tree->topLevelItem(0); row; row = tree->itemBelow(row))
      rows << row->text(0) + (row->isSelected() ? "*" : "");
    return rows.join(", ").toStdString();
  }

  // ---- The page

  template <class Item>
  Item* ItemOf(const Elem* elem) const {
    // Elements are compared by address, so this needs the element the page was built from, not an
    // equal one. Null means that no item of this kind stands for it.
    for (QGraphicsItem* one : view->items())
      if (auto* item = dynamic_cast<Item*>(one); item && item->GetDataElem() == elem) return item;
    return nullptr;
  }
  void Click(QPointF at) {
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, view->mapFromScene(at));
    QCoreApplication::processEvents();
  }
  void Drag(QPointF from, QPointF way) {
    QTest::mousePress(view->viewport(), Qt::LeftButton, {}, view->mapFromScene(from));
    // Two moves, halfway and full, let the view see a movement under way before the release. With
    // a way of {0, 0} it is a press and release on one spot.
    for (const double part : {0.5, 1.0})
      QTest::mouseMove(view->viewport(), view->mapFromScene(from + way * part));
    QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, view->mapFromScene(from + way));
  }
  static QPointF Middle(const Elem* elem) { return QRectF(elem->GetElemRect()).center(); }
  // The bottom right of a QRectF lies on its outer border, so two units are taken off to land
  // inside: a 100 by 50 element at the origin is hit at (98, 48).
  static QPointF Corner(const Elem* elem) { return QRectF(elem->GetElemRect()).bottomRight() - QPoint(2, 2); }
  // Delete relies on this place, two units in, to select the text as a whole. Type relies on
  // Inside, twelve units in, to start writing.
  static QPointF Edge(const CRZMenuText* text) { return text->GetDrawPos() + QPointF(2, 12); }
  static QPointF Inside(const CRZMenuText* text) { return text->GetDrawPos() + QPointF(12, 12); }

  // Where the mouse can take hold of an element to move it, if anywhere.
  std::optional<QPointF> HoldOf(const Elem* elem) const {
    for (int y = 0; y < view->height(); ++y)
      for (int x = 0; x < view->width(); ++x) {
        const QPoint at(x, y);
        // Skips pixels where another child of the editor covers the view, since the mouse would
        // reach that one instead.
        if (editor->childAt(at + view->pos()) != view->viewport()) continue;
        const QGraphicsItem* item = view->itemAt(at);
        const auto* text = dynamic_cast<const VRZMenuTextItem*>(item);
        const auto* picture = dynamic_cast<const VRZMenuPicItem*>(item);
        const QPointF place = view->mapToScene(at);
        const auto isWithin = [&](double edge) {
          return item->sceneBoundingRect().adjusted(edge, edge, -edge, -edge).contains(place);
        };
        // A text is held by a ring from 1 to 4 units inside its bounds, a picture anywhere at
        // least 9 units in. Without an item both casts give null, so isWithin is not reached.
        if (text && text->GetDataElem() == elem && isWithin(1) && !isWithin(4)) return place;
        if (picture && picture->GetDataElem() == elem && isWithin(9)) return place;
      }
    return {};
  }

  void Type(const CRZMenuText* text, const QString& words) {
    Click(Inside(text));
    for (const QChar letter : words) {
      // Return gets its own key code; other letters travel only as the text of the event.
      QKeyEvent key(QEvent::KeyPress, letter == '\n' ? Qt::Key_Return : Qt::Key_unknown, {}, letter);
      QCoreApplication::sendEvent(view, &key);
    }
  }
  void Delete(const CRZMenuText* text) {
    Click(Edge(text));
    QTest::keyClick(view, Qt::Key_Delete);
    // deleteLater only posts an event, so pending ones are carried out here and what was released
    // is gone on return.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }
  CRZMenuText* AddText(const CRZMenuItem* to) {
    Use("btnAddText");
    // The new text is taken to be the last in the list, so this has to be the menu that is being
    // shown.
    return static_cast<CRZMenuText*>(to->GetVisibleElems(Elem::e_Text).back());
  }

  // ---- Tools, styles and dialogs

  void Use(const char* tool) {
    // Waits up to 20 s for a tool that is disabled for a while. A failed ASSERT leaves just this
    // method, and the test goes on without the click.
    ASSERT_TRUE(QTest::qWaitFor([&] { return Find(tool)->isEnabled(); }, 20000)) << tool;
    Find(tool)->click();
    Activate();
  }
  // Does something in the dialog that the tool opens, and leaves it by a button.
  void Use(const char* tool, const std::function<void(QDialog&)>& meanwhile,
           QDialogButtonBox::StandardButton end = QDialogButtonBox::Ok) {
    Use([=, this] { Use(tool); }, meanwhile, end);
  }
  void Use(const std::function<void()>& open, const std::function<void(QDialog&)>& meanwhile,
           QDialogButtonBox::StandardButton end) {
    // open() does not return while a modal dialog runs, but the dialog's own event loop still
    // fires timers. So the timer starts first and looks every 5 ms. If no dialog comes up,
    // meanwhile is not called and nothing is reported.
    QTimer look;
    QObject::connect(&look, &QTimer::timeout, [&] {
      auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
      if (!dialog) return;
      // Stopped before meanwhile, which may run events itself and would otherwise be entered
      // again.
      look.stop();
      meanwhile(*dialog);
      dialog->findChild<QDialogButtonBox*>()->button(end)->click();
      // A dialog that refuses its button would keep open() waiting, so it is reported and
      // rejected.
      if (!dialog->isVisible()) return;
      ADD_FAILURE() << dialog->windowTitle().toStdString() << " stays open";
      dialog->reject();
    });
    look.start(5);
    open();
  }
  // What is done in the dialog of a background or a thumbnail.
  static auto Choosing(const QString& file, bool forAll = false) {
    return [=](QDialog& dialog) {
      const bool picture = file.endsWith(".png");
      dialog.findChild<QRadioButton*>(picture ? "rbtnPicture" : "rbtnVideo")->click();
      auto* path = dialog.findChild<QLineEdit*>(picture ? "edtPicturePath" : "edtVideoPath");
      path->setText(file);
      // setText alone does not count as finished editing; Return does, as after typing.
      QTest::keyClick(path, Qt::Key_Return);
      dialog.findChild<QCheckBox*>("cbxApplyToAll")->setChecked(forAll);
    };
  }
  void ChooseCell(QTableWidget* strip, int column) {
    const QPoint at = strip->visualItemRect(strip->item(0, column)).center();
    QTest::mouseClick(strip->viewport(), Qt::LeftButton, {}, at);
    QTest::mouseDClick(strip->viewport(), Qt::LeftButton, {}, at);
    Activate();
  }
  void ChooseTemplate(const char* name, QDialogButtonBox::StandardButton answer = QDialogButtonBox::Yes) {
    // The answer has to be in place before the double click that brings up the question.
    const User asked({answer});
    tabs->setCurrentIndex(0);
    ChooseCell(templates, templates->findItems(name, Qt::MatchExactly).at(0)->column());
  }
  QString Picture(const char* colour) const {
    QImage picture(320, 200, QImage::Format_RGB32);
    picture.fill(QColor(colour));
    const QString path = project.folder.filePath(QString(colour) + ".png");
    picture.save(path);
    return path;
  }
  std::string Disc() const {  // once it is made
    // Takes the first directory by name in the project's folder, so the disc's must exist already
    // and no other may come before it.
    return QDir(project.folder.path())
        .entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)
        .at(0)
        .filePath()
        .toStdString();
  }

  // Members are initialised in the order they are declared, and those below build on earlier ones:
  // the references point into project, page comes from editing, and Find needs page. Keep this
  // order.
  DiscProject project;
  CRZMenuMgr& menus = project.Project().menus;
  CRZOutputMgr& output = project.Project().output;
  CMenuEditing editing{nullptr, project.Media(), project.Project()};
  VRZMenuEditPageWidget* const page = editing.GetPage();
  VRZMenuEditWidget* const editor = page->GetMenuEditWidget();
  VRZMenuStyleWidget* const templates = page->GetMenuStyleWidget();
  QGraphicsView* const view = editor->findChild<QGraphicsView*>();
  VRZFontDlg* const fontPanel = editor->findChild<VRZFontDlg*>();
  QTreeWidget* const tree = Find<QTreeWidget>("wMenuStructTree");
  QTabWidget* const tabs = Find<QTabWidget>("wMenuStyle");
};
