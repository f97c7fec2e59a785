/*
 * Dresses the test application in the shipped skin and checks what Qt makes of it: that the style
 * sheet parses, that its pictures exist, and that rows, palettes and field heights come out as
 * wanted. ReadSkin gives the text for a folder and a pixel ratio, and ReadPalette draws a palette
 * from that text. The style sheet belongs to the one QApplication, so the tests that set it take
 * it off again through a scope guard, also when they stop early.
 */
#include <gtest/gtest.h>

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QFile>
#include <QLineEdit>
#include <QListView>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QSpinBox>
#include <QTemporaryDir>
#include <QTimeEdit>

#include "QtBased/windows/Skin.h"

namespace {

const QString kSkin = PROGRAM_DIR "/skin/graphite";

// Qt takes a plain function as message handler, so the lambda below can't capture and counts here.
int warnings = 0;

TEST(Skin, IsAStyleSheetWhosePicturesAllExist) {
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });  // or the next tests would be dressed
  for (const double ratio : {1.0, 2.0}) {
    const QString css = ReadSkin(kSkin, ratio);
    ASSERT_FALSE(css.isEmpty());
    static const QRegularExpression url("url\\(\"([^\"]+)\"\\)");
    for (auto it = url.globalMatch(css); it.hasNext();) {
      const QString path = it.next().captured(1);
      EXPECT_TRUE(QFile::exists(path)) << path.toStdString();
    }
    // Only a ratio above 1 may bring in the pictures for dense screens.
    EXPECT_EQ(css.contains("trim-start@2x.svg"), ratio > 1);

    // Qt reports a style sheet that it can't parse only as a message. The handler is in place just
    // for that call, so other output goes its usual way.
    const auto before = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
      if (text.contains("parse")) ++warnings;
    });
    qApp->setStyleSheet(css);
    qInstallMessageHandler(before);
    EXPECT_EQ(warnings, 0);
  }
}

TEST(Skin, MarksTheChosenRowOfAListAsChosenNotAsTypedText) {
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  qApp->setStyleSheet(ReadSkin(kSkin, 1));
  QComboBox box;
  box.addItems({"Low", "High"});
  box.setCurrentIndex(1);
  box.show();
  box.showPopup();
  QAbstractItemView* list = box.view();
  const QRect row = list->visualRect(box.model()->index(1, 0));
  // visualRect counts from the viewport, but the grabbed picture shows the whole popup window, so
  // the point is mapped. Near the left edge it meets the ground of the row.
  const QPoint inRow = list->viewport()->mapTo(list->window(), QPoint(row.left() + 4, row.center().y()));
  EXPECT_EQ(list->window()->grab().toImage().pixelColor(inRow).name().toStdString(), "#1e3f3b");
  box.hidePopup();
}

TEST(Skin, ColoursWhatADesktopDrawsInItsOwnDialogs) {
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  const QString css = ReadSkin(kSkin, 1);
  const QPalette palette = ReadPalette(css);
  using Role = QPalette::ColorRole;
  // Text must be lighter than its ground by more than 100 of 255, so the skin has to be a dark
  // one.
  for (const auto& [text, ground] :
       std::initializer_list<std::pair<Role, Role>>{{Role::WindowText, Role::Window},
                                                    {Role::Text, Role::Base},
                                                    {Role::Text, Role::AlternateBase},
                                                    {Role::ButtonText, Role::Button},
                                                    {Role::HighlightedText, Role::Highlight},
                                                    {Role::ToolTipText, Role::ToolTipBase}})
    EXPECT_GT(palette.color(text).lightness(), palette.color(ground).lightness() + 100) << text;
  EXPECT_LT(palette.color(QPalette::Disabled, Role::Text).lightness(), palette.color(Role::Text).lightness());
  // KDE draws the folders in a list in the colour of its selection, however clear that is.
  qApp->setStyleSheet(css);
  QListView places;
  // A widget gets the palette of the style sheet when it is polished, which otherwise waits until
  // it is shown.
  places.ensurePolished();
  // The selection is fully transparent, yet its colour must still stand out from the ground for
  // those who ignore the transparency.
  EXPECT_EQ(places.palette().highlight().color().alpha(), 0);
  EXPECT_GT(places.palette().highlight().color().lightness(), palette.base().color().lightness() + 30);
}

TEST(Skin, MakesAllFieldsOfARowEquallyHigh) {
  const auto bare = qScopeGuard([] { qApp->setStyleSheet({}); });
  qApp->setStyleSheet(ReadSkin(kSkin, 1));
  QLineEdit text;
  QComboBox list;
  QSpinBox number;
  QTimeEdit time;
  for (const QWidget* field : std::initializer_list<QWidget*>{&text, &list, &number, &time})
    EXPECT_EQ(field->sizeHint().height(), 32) << field->metaObject()->className();
}

TEST(Skin, WorksFromAnyFolder) {
  QTemporaryDir folder;
  QFile css(folder.filePath("skin.css"));
  ASSERT_TRUE(css.open(QIODevice::WriteOnly));
  css.write("QLabel { image:url(\"%SkinPath%/a.svg\") }");
  css.close();
  EXPECT_EQ(ReadSkin(folder.path(), 2), "QLabel { image:url(\"" + folder.path() + "/a.svg\") }");
  EXPECT_EQ(ReadSkin(folder.filePath("missing"), 1), "");
}

}  // namespace
