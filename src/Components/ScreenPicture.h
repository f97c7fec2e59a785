#pragma once

#include <QImage>

// A picture file as an editor paints it: upright, and no larger than a screen has use for. What was shown
// lately is only read again when its file has changed. Null when it can't be read. For the window's thread.
QImage ScreenPicture(const QString& path);
