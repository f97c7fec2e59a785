#include "pictures/EndOfPicture.h"

#include <QtEndian>
#include <algorithm>
#include <cstdlib>

namespace {

// Walks along a file. Beyond its end all bytes are 0.
struct Walk {
  const QByteArray& file;
  qsizetype at;

  bool IsInside() const { return at >= 0 && at < file.size(); }
  int Next() { return at++ < file.size() ? static_cast<uint8_t>(file[at - 1]) : 0; }
};

template <class Number>
Number NumberAt(const QByteArray& file, qsizetype at) {
  return qFromLittleEndian<Number>(file.constData() + at);
}

// Among the data of the picture no mark is an end: there a 0 follows each FF. What a segment holds is passed
// over, and with it the small copy's own end.
bool HasEndOfJPEG(const QByteArray& file) {
  constexpr int end = 0xD9, firstWithLength = 0xC0, firstWithout = 0xD0, lastWithout = 0xD8, filling = 0xFF;
  for (Walk walk{file, 2}; (walk.at = file.indexOf('\xFF', walk.at)) >= 0;) {
    ++walk.at;
    const int mark = walk.Next();
    if (mark == end) return true;
    if (mark == filling) --walk.at;
    if (mark < firstWithLength || mark == filling || (mark >= firstWithout && mark <= lastWithout)) continue;
    const int high = walk.Next(), low = walk.Next();
    walk.at += std::max((high << 8 | low) - 2, 0);
  }
  return false;
}

// Of the first picture, the only one that is shown.
bool HasEndOfGIF(const QByteArray& file) {
  Walk walk{file, 10};
  const auto passColours = [&] {
    const int flags = walk.Next();
    if (flags & 0x80) walk.at += 6 << (flags & 7);
  };
  passColours();
  walk.at += 2;
  while (walk.IsInside()) {
    const bool isPicture = walk.Next() == ',';
    if (isPicture) {
      walk.at += 8;
      passColours();
    }
    ++walk.at;
    while (const int length = walk.Next()) walk.at += length;
    if (isPicture) return walk.at <= file.size();
  }
  return false;
}

bool HasEndOfBMP(const QByteArray& file) {
  constexpr int usualHeader = 40, withHeaders = 54, inRuns8 = 1, inRuns4 = 2;
  if (file.size() < withHeaders || NumberAt<qint32>(file, 14) < usualHeader) return false;
  const qint64 start = NumberAt<quint32>(file, 10), width = NumberAt<qint32>(file, 18),
               height = std::abs(qint64{NumberAt<qint32>(file, 22)});
  const int compression = NumberAt<qint32>(file, 30);
  if (compression != inRuns8 && compression != inRuns4) {
    const qint64 rowBytes = (width * NumberAt<quint16>(file, 28) + 31) / 32 * 4;
    return height <= (file.size() - start) / std::max<qint64>(rowBytes, 1);
  }
  for (Walk walk{file, start}; walk.IsInside();) {
    const int count = walk.Next(), what = walk.Next();
    if (count != 0 || what == 0) continue;  // pixels of one colour, or the end of a row
    if (what == 1) return walk.at <= file.size();
    if (what == 2) walk.at += 2;  // pixels that are left out
    if (what > 2) walk.at += ((compression == inRuns8 ? what : (what + 1) / 2) + 1) / 2 * 2;
  }
  return false;
}

}  // namespace

bool HasEndOfPicture(const QByteArray& file, const QByteArray& format) {
  return format == "jpeg"  ? HasEndOfJPEG(file)
         : format == "gif" ? HasEndOfGIF(file)
                           : format == "bmp" && HasEndOfBMP(file);
}
