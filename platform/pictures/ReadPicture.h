#pragma once

#include <QImage>
#include <QSize>
#include <QString>

// Pictures are read upright, as their camera meant them, whatever their file is called. What a window shows
// of one and what a disc gets are read here.

QSize GetPictureSize(const QString& path);  // invalid: not a picture, or one that doesn't tell

// With a size, the picture comes stretched to it, and needs no more memory than that where its format allows.
// Throws when it can't be read, or not as a whole.
QImage ReadPicture(const QString& path, QSize size = {});
