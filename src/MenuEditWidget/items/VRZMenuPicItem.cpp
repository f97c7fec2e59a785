/*
 * Draws a picture element with its optional window and turns mouse actions into signals. A press
 * records the grip and the starting geometry; moves then either go to Qt, which drags the item, or
 * become a requested rectangle and position. Whoever receives that request applies it through
 * setRectF and setPos. For a thumbnail, the shape and the place must be set before the content
 * picture, because the cutting happens once, when that picture is loaded, and painting only uses
 * the result.
 */
#include "MenuEditWidget/items/VRZMenuPicItem.h"

#include <QCursor>
#include <QGraphicsScene>
#include <QGraphicsSceneMouseEvent>
#include <QPainter>
#include <algorithm>

#include "Components/ScreenPicture.h"

namespace {

// In page units.
constexpr double handleSide = 8.25, smallestSide = 10, shortestPull = 8;

}  // namespace

VRZMenuPicItem::VRZMenuPicItem(QGraphicsItem* parent) : QGraphicsObject(parent) {
  // Without ItemSendsGeometryChanges Qt wouldn't report new positions to itemChange, and
  // signal_ItemMoved would stay silent.
  setFlags(ItemIsMovable | ItemIsSelectable | ItemIsFocusable | ItemSendsGeometryChanges);
  setAcceptHoverEvents(true);
}

void VRZMenuPicItem::setRectF(const QRectF& rect) {
  // Must come before m_rect changes: boundingRect() is computed from it, and the scene has to
  // learn of the change while the old bounds still hold.
  prepareGeometryChange();
  m_rect = rect;
  updateControlRects();
}

void VRZMenuPicItem::updateControlRects() {
  // In the order of Grip, since GripAt turns a handle's index into the grip.
  const QPointF corners[] = {m_rect.topLeft(), m_rect.topRight(), m_rect.bottomLeft(), m_rect.bottomRight()};
  for (size_t i = 0; i < m_handles.size(); ++i) {
    m_handles[i].setSize({handleSide, handleSide});
    m_handles[i].moveCenter(corners[i]);
  }
}

void VRZMenuPicItem::SetSeletable(bool on) {
  setFlag(ItemIsSelectable, on);
  setFlag(ItemIsFocusable, on);
}

QVariant VRZMenuPicItem::itemChange(GraphicsItemChange change, const QVariant& value) {
  if (change == ItemPositionHasChanged) emit signal_ItemMoved();
  return QGraphicsObject::itemChange(change, value);
}

// ---- Pictures

void VRZMenuPicItem::SetPicFile(QString path) {
  // exchange() stores the new path and returns the old one, so the file is read only when the two
  // differ.
  if (std::exchange(m_picFile, path) != path) m_picture = ScreenPicture(path);
}

void VRZMenuPicItem::SetMaskPath(QString path) {
  // Only the shape is loaded here. A content picture that was cut earlier keeps its old outline
  // until updateMaskPicEffect runs again.
  if (std::exchange(m_shapeFile, path) != path) m_shape = ScreenPicture(path);
}

void VRZMenuPicItem::SetMaskPicPath(QString path) {
  if (std::exchange(m_contentFile, path) != path) updateMaskPicEffect();
}

// With the soft edge that the disc gets.
void VRZMenuPicItem::updateMaskPicEffect() {
  // The format needs an alpha channel, as the cut works by making pixels transparent.
  m_content = InFrame(ScreenPicture(m_contentFile), m_contentPlace)
                  .convertToFormat(QImage::Format_ARGB32_Premultiplied);
  if (m_content.isNull()) return;
  QPainter cut(&m_content);
  cut.setRenderHint(QPainter::SmoothPixmapTransform);
  // DestinationIn keeps the content's colours and multiplies its opacity by the shape's: where the
  // shape is half transparent, so is the content. The shape is stretched to the content's size.
  cut.setCompositionMode(QPainter::CompositionMode_DestinationIn);
  cut.drawImage(m_content.rect(), m_shape);
}

void VRZMenuPicItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) {
  painter->drawImage(m_rect, m_picture);
  if (!m_shapeFile.isEmpty()) painter->drawImage(m_window.translated(m_rect.topLeft()), m_content);
  if (isSelected()) {
    drawItemSeletionBorder(painter);
  } else if (isUnderMouse()) {
    painter->setPen(QPen(Qt::darkBlue, 1, Qt::DashLine));
    painter->drawRect(m_rect);
  }
}

