#pragma once

#include <QStyledItemDelegate>

// Draws a VRZPicListItem: the picture in a frame, and beside it its name and its times. The skin says how
// high a row is.
class CRZPicListItemDelegate final : public QStyledItemDelegate {
  Q_OBJECT

 public:
  int getThumbBorderSpacing() const { return m_spacing; }
  void setThumbBorderSpacing(int pixels) { m_spacing = pixels; }

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
  QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;

 private:
  int m_spacing = 6;
};
