/*
 * Puts together HEIC photos byte by byte and checks that ReadPicture reads them whole or refuses
 * them. Number and Box write the big-endian fields and the nested boxes, and Photo fills them with
 * one HEVC tile taken out of a freshly coded film. The fixture's Read stores the bytes in a file
 * and reads it back. The tests vary the kind of the additional item and the width of item numbers,
 * then damage the end of the file.
 */
#include <gmock/gmock.h>

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <QtEndian>

#include "KavroBased/service/Guard.h"
#include "pictures/ReadPicture.h"
#include "platform/media/import/Clips.h"

namespace {

// Fills from the last byte backwards, so the highest byte comes first: Number(128, 2) gives 0 and
// 128. Higher bits that do not fit are dropped.
QByteArray Number(qsizetype value, int bytes) {
  QByteArray number(bytes, '\0');
  for (; bytes > 0; value >>= 8) number[--bytes] = static_cast<char>(value);
  return number;
}

QByteArray Box(const QByteArray& kind, const QByteArray& content) {
  // The size counts itself and the four letters of the kind, hence 8 more than the content.
  return Number(content.size() + 8, 4) + kind + content;
}

// Two tiles side by side, dark red above, of the kind that phones make of edited photos. With them stands an
// item that belongs to the photo and to the one for brighter screens.
QByteArray Photo(const QByteArray& belonging, int bytesOfItem = 2) {
  enum { photo = 1, left, right, other, brighter };
  QFile film(QString::fromStdString(
      MakeClip("tile.mp4",
               "-f lavfi -i 'color=0x800000:s=64x40[a];color=gray:s=64x24,noise=alls=100[b];[a][b]vstack' "
               "-frames:v 1 -pix_fmt yuv444p "
               "-c:v libx265 -x265-params scaling-list=default:log-level=none")));
  EXPECT_TRUE(film.open(QIODevice::ReadOnly));
  const QByteArray bytes = film.readAll();
  // The four bytes before the kind hold the box size, and 8 of it are the box's own head. The
  // first match is taken.
  const auto contentOf = [&](const char* kind) {
    const qsizetype at = bytes.indexOf(kind);
    return bytes.mid(at + 4, qFromBigEndian<qint32>(bytes.data() + at - 4) - 8);
  };
  // The grid stores rows and columns less one: the trailing 1 means one row of two tiles. The
  // whole is 128 × 64.
  const QByteArray tile = contentOf("mdat"), grid = Number(1, 4) + Number(128, 2) + Number(64, 2);

  const QByteArray none = Number(0, 4);
  const auto size = [&](int width) { return Box("ispe", none + Number(width, 4) + Number(64, 4)); };
  // Items name properties by their place here, counted from 1: the decoder setup is 1, the tile
  // size 2, the full size 3, the mark of an alpha plane 4. A change of order must be followed in
  // the items below.
  const QByteArray properties = Box("hvcC", contentOf("hvcC")) + size(64) + size(128) +
                                Box("auxC", none + QByteArray("urn:mpeg:hevc:2015:auxid:1") + '\0');
  QByteArray items, uses;
  const auto item = [&](int id, const QByteArray& kind, const QByteArray& its) {
    items += Box("infe", Number(2 << 24, 4) + Number(id, 2) + Number(0, 2) + kind + '\0');
    uses += Number(id, 2) + Number(its.size(), 1) + its;
  };
  item(photo, "grid", "\3");
  // The high bit in \x81 marks property 1 as essential: without the decoder setup a tile cannot be
  // decoded.
  item(left, "hvc1", "\x81\2");
  item(right, "hvc1", "\x81\2");
  item(other, belonging == "cdsc" ? "Exif" : "grid", belonging == "auxl" ? "\3\4" : "\3");
  item(brighter, "tmap", "\3");
  // Item numbers are 2 or 4 bytes wide here, and the version of the iref box below must agree: 1
  // for 4 bytes, otherwise 0.
  const auto reference = [&](const QByteArray& kind, int from, int first, int second) {
    return Box(kind, Number(from, bytesOfItem) + Number(2, 2) + Number(first, bytesOfItem) +
                         Number(second, bytesOfItem));
  };
  // The photo comes second among the targets of the additional item, so a reader that looks only
  // at the first would miss that they belong together.
  const QByteArray references = reference("dimg", photo, left, right) +
                                reference("dimg", other, left, right) +
                                reference(belonging, other, brighter, photo);

  const QByteArray start = Box("ftyp", "heic" + none + "mif1heic");
  // The places of items count from the start of the file, so data must be where the content of
  // mdat begins.
  const auto description = [&](qsizetype data) {
    const auto place = [&](int id, qsizetype at, qsizetype size) {
      return Number(id, 2) + Number(0, 2) + Number(1, 2) + Number(at, 4) + Number(size, 4);
    };
    const qsizetype tiles = data + grid.size();
    return Box("meta", none + Box("hdlr", none + none + "pict" + QByteArray(13, '\0')) +
                           Box("pitm", none + Number(photo, 2)) +
                           Box("iloc", none + Number(0x4400, 2) + Number(5, 2) +
                                           place(photo, data, grid.size()) + place(left, tiles, tile.size()) +
                                           place(right, tiles + tile.size(), tile.size()) +
                                           place(other, data, grid.size()) + place(brighter, data, 1)) +
                           Box("iinf", none + Number(5, 2) + items) +
                           Box("iref", Number(bytesOfItem == 4 ? 1 << 24 : 0, 4) + references) +
                           Box("iprp", Box("ipco", properties) + Box("ipma", none + Number(5, 4) + uses)));
  };
  // Places are written with a fixed 4 bytes, so a trial with 0 has the final size. The 8 are the
  // head of mdat.
  const qsizetype data = start.size() + description(0).size() + 8;
  return start + description(data) + Box("mdat", grid + tile + tile);
}

struct PhonePhotos : testing::Test {
  // Qt looks for its plugins, image formats among them, in the library paths.
  PhonePhotos() { QCoreApplication::addLibraryPath(PROGRAM_DIR); }

