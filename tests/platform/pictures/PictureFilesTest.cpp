/*
 * Builds TIFF, BMP, JPEG, PNG, WebP and GIF data with features that Qt's writers do not produce
 * and checks how they are read. Little writes the number fields, and TIFF and BMP make whole files
 * of them. The fixture's Read saves the bytes, notes what GetPictureSize tells and returns the
 * picture of ReadPicture, so size belongs to the latest Read. The last test needs no file: it asks
 * HasEndOfPicture about the bytes themselves and about each shortened form of them.
 */
#include <gmock/gmock.h>
#include <malloc.h>

#include <QBuffer>
#include <QDataStream>
#include <QFile>
#include <QTemporaryDir>
#include <algorithm>
#include <map>

#include "KavroBased/service/Guard.h"
#include "pictures/EndOfPicture.h"
#include "pictures/ReadPicture.h"

// Pictures as programs and cameras write them, but Qt does not.

namespace {

// Each number takes the same width, lowest byte first. A wider field can be given in parts: {8, 0}
// at two bytes each is a 4-byte 8.
QByteArray Little(int bytes, std::initializer_list<quint64> numbers) {
  QByteArray written;
  for (const quint64 number : numbers)
    for (int i = 0; i < bytes; ++i) written.append(static_cast<char>(number >> 8 * i));
  return written;
}

struct Page {
  int width = 1, grey = 0;  // square, and all of one grey
  bool isSmallCopy = false;
  std::map<quint32, quint32> moreTags = {};
};

QByteArray TIFF(const std::vector<Page>& pages, bool isBig = false) {
  const int wide = isBig ? 8 : 4;
  QByteArray file = "II" + (isBig ? Little(2, {43, 8, 0, 16, 0, 0, 0}) : Little(2, {42, 8, 0}));
  for (const Page& page : pages) {
    const quint32 size = page.width, pixels = size * size;
    // insert leaves existing keys alone, so the page's own tags win over the defaults that follow.
    // The map also keeps the tags in the ascending order that TIFF demands.
    std::map<quint32, quint32> tags = page.moreTags;
    tags.insert({{254, page.isSmallCopy}, {256, size}, {257, size}, {258, 8}, {259, 1}, {262, 1}});
    tags.insert({{273, 0}, {277, 1}, {278, size}, {279, pixels}});
    // Pixels follow their directory, which has a count, 12 or 20 bytes a tag and the place of the
    // next one. A first page with the ten default tags takes 2 + 120 + 4 bytes after the head of
    // 8, so its pixels start at 134.
    const quint32 start = file.size() + (isBig ? 8 + 20 * tags.size() + 8 : 2 + 12 * tags.size() + 4);
    file += Little(isBig ? 8 : 2, {tags.size()});
    // Type 3 is a 16-bit number, so values and pixel places must stay below 65536.
    for (const auto& [id, value] : tags)
      file += Little(2, {id, 3}) + Little(wide, {1, id == 273 ? start : value});
    // The next directory stands right behind these pixels; 0 ends the chain. The comparison of
    // addresses needs page to be a reference.
    file += Little(wide, {&page == &pages.back() ? 0 : start + pixels}) + QByteArray(pixels, char(page.grey));
  }
  return file;
}

// Of 4 × 4 pixels in 256 greys, but that the first is 200.
QByteArray BMP(const QByteArray& runs) {
  QByteArray colours;
  // The factor repeats the grey in blue, green and red. Entry 0 is 200, so pixels that were left
  // out can be told from black.
  for (quint32 i = 0; i < 256; ++i) colours += Little(4, {(i == 0 ? 200 : i) * 0x10101});
  const quint32 start = 54 + 1024, size = start + static_cast<quint32>(runs.size());
  return "BM" + Little(4, {size, 0, start, 40, 4, 4}) + Little(2, {1, 8}) +
         Little(4, {1, static_cast<quint32>(runs.size()), 0, 0, 256, 0}) + colours + runs;
}

struct PictureFiles : testing::Test {
  QImage Read(const QByteArray& bytes) {
    // The name has no suffix, so the format must be found from the content.
    const QString path = folder.filePath("picture");
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    file.close();
    size = GetPictureSize(path);
    return Guard(QImage(), [&] { return ReadPicture(path); });
  }

