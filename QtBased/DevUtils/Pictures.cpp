/*
 * Fits pictures into boxes and writes them to disk. The black-bordered copy gets the stored size
 * first, works out the place from it and only then reads the picture for that place, so the source
 * has been read before the target is written.
 */
#include "QtBased/DevUtils/Pictures.h"

#include <QFileInfo>
#include <QImageWriter>
#include <QPainter>
#include <QSaveFile>

#include "KavroBased/service/Guard.h"

void SavePicture(const QImage& picture, const QString& path, const char* format) {
  const QByteArray kind = format ? QByteArray(format) : QFileInfo(path).suffix().toLatin1();
  QSaveFile file(path);
  QImageWriter writer(&file, kind);
  // Packed harder, a PNG file takes five times as long and saves little.
  if (kind.toUpper() == "PNG") writer.setQuality(80);
  // QSaveFile replaces the target only in commit(), so a failure before that leaves the old file
  // alone. When the file reports no error, the writer's own message is used.
  if (!file.open(QIODevice::WriteOnly) || !writer.write(picture) || !file.commit())
    Throw(e_FileOperation, "Can't write " + path.toStdString() + ": " +
                               (file.error() ? file.errorString() : writer.errorString()).toStdString());
}

QRect FitIntoBox(QSize picture, QSize box) {
  if (picture.isEmpty() || box.isEmpty()) return {};
  const double width = picture.width(), height = picture.height();
  // 1920x1080 into 1000x1000: 1.0 is not above 1.78, so the width is filled, the height is cut to
  // 562 and y becomes 219.
  const bool fillsHeight = box.width() / static_cast<double>(box.height()) > width / height;
  // The cut could give 0 for a very thin picture, hence at least one pixel each way.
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
