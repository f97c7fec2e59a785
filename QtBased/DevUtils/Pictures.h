#pragma once

#include <QRect>

#include "pictures/ReadPicture.h"

// In the format named, else the one that the path asks for. Throws when that fails; the old file then stays.
void SavePicture(const QImage& picture, const QString& path, const char* format = nullptr);

// Where a picture lies when it fills a box without losing its shape: in the middle, in whole pixels.
QRect FitIntoBox(QSize picture, QSize box);

// Writes src to dst, fitted into the size with black around it. They may be the same file.
// False: the last exception says why.
bool generateBlackBoderImage(QString src, QString dst, QSize size);