  const QTemporaryDir folder;
  QSize size;
};

TEST_F(PictureFiles, BeginWithASmallCopyOfThePictureOrNot) {
  const Page copy{4, 10, true}, picture{8, 90};
  // The first page that is not a small copy counts, even if another of its size follows; a copy is
  // taken only where there is nothing else.
  const struct {
    std::vector<Page> pages;
    int width, grey;
  } files[] = {{{picture, copy}, 8, 90},
               {{copy, picture}, 8, 90},
               {{copy, {2, 50, true}, picture, {8, 120}}, 8, 90},
               {{copy}, 4, 10}};
  for (const auto& [pages, width, grey] : files)
    for (const bool isBig : {false, true}) {
      const QImage read = Read(TIFF(pages, isBig));
      EXPECT_EQ(read.size(), QSize(width, width)) << GetKavroException()->GetExceptionMsg();
      EXPECT_EQ(size, read.size());
      EXPECT_EQ(qGray(read.pixel(1, 1)), grey);
    }
  constexpr quint32 innerPages = 330;
  // A lone small copy was read above, but with inner pages it means that the real picture is
  // elsewhere, so the file is refused.
  EXPECT_TRUE(Read(TIFF({{4, 10, true, {{innerPages, 8}}}})).isNull());
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("raw file"));
  // Cut right behind the copy's pixels: the copy is complete, but its directory points to a page
  // that is no longer there. Showing the copy instead would hide the loss.
  EXPECT_TRUE(Read(TIFF({copy, picture}).first(TIFF({copy}).size())).isNull());
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("incomplete"));
}

TEST_F(PictureFiles, KeepTheirColoursTogetherOrAreRefused) {
  constexpr quint32 bits = 258, kind = 262, colours = 277, planes = 284;
  // The page's tags replace the defaults for depth, kind and number of colours. Only the message
  // is of interest.
  Read(TIFF({{4, 90, false, {{bits, 16}, {kind, 2}, {colours, 3}, {planes, 2}}}}));
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("separate planes"));
}

