#include "MenuEditWidget/dialogs/CRZChapterItemDelegate.h"

#include <QApplication>
#include <QPainter>

void CRZChapterItemDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                   const QModelIndex& index) const {
  QApplication::style()->drawControl(QStyle::CE_ItemViewItem, &option, painter, option.widget);

  const QRect inner = option.rect.adjusted(8, 8, 0, -8);
  const QRect frame(inner.topLeft(), QSize(inner.height() * 4 / 3, inner.height()));
  painter->fillRect(frame, Qt::gray);
  if (const auto picture = index.data(Qt::DecorationRole).value<QPixmap>(); !picture.isNull()) {
    const QRect place = frame.adjusted(2, 2, -2, -2);
    painter->drawPixmap(place, picture.scaled(place.size() * painter->device()->devicePixelRatio(),
                                              Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  }

  const QRect text = inner.adjusted(frame.width() + 4, 0, 0, 0);
  const QFont plain = painter->font();
  QFont name = plain;
  name.setPixelSize(m_nameSize);
  name.setWeight(QFont::Bold);
  const int nameHeight = QFontMetrics(name).height(), lineHeight = QFontMetrics(plain).height();
  const int gap = (text.height() - nameHeight - 2 * lineHeight) / 2;
  painter->setFont(name);
  painter->drawText(text, Qt::AlignLeft, index.data().toString());
  painter->setFont(plain);
  const QRect line(text.left(), text.top() + nameHeight + gap, text.width(), lineHeight);
  painter->drawText(line, Qt::AlignLeft, QObject::tr("Start time", "开始时间"));
  painter->drawText(line.translated(0, lineHeight + gap), Qt::AlignLeft, index.data(Qt::UserRole).toString());
}