void VRZMenuPicItem::drawItemSeletionBorder(QPainter* painter, QRect) {
  painter->save();
  painter->setPen(QPen(Qt::red, 1, Qt::DashLine));
  painter->drawRect(m_rect);
  painter->setPen(Qt::red);
  painter->setBrush(Qt::white);
  painter->drawRects(m_handles.data(), static_cast<int>(m_handles.size()));
  painter->restore();
}

// ---- The mouse

VRZMenuPicItem::Grip VRZMenuPicItem::GripAt(const QPointF& point) const {
  // If no handle contains the point, the search ends at index 4, which is e_Whole. A hit in the
  // third handle gives 2, e_BottomLeft.
  const auto handle = std::ranges::find_if(m_handles, [&](const QRectF& one) { return one.contains(point); });
  return static_cast<Grip>(handle - m_handles.begin());
}

void VRZMenuPicItem::ShowCursor(Grip grip) {
  constexpr Qt::CursorShape shapes[] = {Qt::SizeFDiagCursor, Qt::SizeBDiagCursor, Qt::SizeBDiagCursor,
                                        Qt::SizeFDiagCursor, Qt::SizeAllCursor};
  setCursor(shapes[grip]);
}

void VRZMenuPicItem::hoverMoveEvent(QGraphicsSceneHoverEvent* event) {
  if (isSelected()) ShowCursor(GripAt(event->pos()));
  QGraphicsObject::hoverMoveEvent(event);
}

// The handles are there to be seen, also where another item lies over them.
bool VRZMenuPicItem::IsOnHandleOfSelected(const QPointF& inScene) const {
  return std::ranges::any_of(scene()->selectedItems(), [&](const QGraphicsItem* one) {
    const auto* selected = dynamic_cast<const VRZMenuPicItem*>(one);
    if (!selected || selected == this) return false;
    // Each item has its own coordinates, so the scene point is converted before it is compared
    // with that item's handles.
    const QPointF point = selected->mapFromScene(inScene);
    return selected->contains(point) && selected->GripAt(point) != e_Whole;
  });
}

void VRZMenuPicItem::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  // An ignored press is offered to the next item below, until the selected one gets it. m_pressed
  // stays untouched.
  if (IsOnHandleOfSelected(event->scenePos())) return event->ignore();
  m_pressed = {GripAt(event->pos()), event->scenePos(), pos(), m_rect};
  ShowCursor(m_pressed.grip);
  QGraphicsObject::mousePressEvent(event);
}

void VRZMenuPicItem::mouseMoveEvent(QGraphicsSceneMouseEvent* event) {
  const auto& [grip, pointer, place, rect] = m_pressed;
  if (grip == e_Whole) return QGraphicsObject::mouseMoveEvent(event);
  // Measured from the press, not from the last move, and in scene coordinates. The item may thus
  // be resized and shifted during the pull without the growth adding up twice.
  const QPointF way = event->scenePos() - pointer;
  if (way.manhattanLength() < shortestPull) return;

  // The side that grows more takes the other one along, and the opposite corner stays.
  const bool left = grip == e_TopLeft || grip == e_BottomLeft, top = grip == e_TopLeft || grip == e_TopRight;
  // Positive means outwards for whichever corner is held: pulling a left corner 20 to the left
  // gives wider = 20.
  const double wider = left ? -way.x() : way.x(), higher = top ? -way.y() : way.y();
  // With a ratio of 2, a pull of 40 across and 10 down grows the item by 40 x 20; 10 across and 30
  // down gives 60 x 30. The lower bound holds for each side by itself: a 100 x 50 item can't grow
  // by less than -90 and -40.
  const QSizeF growth = (wider >= higher ? QSizeF(wider, wider / m_ratio) : QSizeF(higher * m_ratio, higher))
                            .expandedTo(QSizeF(smallestSide, smallestSide) - rect.size());
  // The position makes up for growth to the left or top. Growing by 20 x 10 at the top left corner
  // moves the item by -20, -10, so the bottom right corner stays put.
  emit signal_ItemDragResized({rect.topLeft(), rect.size() + growth},
                              place - QPointF(left ? growth.width() : 0, top ? growth.height() : 0));
}
