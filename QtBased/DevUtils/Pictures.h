#pragma once

#include <QSize>
#include <QString>

// Writes src to dst, fitted into the size with black around it, in the format that dst's name asks for.
// They may be the same file.
bool generateBlackBoderImage(QString src, QString dst, QSize size);
