#include "pictures/ReadPicture.h"

#include <QBuffer>
#include <QColorSpace>
#include <QDataStream>
#include <QFile>
#include <QImageReader>

#include "KavroBased/service/Exception.h"

namespace {

// Opens the file on construction.
struct Reader : QImageReader {
  explicit Reader(const QString& path) : QImageReader(path) {
    // Enough for the largest cameras; the default stops at 33 million pixels.
    static const bool raised = (QImageReader::setAllocationLimit(2048), true);
    Q_UNUSED(raised);
    setDecideFormatFromContent(true);
    setAutoTransform(true);
  }
  explicit Reader(QIODevice* file) : Reader(QString()) { setDevice(file); }
  bool LiesOnItsSide() const { return transformation() & QImageIOHandler::TransformationRotate90; }
};

QImage Read(Reader& reader, QSize size) {
  if (!size.isValid()) return reader.read();
  // Scaled within their few colours, pictures with a colour table become noise.
  const bool hasTable = reader.imageFormat() <= QImage::Format_Indexed8;
  if (!hasTable) reader.setScaledSize(reader.LiesOnItsSide() ? size.transposed() : size);
  const QImage picture = reader.read();
  return hasTable && !picture.isNull() ? picture.convertToFormat(QImage::Format_ARGB32)
                                             .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                       : picture;
}

// Cameras' raw files are a kind of TIFF. They begin with a small copy for lists, which Qt takes for the
// picture.
bool BeginsWithSmallCopy(const QString& path) {
  constexpr quint16 kindOfPicture = 254, smallCopy = 1;
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return false;
  QDataStream tags(&file);
  tags.setByteOrder(file.peek(1) == "I" ? QDataStream::LittleEndian : QDataStream::BigEndian);
  quint32 first = 0;
  tags.skipRawData(4);
  tags >> first;
  file.seek(first);
  quint16 count = 0;
  tags >> count;
  for (quint16 id, type; count > 0 && !tags.atEnd(); --count) {
    quint32 values, value;
    tags >> id >> type >> values >> value;
    if (id == kindOfPicture) return value & smallCopy;
  }
  return false;
}

// Where these break off, Qt leaves the rest grey or black and says nothing. Then the picture depends on what
// follows its file; where merely the end mark is missing, it does not.
bool IsCutOff(const QString& path, const QByteArray& format, QSize size, const QImage& picture) {
  QFile file(path);
  if (!QByteArrayList{"jpeg", "gif", "bmp"}.contains(format) || !file.open(QIODevice::ReadOnly)) return false;
  QByteArray bytes = file.readAll();
  if (format == "jpeg") {
    const auto end = bytes.lastIndexOf("\xFF\xD9"), lastScan = bytes.lastIndexOf("\xFF\xDA");
    if (end > lastScan) return false;
    while (bytes.endsWith('\0')) bytes.chop(1);  // room that was made for the copy
  }
  bytes.append(100'000, '\x55');
  QBuffer longer(&bytes);
  longer.open(QIODevice::ReadOnly);
  Reader reader(&longer);
  return Read(reader, size) != picture;
}

}  // namespace

QSize GetPictureSize(const QString& path) {
  const Reader reader(path);
  return reader.LiesOnItsSide() ? reader.size().transposed() : reader.size();
}

QImage ReadPicture(const QString& path, QSize size) {
  Reader reader(path);
  const QByteArray format = reader.format();
  if (format == "tiff" && BeginsWithSmallCopy(path))
    Throw(e_General, path.toStdString() + " is a camera's raw file, of which only a small copy can be read");
  QImage picture = Read(reader, size);
  if (picture.isNull()) Throw(e_General, path.toStdString() + ": " + reader.errorString().toStdString());
  if (IsCutOff(path, format, size, picture))
    Throw(e_General, path.toStdString() + " is incomplete: a part of the picture is missing");
  // Cameras count in colours of their own; films, discs and screens here know one kind.
  if (picture.colorSpace().isValid()) picture.convertToColorSpace(QColorSpace::SRgb);
  picture.setColorSpace({});
  return picture;
}
