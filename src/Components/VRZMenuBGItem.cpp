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
  update();
}

void VRZMenuBGItem::SetPicRotationAngle(int degrees) {
  m_shown = m_original.transformed(QTransform().rotate(degrees / 90 % 4 * 90));
  update();
}

void VRZMenuBGItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) {
  painter->drawImage(m_rect, m_shown);
}
