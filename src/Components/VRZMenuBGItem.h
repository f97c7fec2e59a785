#pragma once

#include <QGraphicsItem>
#include <QImage>

// The picture behind what an editor shows, stretched over a rectangle. Its children are cut off at its edges.
class VRZMenuBGItem final : public QGraphicsItem {
 public:
  explicit VRZMenuBGItem(QGraphicsItem* parent = nullptr);

  void setRectF(const QRectF& rect);
  void setRectF(double x, double y, double width, double height) { setRectF({x, y, width, height}); }
  // A new picture stands as it comes, until it is turned again.
  void SetBGPicFilePath(QString path);  // one that can't be read shows nothing
  void SetBGPicImageData(const QImage& picture);
  void SetPicRotationAngle(int degrees);  // whole quarters count

  QRectF boundingRect() const override { return m_rect; }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;

 private:
  QRectF m_rect;
  QImage m_original, m_shown;
  QImage m_small;  // m_shown as large as it was painted last
};
