#include <gtest/gtest.h>

#include <QApplication>
#include <QFile>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QTemporaryDir>

#include "QtBased/windows/Skin.h"

namespace {

const QString kSkin = PROGRAM_DIR "/skin/graphite";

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
    EXPECT_EQ(css.contains("trim-start@2x.svg"), ratio > 1);

    const auto before = qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString& text) {
      if (text.contains("parse")) ++warnings;
    });
    qApp->setStyleSheet(css);
    qInstallMessageHandler(before);
    EXPECT_EQ(warnings, 0);
  }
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
