#include "QtBased/DevUtils/Pictures.h"

#include <QImageReader>
#include <QPainter>

#include "KavroBased/service/Guard.h"

QImage ReadPicture(const QString& path, QSize fit) {
  return Guard(QImage(), [&] {
    QImageReader reader(path);
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);
    if (const QSize stored = reader.size(); fit.isValid() && stored.isValid()) {
      // The size to read comes before the turn.
      if (reader.transformation() & QImageIOHandler::TransformationRotate90) fit.transpose();
      reader.setScaledSize(stored.scaled(fit, Qt::KeepAspectRatio).expandedTo(QSize(1, 1)));
    }
    QImage picture = reader.read();
    if (picture.isNull()) Throw(e_General, path.toStdString() + ": " + reader.errorString().toStdString());
    return picture;
  });
}

bool generateBlackBoderImage(QString src, QString dst, QSize size) {
  const QImage picture = ReadPicture(src, size);
  if (picture.isNull()) return false;
  QImage page(size, QImage::Format_ARGB32);
  page.fill(Qt::black);
  QRect place(QPoint(), picture.size().scaled(size, Qt::KeepAspectRatio));
  place.moveCenter(page.rect().center());
  QPainter painter(&page);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(place, picture);
  painter.end();
  return page.save(dst);
}
