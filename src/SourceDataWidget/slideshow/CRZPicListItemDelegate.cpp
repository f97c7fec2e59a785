/*
 * Paints a slide's row from the texts that its item keeps under two roles, and asks for a row high
 * enough for three lines of text.
 */
#include "SourceDataWidget/slideshow/CRZPicListItemDelegate.h"

#include <QApplication>

#include "QtBased/widgets/PictureRow.h"
#include "SourceDataWidget/slideshow/VRZPicListItem.h"

void CRZPicListItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) const {
  PaintPictureRow(
      painter, option, index, m_spacing, option.font,
      tr("Slide:%1s", "幻灯片:%1s").arg(index.data(VRZPicListItem::e_SlideSeconds).toString()),
      tr("Transition:%1s", "切换:%1s").arg(index.data(VRZPicListItem::e_TransitionSeconds).toString()));
}

// Without a look at the entry, which would read the pictures of all rows.
QSize CRZPicListItemDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex&) const {
  const QSize skinned =
      QApplication::style()->sizeFromContents(QStyle::CT_ItemViewItem, &option, {}, option.widget);
  // The larger of skin and floor wins: a font height of 16 and a spacing of 6 give at least 3 * 16
  // + 2 * 6 = 60 pixels.
  return skinned.expandedTo({0, 3 * option.fontMetrics.height() + 2 * m_spacing});
}
