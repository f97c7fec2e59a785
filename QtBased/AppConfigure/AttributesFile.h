#pragma once

#include <QMap>
#include <QString>
#include <QVariant>

// Reads a file that keeps texts by key as the attributes of one XML element, the last one of that name.
// What stands behind a mistake in the file is lost, not what stands before it.
// False: it can't be opened; nothing is recorded.
bool ReadAttributesFile(const QString& path, const QString& element, QMap<QString, QVariant>& values);
