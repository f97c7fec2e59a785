#include "QtBased/DevUtils/Pictures.h"

#include <QColorSpace>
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
  bool LiesOnItsSide() const { return transformation() & QImageIOHandler::TransformationRotate90; }
};

}  // namespace

QSize GetPictureSize(const QString& path) {
  const Reader reader(path);
  return reader.LiesOnItsSide() ? reader.size().transposed() : reader.size();
}

QImage ReadPicture(const QString& path, QSize size) {
  Reader reader(path);
  if (size.isValid()) reader.setScaledSize(reader.LiesOnItsSide() ? size.transposed() : size);
  QImage picture = reader.read();
  if (picture.isNull()) Throw(e_General, path.toStdString() + ": " + reader.errorString().toStdString());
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
