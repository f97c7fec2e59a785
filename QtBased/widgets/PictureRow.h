#pragma once

#include <QStyleOptionViewItem>

// For a delegate: the entry's picture in a 4:3 frame, so many pixels from the row's edges, and beside it the
// entry's name above two more lines.
void PaintPictureRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index,
                     int margin, const QFont& nameFont, const QString& secondLine, const QString& thirdLine);
