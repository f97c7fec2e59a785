#include "pictures/TIFFPage.h"

#include <QDataStream>

namespace {

template <class Number>
Number Next(QDataStream& bytes) {
  Number number = 0;
  bytes >> number;
  return number;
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
  for (; number >= 0; --number) {
    if (page.next == 0 || !file.seek(static_cast<qint64>(start + page.next))) return {};
    page.tags.clear();
    auto count = static_cast<quint16>(isBig ? nextLong() : Next<quint16>(bytes));
    for (; count > 0 && !bytes.atEnd(); --count) {
      const auto id = Next<quint16>(bytes), type = Next<quint16>(bytes);
      nextLong();  // how many values it has
      const qint64 end = file.pos() + (isBig ? 8 : 4);
      page.tags[id] = type == shortNumber ? Next<quint16>(bytes) : Next<quint32>(bytes);
      file.seek(end);
    }
    page.next = nextLong();
  }
  return page;
}
