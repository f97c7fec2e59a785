/*
 * Collects the attributes of the last matching element and copies them into the caller's map,
 * where they overwrite equal keys and leave other entries alone; an absent element adds nothing
 * and still yields true.
 */
#include "QtBased/AppConfigure/AttributesFile.h"

#include <QFile>
#include <QXmlStreamReader>

bool ReadAttributesFile(const QString& path, const QString& element, QMap<QString, QVariant>& values) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return false;
  QXmlStreamReader reader(&file);
  QXmlStreamAttributes attributes;
  while (!reader.atEnd())
    if (reader.readNext() == QXmlStreamReader::StartElement && reader.name() == element)
      attributes = reader.attributes();
  for (const QXmlStreamAttribute& attribute : attributes)
    values[attribute.name().toString()] = attribute.value().toString();
  return true;
}
