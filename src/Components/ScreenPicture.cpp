/*
 * Loads pictures at editor size and keeps them in a cache limited by bytes. A changed time or size
 * of the file makes a new key, and the old entry stays until the cache pushes it out.
 */
#include "Components/ScreenPicture.h"

#include <QCache>
#include <QDateTime>
#include <QFileInfo>

#include "KavroBased/service/Guard.h"
#include "QtBased/DevUtils/Pictures.h"

namespace {

constexpr int longestSide = 1440;
constexpr qsizetype keptBytes = 32 << 20;

QImage Read(const QString& path) {
  const QSize size = GetPictureSize(path);
  const bool large = std::max(size.width(), size.height()) > longestSide;
  const QImage picture =
      ReadPicture(path, large ? FitIntoBox(size, {longestSide, longestSide}).size() : QSize());
  return picture.convertToFormat(picture.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied
                                                           : QImage::Format_RGB32);
}

}  // namespace

QImage ScreenPicture(const QString& path) {
  static QCache<QString, QImage> kept(keptBytes);
  const QFileInfo file(path);
  if (!file.isFile()) return {};
  const QString key =
      QString("%1 %2 ").arg(file.metadataChangeTime().toMSecsSinceEpoch()).arg(file.size()) + path;
  if (const QImage* known = kept.object(key)) return *known;
  const QImage picture = Guard(QImage(), [&] { return Read(path); });
  // A null picture has 0 bytes, so the 1 makes failures count too. They are kept like pictures,
  // and the file isn't tried again until it changes.
  kept.insert(key, new QImage(picture), picture.sizeInBytes() + 1);
  return picture;
}
