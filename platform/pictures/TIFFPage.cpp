/*
 * Reads the tags of one page of a TIFF, and finds such a page inside a JPEG, PNG or WebP.
 * ReadCameraPage walks the parts of a picture by their heads and hands over to ReadTIFFPage at a
 * byte order mark. That one counts offsets from where the file stands at the call, so the mark
 * must come next.
 */
#include "pictures/TIFFPage.h"

#include <QDataStream>
#include <QtEndian>

namespace {

template <class Number>
Number Next(QDataStream& bytes) {
  Number number = 0;
  bytes >> number;
  return number;
}

// Pictures of other formats are a row of these.
struct Part {
  QByteArray name;
  qint64 length;  // from here to the next one
};

Part ReadHead(QIODevice& file, const QByteArray& format) {
  const int size = format == "jpeg" ? 4 : 8;
  // A head cut short is filled up with zeros, so that the reads below stay inside it.
  const QByteArray head = file.read(size).leftJustified(size, '\0');
  // A JPEG counts the two bytes of the length itself: 16 leaves 14 to pass.
  if (format == "jpeg") return {head.first(2), qFromBigEndian<quint16>(head.data() + 2) - 2};
  if (format == "png") return {head.last(4), qFromBigEndian<quint32>(head.data()) + qint64{4}};  // a checksum
  const qint64 length = qFromLittleEndian<quint32>(head.data() + 4);
  // An odd length has a fill byte behind it: 5 takes 6.
  return {head.first(4), length + length % 2};
}

}  // namespace

TIFFPage ReadTIFFPage(QIODevice& file, int number) {
  constexpr quint16 bigTIFF = 43, shortNumber = 3;
  const qint64 start = file.pos();
  QDataStream bytes(&file);
  bytes.setByteOrder(file.peek(1) == "I" ? QDataStream::LittleEndian : QDataStream::BigEndian);
  bytes.skipRawData(2);
  const bool isBig = Next<quint16>(bytes) == bigTIFF;
  const auto nextLong = [&] { return isBig ? Next<quint64>(bytes) : Next<quint32>(bytes); };
  if (isBig) bytes.skipRawData(4);
  TIFFPage page;
  page.next = nextLong();
  // Pages are chained, so page 2 is reached by reading 0 and 1 first.
  for (; number >= 0; --number) {
    if (page.next == 0 || !file.seek(static_cast<qint64>(start + page.next))) return {};
    page.tags.clear();
    auto count = static_cast<quint16>(isBig ? nextLong() : Next<quint16>(bytes));
    for (; count > 0 && !bytes.atEnd(); --count) {
      const auto id = Next<quint16>(bytes), type = Next<quint16>(bytes);
      nextLong();  // how many values it has
      // A short fills only 2 of the value's 4 or 8 bytes; the seek to end passes the rest.
      const qint64 end = file.pos() + (isBig ? 8 : 4);
      page.tags[id] = type == shortNumber ? Next<quint16>(bytes) : Next<quint32>(bytes);
      file.seek(end);
    }
    page.next = nextLong();
  }
  return page;
}

TIFFPage ReadCameraPage(QIODevice& file, const QByteArray& format) {
  file.seek(format == "jpeg" ? 2 : format == "png" ? 8 : 12);
  while (!file.atEnd()) {
    const Part part = ReadHead(file, format);
    // Taken before the file is moved below, so that a part without a byte order mark can still be
    // passed.
    const qint64 next = file.pos() + part.length;
    if (part.length < 0 || part.name == "\xFF\xDA") break;  // a JPEG's pixels
    if (part.name.startsWith('\0')) break;  // room behind the picture, that was made for the copy
    if (part.name == "\xFF\xE1" || part.name == "eXIf" || part.name == "EXIF") {
      if (file.peek(4) == "Exif") file.skip(6);
      if (const QByteArray order = file.peek(2); order == "II" || order == "MM") return ReadTIFFPage(file);
    }
    file.seek(next);
  }
  return {};
}
