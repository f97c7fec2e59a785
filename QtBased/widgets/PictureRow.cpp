/*
 * Paints one row of a list in layers: what the style draws for the item, then the framed picture,
 * then three lines of text. The painter is saved first and restored at the end, so that opacity
 * and fonts don't reach the next row.
 */
#include "QtBased/widgets/PictureRow.h"

#include <QApplication>
#include <QPainter>

void PaintPictureRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index,
                     int margin, const QFont& nameFont, const QString& secondLine, const QString& thirdLine) {
  painter->save();
  const double shown = option.state.testFlag(QStyle::State_Enabled) ? 1 : 0.4;
  painter->setOpacity(shown);
  QApplication::style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);

  const QRect inner = option.rect.adjusted(margin, margin, margin - 8, -margin);
  // The width follows from the height: 60 pixels high makes 80 wide.
  const QRect frame(inner.topLeft(), QSize(inner.height() * 4 / 3, inner.height()));
  painter->fillRect(frame, Qt::gray);
  if (const auto picture = index.data(Qt::DecorationRole).value<QPixmap>(); !picture.isNull()) {
    const QRect place = frame.adjusted(2, 2, -2, -2);
    // Scaled to the device's own pixels, to stay sharp: at a ratio of 2, a place of 76 x 56 gets a
    // picture of 152 x 112. It is stretched to fill the place.
    painter->drawPixmap(place, picture.scaled(place.size() * painter->device()->devicePixelRatio(),
                                              Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  }

  const QRect text = inner.adjusted(frame.width() + 4, 0, 0, 0);
  const QFontMetrics name(nameFont);
  // What the three lines leave free is split into two gaps: 60 high with a name of 20 and lines of
  // 14 leaves 12, so 6 each. In a row that is too low the gap is negative and the lines overlap.
  const int lineHeight = option.fontMetrics.height(),
            gap = (text.height() - name.height() - 2 * lineHeight) / 2;
  const QRect line(text.left(), text.top() + name.height() + gap, text.width(), lineHeight);
  painter->setFont(nameFont);
  painter->drawText(text, Qt::AlignLeft,
                    name.elidedText(index.data().toString(), Qt::ElideMiddle, text.width()));
  painter->setFont(option.font);
  painter->setOpacity(0.7 * shown);  // second text, on any ground
  painter->drawText(line, Qt::AlignLeft, secondLine);
  painter->drawText(line.translated(0, lineHeight + gap), Qt::AlignLeft, thirdLine);
  painter->restore();
}
