#include "QtBased/DevUtils/Pictures.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QImageWriter>
#include <QPainter>
#include <QSaveFile>

#include "KavroBased/service/Guard.h"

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
  QImage picture = Read(reader, size);
  if (picture.isNull()) Throw(e_General, path.toStdString() + ": " + reader.errorString().toStdString());
  if (IsCutOff(path, format, size, picture))
    Throw(e_General, path.toStdString() + " is incomplete: a part of the picture is missing");
  // Cameras count in colours of their own; films, discs and screens here know one kind.
  if (picture.colorSpace().isValid()) picture.convertToColorSpace(QColorSpace::SRgb);
  picture.setColorSpace({});
  return picture;
}

void SavePicture(const QImage& picture, const QString& path, const char* format) {
  const QByteArray kind = format ? QByteArray(format) : QFileInfo(path).suffix().toLatin1();
  QSaveFile file(path);
  QImageWriter writer(&file, kind);
  // Packed harder, a PNG file takes five times as long and saves little.
  if (kind.toUpper() == "PNG") writer.setQuality(80);
  if (!file.open(QIODevice::WriteOnly) || !writer.write(picture) || !file.commit())
    Throw(e_FileOperation, "Can't write " + path.toStdString() + ": " +
                               (file.error() ? file.errorString() : writer.errorString()).toStdString());
}

QRect FitIntoBox(QSize picture, QSize box) {
  if (picture.isEmpty() || box.isEmpty()) return {};
  const double width = picture.width(), height = picture.height();
  const bool fillsHeight = box.width() / static_cast<double>(box.height()) > width / height;
  const QSize size = (fillsHeight ? QSize(static_cast<int>(width * box.height() / height), box.height())
                                  : QSize(box.width(), static_cast<int>(height * box.width() / width)))
                         .expandedTo(QSize(1, 1));
  return {QPoint((box.width() - size.width()) / 2, (box.height() - size.height()) / 2), size};
}

bool generateBlackBoderImage(QString src, QString dst, QSize size) {
  return Guard(false, [&] {
    const QSize stored = GetPictureSize(src);
    if (!stored.isValid()) Throw(e_General, src.toStdString() + " is no picture");
    const QRect place = FitIntoBox(stored, size);
    const QImage picture = ReadPicture(src, place.size());
    QImage page(size, QImage::Format_ARGB32);
    page.fill(Qt::black);
    QPainter(&page).drawImage(place.topLeft(), picture);
    SavePicture(page, dst);
    return true;
  });
}
