#pragma once

#include <QByteArray>

// Whether the file holds its picture to the end, whatever follows: phones put a film behind their photos.
// False: a part is missing, or merely the end mark; or it is of a format that isn't known here. Those that
// are known are "jpeg", "gif" and "bmp".
bool HasEndOfPicture(const QByteArray& file, const QByteArray& format);
