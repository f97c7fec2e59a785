#pragma once

#include <QRect>

#include "ProjectData/ItemInterfaces.h"
#include "platform/Geometry.h"

// Where a picture stands in a view: in the middle, as large as its proportions let it be. Those are the
// item's zoom type's, else the crop's, else the picture's own; of a whole picture always its own.
// picture: as displayed, may be empty. item may be null.
rect_t LayOutPicture(QSize view, QSize picture, IRZDataItem* item, bool whole);

QRect InWholePixels(const rect_t& area);  // its corner and its size, each cut off
