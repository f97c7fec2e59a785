#pragma once

#include <QImage>
#include <QSize>
#include <QString>

// A picture file upright, as its camera meant it. With a size it is made to fit into that, and read with no
// more memory than needed. Null, with the reason as last exception, when it can't be read.
QImage ReadPicture(const QString& path, QSize fit = {});

// Writes src to dst, fitted into the size with black around it, in the format that dst's name asks for.
// They may be the same file.
bool generateBlackBoderImage(QString src, QString dst, QSize size);
