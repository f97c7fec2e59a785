#pragma once

#include <QImage>
#include <QRect>
#include <QSize>
#include <QString>

// Pictures are read upright, as their camera meant them, whatever their file is called.

QSize GetPictureSize(const QString& path);  // invalid: not a picture, or one that doesn't tell

// With a size, the picture comes stretched to it, and needs no more memory than that where its format allows.
// Throws when it can't be read.
QImage ReadPicture(const QString& path, QSize size = {});

// In the format named, else the one that the path asks for. Throws when that fails; the old file then stays.
void SavePicture(const QImage& picture, const QString& path, const char* format = nullptr);

// Where a picture lies when it fills a box without losing its shape: in the middle, in whole pixels.
QRect FitIntoBox(QSize picture, QSize box);

// Writes src to dst, fitted into the size with black around it. They may be the same file.
// False: the last exception says why.
bool generateBlackBoderImage(QString src, QString dst, QSize size);