  QImage Read(const QByteArray& bytes) {
    QFile file(folder.filePath("photo.heic"));
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
    file.close();
    return Guard(QImage(), [&] { return ReadPicture(file.fileName()); });
  }

  const QTemporaryDir folder;
};

TEST_F(PhonePhotos, AreReadWithWhatBelongsToThem) {
  for (const char* belonging : {"thmb", "cdsc", "auxl"})
    for (const int bytesOfItem : {2, 4}) {
      SCOPED_TRACE(belonging + std::to_string(bytesOfItem));
      const QImage photo = Read(Photo(belonging, bytesOfItem));
      ASSERT_EQ(photo.size(), QSize(128, 64)) << GetKavroException()->GetExceptionMsg();
      // Column 10 lies in the left tile and 100 in the right one; row 30 is within the 40 red rows
      // above the noise.
      for (const int x : {10, 100}) {
        const QColor seen = photo.pixelColor(x, 30);
        EXPECT_TRUE(std::abs(seen.red() - 0x80) < 5 && seen.green() < 5 && seen.blue() < 5)
            << seen.name().toStdString();
        // Only an auxl item is an alpha plane. It is built of the same dark red tiles, whose low
        // brightness becomes the alpha.
        EXPECT_EQ(seen.alpha() < 150, belonging == std::string("auxl"));
      }
    }
}

TEST_F(PhonePhotos, AreRefusedWhenHalfCopied) {
  EXPECT_TRUE(Read(Photo("cdsc").chopped(1)).isNull());
  // The file has its full length, but the end of the last tile is zeros, so comparing sizes would
  // not find the fault.
  constexpr int missing = 600;
  EXPECT_TRUE(Read(Photo("cdsc").chopped(missing) + QByteArray(missing, '\0')).isNull());
}

}  // namespace
