#pragma once

#include <QGraphicsObject>
#include <QImage>
#include <array>

#include "ProjectData/DiscFrame.h"

class CRZMenuVisibleElem;

// Shows an element of a menu page that is a picture, and over it, for a thumbnail, a second one in a window
// of any shape. The user moves it, and pulls its corners to ask for another size. It changes no element
// itself.
class VRZMenuPicItem final : public QGraphicsObject {
  Q_OBJECT

 public:
  explicit VRZMenuPicItem(QGraphicsItem* parent);

  CRZMenuVisibleElem* GetDataElem() const { return m_elem; }
  void SetDataElem(CRZMenuVisibleElem* elem) { m_elem = elem; }  // the page's

  void setRectF(const QRectF& rect);
  void setRectF(double x, double y, double width, double height) { setRectF({x, y, width, height}); }
  void updateControlRects();                             // the handles go to the corners
  void SetPicWHRatio(double ratio) { m_ratio = ratio; }  // the shape that pulling keeps

  // A path that it has already isn't read again; a file that can't be read shows nothing.
  QString GetPicFile() const { return m_picFile; }
  void SetPicFile(QString path);
  void SetMaskPath(QString path);     // the window's shape, for the next picture in it; empty: no window
  void SetMaskPicPath(QString path);  // the picture in the window
  // Where the next picture lies in the frame of the disc, which fills the window.
  void SetMaskPicPlace(const QRectF& place) { m_contentPlace = place; }
  void SetMaskRect(QRectF rect) { m_window = rect; }  // from the item's corner
  void updateMaskPicEffect();                         // reads the picture in the window anew

  bool GetResizeable() const { return m_resizable; }
  void SetResizeable(bool on) { m_resizable = on; }  // only remembered
  bool GetMoveable() const { return flags() & ItemIsMovable; }
  void SetMoveable(bool on) { setFlag(ItemIsMovable, on); }
  bool GetSeletable() const { return flags() & ItemIsSelectable; }
  void SetSeletable(bool on);

  QRectF boundingRect() const override { return m_rect.adjusted(-3, -3, 3, 3); }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) override;
  void drawItemSeletionBorder(QPainter* painter, QRect = {});

 signals:
  void signal_ItemMoved();  // by the user or by setPos
  // A corner is pulled. The item stays as it is until it is told otherwise.
  void signal_ItemDragResized(QRectF rect, QPointF pos);

 protected:
  QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;
  void hoverMoveEvent(QGraphicsSceneHoverEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;

 private:
  enum Grip { e_TopLeft, e_TopRight, e_BottomLeft, e_BottomRight, e_Whole };

  Grip GripAt(const QPointF& point) const;
  bool IsOnHandleOfSelected(const QPointF& inScene) const;  // of another item, which then gets the press
  void ShowCursor(Grip grip);

  CRZMenuVisibleElem* m_elem = nullptr;
  QRectF m_rect, m_window;
  std::array<QRectF, e_Whole> m_handles;
  double m_ratio = 1;
  bool m_resizable = true;
  QRectF m_contentPlace = wholeFrame;
  QString m_picFile, m_shapeFile, m_contentFile;
  QImage m_picture, m_shape, m_content;  // the content is cut to the shape already

  struct {
    Grip grip = e_Whole;
    QPointF pointer, pos;
    QRectF rect;
  } m_pressed;
};
