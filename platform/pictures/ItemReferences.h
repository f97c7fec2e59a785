#pragma once

#include <QByteArray>

// Since 2024 phones keep a further item in a HEIC, which tells how to show the photo brighter. What belongs
// to the photo (small copy, transparency, camera data) names both, where libheif wants one, and a picture.

// Leaves the photo alone in these places, as older phones wrote it; all else keeps its place in the file.
void NamePhotoAlone(QByteArray& file);
