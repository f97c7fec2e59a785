#pragma once

#include <QStyledItemDelegate>
#include <QTableWidget>

// Paints the cells of a strip, beginning with a ground that shows which one is selected.
class CStripDelegate : public QStyledItemDelegate {
 public:
  void setItemNormalBGImgPixmap(const QPixmap* picture) { m_normal = picture; }  // neither is owned
  void setItemSeletedBGImgPixmap(const QPixmap* picture) { m_selected = picture; }

 protected:
  void PaintGround(QPainter* painter, const QStyleOptionViewItem& option) const;
  static void PaintPicture(QPainter* painter, const QRect& place, const QImage& picture);

 private:
  const QPixmap *m_normal = nullptr, *m_selected = nullptr;
};

// One row of pictures to choose from, which the wheel moves sideways. The skin gives its cells size and
// ground.
class VStyleStrip : public QTableWidget {
  Q_OBJECT
  Q_PROPERTY(QString itemNormalBGImg READ getItemNormalBGImg WRITE setItemNormalBGImg)
  Q_PROPERTY(QString itemSeletedBGImg READ getItemSeletedBGImg WRITE setItemSeletedBGImg)
  Q_PROPERTY(int itemHeight READ getItemHeight WRITE setItemHeight)
  Q_PROPERTY(int itemWidth READ getItemWidth WRITE setItemWidth)

 public:
  QString getItemNormalBGImg() const { return m_normal.path; }
  void setItemNormalBGImg(QString path) { m_normal.Load(path); }
  QString getItemSeletedBGImg() const { return m_selected.path; }
  void setItemSeletedBGImg(QString path) { m_selected.Load(path); }
  int getItemHeight() const;
  void setItemHeight(int height);
  int getItemWidth() const;
  void setItemWidth(int width);

 protected:
  VStyleStrip(QWidget* parent, CStripDelegate* delegate, QSize cell);  // takes the delegate over

  void Clear();
  void Append(QTableWidgetItem* cell);  // the strip's from now on
  void resizeEvent(QResizeEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  struct Ground {
    void Load(const QString& file);
    QString path;
    QPixmap picture;
  };
  Ground m_normal, m_selected;
};
