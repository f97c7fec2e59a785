/*
 * Tests the extension without opening anything; what Qt can't read, even a missing file, falls to
 * FFImporter.
 */
#include "media/import/Kinds.h"

#include <QImageReader>

namespace AVBased {

const char* ImporterFor(const char* path) {
  const QString name = QString::fromUtf8(path);
  if (name.endsWith(".qvl", Qt::CaseInsensitive)) return "Tesselin";
  return QImageReader(name).canRead() ? "ImageImporter" : "FFImporter";
}

}  // namespace AVBased