// What a camera tells is a TIFF without a picture; a second page is about the small copy.
TEST_F(PictureFiles, StandUprightAsTheirCameraSays) {
  constexpr quint32 orientation = 274;
  QImage stored(32, 16, QImage::Format_RGB32);
  stored.fill(Qt::white);
  // A black square of 8 × 8 in the upper left corner shows where that corner ends up.
  for (int i = 0; i < 64; ++i) stored.setPixel(i % 8, i / 8, 0);
  const auto marked = [&](const QByteArray& format, const std::vector<Page>& pages) {
    QBuffer buffer;
    EXPECT_TRUE(buffer.open(QIODevice::WriteOnly) && stored.save(&buffer, format));
    const QByteArray told = TIFF(pages), size = Little(4, {static_cast<quint64>(told.size())});
    const auto turned = [](QByteArray number) {
      std::reverse(number.begin(), number.end());
      return number;
    };
    QByteArray file = buffer.data();
    if (format == "webp") return file + "EXIF" + size + told;
    // The last 12 bytes of a PNG are its closing chunk, so the new one goes before it. PNG counts
    // high byte first, hence the turned size.
    if (format == "png") return file.insert(file.size() - 12, turned(size) + "eXIf" + told + "sum.");
    // The length of a JPEG segment includes its own 2 bytes and the 6 of the Exif head.
    const QByteArray withHead = turned(Little(2, {static_cast<quint64>(told.size()) + 8}));
    return file.insert(2, "\xFF\xE1" + withHead + QByteArray("Exif\0\0", 6) + told);
  };
  const auto isDark = [](const QImage& picture, bool right, bool below) {
    return qGray(picture.pixel(right ? picture.width() - 2 : 1, below ? picture.height() - 2 : 1)) < 50;
  };
  for (const char* format : {"jpg", "png", "webp"}) {
    SCOPED_TRACE(format);
    for (quint32 mark = 1; mark <= 8; ++mark) {
      SCOPED_TRACE(mark);
      // The corner goes right for marks 2, 3, 6 and 7 and down for 3, 4, 7 and 8. Mark 6, a
      // quarter turn clockwise, gives 3 % 2 = 1 and 2 % 2 = 0: upper right.
      const bool right = mark / 2 % 2, below = (mark - 1) / 2 % 2;
      const QImage read = Read(marked(format, {{1, 0, false, {{orientation, mark}}}}));
      // From mark 5 on the sides change places.
      EXPECT_EQ(read.size(), mark < 5 ? QSize(32, 16) : QSize(16, 32));
      EXPECT_EQ(size, read.size());
      EXPECT_TRUE(isDark(read, right, below));
      // The wanted size is meant for the upright picture, so for marks from 5 on it is 8 × 16.
      const QImage small = ReadPicture(folder.filePath("picture"), size / 2);
      EXPECT_EQ(small.size(), size / 2);
      EXPECT_TRUE(isDark(small, right, below));
    }
    EXPECT_EQ(Read(marked(format, {{}, {1, 0, true, {{orientation, 6}}}})).size(), stored.size());
  }
  // A walk through megabytes of zeros would take seconds.
  QByteArray withRoom = marked("webp", {{1, 0, false, {{orientation, 6}}}});
  // Eight zeros look like a chunk without name or length. The mark behind them is not reached, so
  // the picture stays as stored.
  withRoom.insert(withRoom.lastIndexOf("EXIF"), QByteArray(8, '\0'));
  EXPECT_EQ(Read(withRoom).size(), stored.size()) << "what was looked at is behind the picture";
}

TEST_F(PictureFiles, MayLeaveOutPixels) {
  // A row is a run of four pixels of grey 5 and the end of the line. Lengths are given because of
  // the zeros.
  const QByteArray row("\4\5\0\0", 4), end("\0\1", 2);
  const auto greys = [&](const QByteArray& runs) {
    const QImage read = Read(BMP(runs));
    std::vector<int> greys;
    // BMP stores the lowest row first, so row 3 is the first one written.
    for (int y = 3; y >= 0 && !read.isNull(); --y) greys.push_back(qGray(read.pixel(3, y)));
    return greys;
  };
  using testing::ElementsAre;
  for (int i = 0; i < 3; ++i) {  // whatever was in the memory before
    EXPECT_THAT(greys(row + row + row + row + end), ElementsAre(5, 5, 5, 5));
    // The inserted bytes skip one row upwards. Skipped pixels, like those after the end mark, get
    // entry 0, which is 200.
    EXPECT_THAT(greys(row + QByteArray("\0\2\0\1", 4) + row + end), ElementsAre(5, 200, 5, 200));
    EXPECT_THAT(greys(row + end), ElementsAre(5, 200, 200, 200));
    EXPECT_THAT(greys(row + row + row + row), ElementsAre(5, 5, 5, 5)) << "only its end mark is missing";
    // Two of four rows without an end mark count as broken off, and the null picture leaves the
    // list empty.
    EXPECT_THAT(greys(row + row), ElementsAre());
  }
}

