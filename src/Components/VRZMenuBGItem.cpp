/*
 * Paints one picture over the item's rectangle, turned by quarters and smoothed when it is much
 * too large. Setting or turning a picture empties m_small, and paint fills it again when needed.
 */
#include "Components/VRZMenuBGItem.h"

#include <QPainter>

#include "Components/ScreenPicture.h"

VRZMenuBGItem::VRZMenuBGItem(QGraphicsItem* parent) : QGraphicsItem(parent) {
  setFlags(ItemClipsChildrenToShape);
}

void VRZMenuBGItem::setRectF(const QRectF& rect) {
  prepareGeometryChange();
  m_rect = rect;
}

void VRZMenuBGItem::SetBGPicFilePath(QString path) { SetBGPicImageData(ScreenPicture(path)); }

void VRZMenuBGItem::SetBGPicImageData(const QImage& picture) {
  m_shown = m_original = picture;
  m_small = {};
  update();
}

void VRZMenuBGItem::SetPicRotationAngle(int degrees) {
  // Turns the original, so angles replace each other and don't add up. 135 counts as 90, and so
  // does 450.
  m_shown = m_original.transformed(QTransform().rotate(degrees / 90 % 4 * 90));
  m_small = {};
  update();
}

void VRZMenuBGItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) {
  // A painter that shrinks a picture much skips pixels, and fine patterns break up.
  const QSize onScreen = painter->deviceTransform().mapRect(m_rect).size().toSize();
  // At 300 pixels on screen, a picture up to 450 wide is drawn directly.
  if (m_shown.width() <= onScreen.width() * 3 / 2) return painter->drawImage(m_rect, m_shown);
  if (m_small.size() != onScreen)
    m_small = m_shown.scaled(onScreen, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  painter->drawImage(m_rect, m_small);
}
