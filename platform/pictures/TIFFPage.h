#pragma once

#include <QHash>
#include <QIODevice>

// What a page of a TIFF tells of its picture. Cameras put such a page into pictures of other formats too.
struct TIFFPage {
  QHash<quint16, quint32> tags;  // by their ids; of several values the first, or where they stand
  quint64 next = 0;              // where the next page begins; 0: nowhere
};

// The TIFF begins where the file stands; its first page is 0. Without tags: there is no such page.
TIFFPage ReadTIFFPage(QIODevice& file, int number = 0);

// What a camera told of a "jpeg", "png" or "webp". Without tags: nothing.
TIFFPage ReadCameraPage(QIODevice& file, const QByteArray& format);