// Cameras begin anew after some blocks, so that a fault costs no more than those.
TEST_F(PictureFiles, AreRefusedWhenTheyBreakOffBetweenTwoOfTheirParts) {
  QImage block(8, 8, QImage::Format_Grayscale8);
  block.fill(200);
  QBuffer buffer;
  ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && block.save(&buffer, "jpg"));
  QByteArray header = buffer.data().chopped(2);
  // The scan data starts behind the marker and the segment, whose length stands in the two bytes
  // after the marker; the low one is enough for so short a segment.
  const qsizetype scan = header.indexOf("\xFF\xDA"), data = scan + 2 + header[scan + 3];
  const QByteArray part = header.mid(data);
  header.truncate(data);
  header[header.indexOf("\xFF\xC0") + 6] = 16;  // two blocks high
  // This sets a restart after every block. Prediction then begins anew, so the same coded part can
  // serve for both blocks.
  header.insert(scan, QByteArray("\xFF\xDD\0\4\0\1", 6));
  const QImage whole = Read(header + part + "\xFF\xD0" + part + "\xFF\xD9");
  EXPECT_EQ(whole.size(), QSize(8, 16));
  EXPECT_EQ(qGray(whole.pixel(4, 12)), 200);
  EXPECT_FALSE(Read(header + part + "\xFF\xD0" + part).isNull()) << "only its end mark is missing";
  // One of two blocks is there and it ends cleanly at a restart, but the lower half is missing.
  EXPECT_TRUE(Read(header + part).isNull());
}

TEST_F(PictureFiles, AreRefusedWhenTheirHeaderIsDamaged) {
  QImage photo(8, 8, QImage::Format_Grayscale8);
  photo.fill(200);
  QBuffer buffer;
  ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && photo.save(&buffer, "jpg"));
  QByteArray damaged = buffer.data();
  // The marker of the frame header is spoilt, so size and components are never told.
  damaged[damaged.indexOf("\xFF\xC0") + 1] = 0;
  // The setting is not taken back and holds for later tests in the same process.
  mallopt(M_PERTURB, 0xAA);  // new memory is full of its opposite, which is no format of a picture
  EXPECT_TRUE(Read(damaged).isNull());
}

TEST(EndOfPicture, StandsBehindItsOwnData) {
  QImage photo(60, 40, QImage::Format_RGB32);
  for (int y = 0; y < 40; ++y)
    for (int x = 0; x < 60; ++x) photo.setPixel(x, y, qRgb(4 * x, 6 * y, x * y % 256));
  const auto saved = [](const QImage& picture, const char* format) {
    QBuffer buffer;
    EXPECT_TRUE(buffer.open(QIODevice::WriteOnly) && picture.save(&buffer, format));
    return buffer.data();
  };
  QByteArray withCopy = saved(photo, "jpg");
  const QByteArray copy = saved(photo.scaled(6, 4), "jpg");
  // The segment holds a whole small JPEG with an end mark of its own, which must not be taken for
  // that of the photo. The length is written high byte first and counts its own 2 bytes.
  withCopy.insert(2, "\xFF\xE1" + QByteArray(1, char((copy.size() + 2) >> 8)) + char(copy.size() + 2) + copy);
  const QByteArray gif(
      "GIF89a\2\0\2\0\x80\0\0\0\0\0\xFF\xFF\xFF!\xF9\4\0\0\0\0\0,\0\0\0\0\2\0\2\0\0\2\3\x44\2\5\0", 43);
  // In the last file the bytes 0 and 1 that end the runs also occur twice before the end.
  const std::pair<const char*, QByteArray> files[] = {
      {"jpeg", saved(photo, "jpg")},
      {"jpeg", withCopy},
      {"gif", gif},
      {"bmp", saved(photo, "bmp")},
      {"bmp", saved(photo.convertToFormat(QImage::Format_Indexed8), "bmp")},
      {"bmp", BMP(QByteArray("\2\1\0\3\0\1\2\0\0\2\0\1\0\1", 14))}};
  for (const auto& [format, bytes] : files) {
    EXPECT_TRUE(HasEndOfPicture(bytes, format)) << format;
    // Bytes behind the picture do not matter, even if they look like a JPEG marker.
    EXPECT_TRUE(HasEndOfPicture(bytes + "\xFF\xDA film \xFF", format)) << format;
    // No shortened form may pass, not even one that lacks a single byte. ASSERT stops at the first
    // failure instead of reporting each length.
    for (qsizetype length = 0; length < bytes.size(); ++length)
      ASSERT_FALSE(HasEndOfPicture(bytes.first(length), format)) << format << ' ' << length;
  }
}

}  // namespace
