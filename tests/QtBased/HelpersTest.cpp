/*
 * Pins what the helpers for times, texts, folders, pictures and the crop frame return. The
 * formatting and time tests are plain calls with a known answer. For the folder of an instance,
 * TmpFolder points TMPDIR at a fresh place, and PathOfAnotherInstance starts this same program
 * again to run the disabled test, which answers through a file there. The picture tests write real
 * files and read them back. In the crop test the state carries over, so its steps work only in
 * their order.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>
#include <clocale>

#include "KavroBased/CChildProcess.h"
#include "KavroBased/Files.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/DevUtils/CCropRect.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/DevUtils/Paths.h"
#include "QtBased/DevUtils/Pictures.h"

namespace {

TEST(Time, ComparesWithinTenMicroseconds) {
  const CBaseTime five = 5;
  // Times closer than ten microseconds count as one: 5 and 5.000009 are equal, so "less" must be
  // false and "at least" true. At 5.00002 the difference counts.
  EXPECT_TRUE(five == 5.000009 && !(five < 5.000009) && five >= 5.000009);
  EXPECT_TRUE(five != 5.00002 && five < 5.00002 && !(five > 5.00002));
  // 1e12 seconds would be 1e15 milliseconds, too many for a 32-bit int, so the result stops at the
  // largest int.
  EXPECT_EQ(CBaseTime(1e12).ToMillisecond(), 2147483647);
}

TEST(Formatting, IsTheSameInEveryLanguage) {
  // German writes a decimal comma. A formatter that followed the C locale would give "4,70 GB"
  // below.
  std::setlocale(LC_ALL, "de_DE.UTF-8");
  // 3725.9 seconds are 1 hour, 2 minutes and 5.9 seconds; the fraction is cut off, not rounded up
  // to 6.
  EXPECT_EQ(CBaseTimeFormat::BaseTimeToStrHH_MM_SS(3725.9), "01:02:05");
  // In doubles 4.35 - 0.35 comes out just under 4, so plain cutting would show 3 seconds.
  EXPECT_EQ(CBaseTimeFormat::BaseTimeToStrHH_MM_SS(CBaseTime(4.35) - 0.35), "00:00:04");
  EXPECT_EQ(CBaseTimeFormat::BaseTimeToStrHH_MM_SS_MS(360000.5), "100:00:00.500");
  EXPECT_EQ(CBaseTimeFormat::BaseTimeToStrHH_MM_SS_MS(1.001, true), "00:00:01:001");
  EXPECT_EQ(FormatBytesToStr2(1000), "1000 B");
  // Units go by 1000, and the next one starts only above it: 1000 is still in bytes, 1001 is not.
  EXPECT_EQ(FormatBytesToStr2(1001), "1.00 KB");
  EXPECT_EQ(FormatBytesToStr2(4700000000), "4.70 GB");
  EXPECT_EQ(FormatAudioChannel(6), "5.1");
  // The pixel ratio is packed as 64 in the upper 16 bits and 45 in the lower: 720 / 576 * 64 / 45
  // = 1.78, which is 16:9. Zero, in the next line, counts as square pixels: 1920 / 817 = 2.35.
  EXPECT_EQ(FormatDisplayAspectRatio(CalcDisPlayRatio(64 << 16 | 45, 720, 576)), "16:9");
  EXPECT_EQ(FormatDisplayAspectRatio(CalcDisPlayRatio(0, 1920, 817)), "2.35:1");
  EXPECT_EQ(
      makeRenderHTML(20, 255, 1, 2, 171, "Roboto", true, false, true, false, "a < b"),
      "<font size=\"20\" color=\"#FF0102AB\" face=\"Roboto\" fontstyle=\"italic underline \">a < b</font>");
}

// Gives the test a system folder for temporary files of its own.
class TmpFolder : public testing::Test {
 protected:
  // The member tmp is built before this body runs, so its path is ready. A child process inherits
  // the variable and finds the same folder.
  TmpFolder() { qputenv("TMPDIR", tmp.path().toUtf8()); }
  ~TmpFolder() override { qunsetenv("TMPDIR"); }
  const QTemporaryDir tmp;
};

// What another instance gets while this one runs.
std::string PathOfAnotherInstance() {
  // The child runs just the one disabled test, which needs the second flag. Its answer may be read
  // only after Wait, when the child has closed the file.
  KavroBased::CChildProcess other;
  other.Start(KavroBased::get_executable_path(),
              {"--gtest_filter=AnotherInstance.DISABLED_TellsItsFolder", "--gtest_also_run_disabled_tests"});
  EXPECT_TRUE(other.Wait());
  QFile told(QDir::tempPath() + "/told");
  EXPECT_TRUE(told.open(QIODevice::ReadOnly));
  return told.readAll().toStdString();
}

// The prefix keeps this out of ordinary runs; it is the child's half of PathOfAnotherInstance. It
// asks for the path again after deleting the folder, so what it tells is the path in use after a
// start.
TEST(AnotherInstance, DISABLED_TellsItsFolder) {
  const std::string path = GetAppTmpDirPath();
  KavroBased::delete_dir(path.c_str());  // as every start does
  QFile told(QDir::tempPath() + "/told");
  ASSERT_TRUE(told.open(QIODevice::WriteOnly));
  told.write(GetAppTmpDirPath().c_str());
}

TEST_F(TmpFolder, BelongsToOneInstance) {
  const QString mine = QString::fromStdString(GetAppTmpDirPath());
  EXPECT_EQ(QFile::permissions(mine) & (QFile::ReadGroup | QFile::ReadOther), 0);
  // This picture is the witness: if the other instance, which deletes its folder, had been given
  // this one, the picture would be gone.
  EXPECT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(mine + "/mine.png"));

  EXPECT_NE(PathOfAnotherInstance(), mine.toStdString());
  EXPECT_TRUE(QFile::exists(mine + "/mine.png"));
  EXPECT_EQ(GetAppTmpDirPath(), mine.toStdString());

  // Even after its folder is deleted, an instance keeps its path, and asking for it makes the
  // folder again.
  KavroBased::delete_dir(mine.toUtf8());
  EXPECT_EQ(GetAppTmpDirPath(), mine.toStdString());
  EXPECT_TRUE(QDir(mine).exists());
}

TEST_F(TmpFolder, IsNeverAPlantedLink) {
  // The link leads to a folder with content. Deleting what GetAppTmpDirPath returns must leave
  // that content alone, so the path may not lead through the link.
  const QTemporaryDir victim;
  ASSERT_TRUE(QDir(victim.path()).mkdir("precious"));
  ASSERT_TRUE(QFile::link(victim.path(), tmp.filePath("test-QtBased")));
  KavroBased::delete_dir(GetAppTmpDirPath().c_str());
  EXPECT_TRUE(QDir(victim.filePath("precious")).exists());
}

TEST(Folders, SayWhetherTheyCanBeWritten) {
  const QTemporaryDir folder;
  EXPECT_TRUE(is_dir_can_write(folder.path().toUtf8()));
  EXPECT_FALSE(is_dir_can_write(folder.filePath("none").toUtf8()));
  EXPECT_FALSE(is_dir_can_write(nullptr));
  EXPECT_GT(getPathDiskFreeSpace(folder.path().toUtf8()), 0u);
  EXPECT_EQ(getPathDiskFreeSpace(""), 0u);
}

TEST(Pictures, WithFewColoursAreScaledInAll) {
  const QTemporaryDir folder;
  // Both formats hold palette indexes, which can't be averaged like colours. Columns alternate
  // between white and black, so halving the size must mix each pair to about 128; picking single
  // pixels would give 0 or 255.
  for (const QImage::Format format : {QImage::Format_Mono, QImage::Format_Indexed8}) {
    QImage page(64, 64, QImage::Format_RGB32);
    for (int y = 0; y < 64; ++y)
      for (int x = 0; x < 64; ++x) page.setPixelColor(x, y, x % 2 ? Qt::black : Qt::white);
    const QString path = folder.filePath("page.png");
    SavePicture(page.convertToFormat(format), path);
    const QColor grey = ReadPicture(path, QSize(32, 32)).pixelColor(10, 10);
    EXPECT_NEAR(grey.red(), 128, 20) << format;
  }
}

TEST(Pictures, AreRefusedWhenAPartOfThemIsMissing) {
  const QTemporaryDir folder;
  QImage photo(200, 200, QImage::Format_RGB32);
  for (int y = 0; y < 200; ++y)
    for (int x = 0; x < 200; ++x) photo.setPixelColor(x, y, QColor(x, y, x * y % 256));
  for (const char* format : {"jpg", "bmp", "png"}) {
    const QString whole = folder.filePath(QString("whole.") + format), path = folder.filePath("copy");
    SavePicture(photo, whole);
    QFile file(whole);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray bytes = file.readAll();
    // The file must be closed before it is read, or part of the copy could still be in the buffer.
    // Guard turns a throw into false, so refusing by exception and by null image count alike. The
    // name has no suffix, so only the content tells the format.
    const auto reads = [&](const QByteArray& copy) {
      QFile to(path);
      EXPECT_TRUE(to.open(QIODevice::WriteOnly) && to.write(copy) == copy.size());
      to.close();
      return Guard(false, [&] { return !ReadPicture(path, QSize(100, 100)).isNull(); });
    };
    const qsizetype half = bytes.size() / 2;
    EXPECT_FALSE(reads(bytes.first(half))) << format;
    // Bytes after the end of a picture do no harm, in contrast to missing ones.
    EXPECT_TRUE(reads(bytes + QByteArray(3000, 'x'))) << format;
    if (QString(format) != "jpg") continue;
    // Here the length is about right but the second half is zeros, so comparing sizes wouldn't
    // notice it.
    EXPECT_FALSE(reads(bytes.first(half) + QByteArray(half, '\0')));
    // A JPEG ends with a mark of two bytes. Without one or both, the picture itself is still
    // whole.
    for (const int missing : {1, 2})
      EXPECT_TRUE(reads(bytes.chopped(missing))) << "only its end mark is missing";
  }
}

TEST(Pictures, GetBlackBordersAndKeepTheirShape) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("a.png");
  QImage wide(400, 100, QImage::Format_RGB32);
  wide.fill(Qt::red);
  ASSERT_TRUE(wide.save(path));
  // Source and target are the same file, so it must be read before it is written. 400 x 100
  // shrinks to 200 x 50 and stands in the middle, in rows 75 to 125; the probes lie 5 rows to
  // either side of its edges.
  ASSERT_TRUE(generateBlackBoderImage(path, path, QSize(200, 200)));
  const QImage page(path);
  EXPECT_EQ(page.size(), QSize(200, 200));
  for (const auto& [y, color] : {std::pair(70, Qt::black), {80, Qt::red}, {120, Qt::red}, {130, Qt::black}})
    EXPECT_EQ(page.pixelColor(100, y), QColor(color)) << y;
  EXPECT_FALSE(generateBlackBoderImage(folder.filePath("none.png"), path, QSize(200, 200)));
}

TEST(CropRect, FollowsTheMouseInsideItsPanel) {
  // The panel is 200 x 100 for a picture of 1000 x 500, so one pixel in the window is 5 in the
  // picture.
  const rect_t picture{0, 0, 1000, 500}, panel{100, 50, 300, 150};
  CCropRect crop(panel);
  crop.SetAutoActivate(true);
  crop.SetCropRect(rect_t{250, 125, 750, 375}, &picture);  // 150, 75 to 250, 125 in the window
  // rect_t holds four edges, QRectF a corner and a size: 250, 125, 750, 375 becomes 250, 125, 500,
  // 250.
  const auto now = [&] {
    rect_t r;
    crop.GetCropRect(r, &picture);
    return QRectF(QPointF(r.left, r.top), QPointF(r.right, r.bottom));
  };
  const auto drag = [&](float x, float y, float toX, float toY) {
    crop.TriggerMouseDown(true, x, y, true, false);
    crop.TriggerMousePoint(toX, toY, true, false);
    crop.TriggerMouseDown(false, toX, toY, true, false);
    return now();
  };
  EXPECT_EQ(now(), QRectF(250, 125, 500, 250));
  // Ten pixels to the right are 50 in the picture, so the left edge goes from 250 to 300.
  EXPECT_EQ(drag(200, 100, 210, 100), QRectF(300, 125, 500, 250)) << "moved";
  EXPECT_EQ(drag(200, 100, 900, 100), QRectF(500, 125, 500, 250)) << "not out of the picture";
  // The crop now begins at 200, 75 in the window. Its corner goes to x = 120, which is (120 - 100)
  // * 5 = 100; y = 10 lies above the panel and is held to 0. The opposite corner stays.
  EXPECT_EQ(drag(200, 75, 120, 10), QRectF(100, 0, 900, 375)) << "by a corner";
  // The left edge stops 10 pixels before the right one at 300: (290 - 100) * 5 = 950.
  EXPECT_EQ(drag(120, 80, 900, 80), QRectF(950, 0, 50, 375)) << "never less than 10 in the window";

  unsigned part = 0;
  crop.TriggerMousePoint(110, 60, true, false);
  EXPECT_FALSE(crop.IsMouseInRect(part));
  // The edge is at 290 now, so one pixel beside it still takes hold of it.
  crop.TriggerMousePoint(291, 60, true, false);
  EXPECT_TRUE(crop.IsMouseInRect(part));
  EXPECT_EQ(part, CCropRect::e_Left);

  crop.SetPanelRect({0, 0, 2000, 1000});
  EXPECT_EQ(now(), QRectF(950, 0, 50, 375)) << "the picture keeps its crop when the window grows";
}

}  // namespace
