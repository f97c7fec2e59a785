/*
 * Paints a chapter's row by giving PaintPictureRow a bold name font in the set pixel size and the
 * start time from the user role.
 */
#include "MenuEditWidget/dialogs/CRZChapterItemDelegate.h"

#include "QtBased/widgets/PictureRow.h"

void CRZChapterItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) const {
  QFont name = option.font;
  name.setPixelSize(m_nameSize);
  name.setWeight(QFont::Bold);
  PaintPictureRow(painter, option, index, 8, name, QObject::tr("Start time", "开始时间"),
                  index.data(Qt::UserRole).toString());
}
