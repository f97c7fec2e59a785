#pragma once

#include <QStyledItemDelegate>

// Draws a VRZChapterItem: the picture in a frame, and three lines beside it. The skin says how high a row is.
class CRZChapterItemDelegate final : public QStyledItemDelegate {
 public:
  using QStyledItemDelegate::QStyledItemDelegate;

  int getChapterNameFontSize() const { return m_nameSize; }
  void setChapterNameFontSize(int pixels) { m_nameSize = pixels; }
  int getThumbBorderSpacing() const { return m_spacing; }
  void setThumbBorderSpacing(int pixels) { m_spacing = pixels; }  // kept for skins; the margins are fixed

  void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

 private:
  int m_nameSize = 16, m_spacing = 8;
};
