#pragma once

#include <QGraphicsSimpleTextItem>
#include <QObject>

// A caption that tells whenever its place has changed, by the user's hand or not.
class VRZSimplePicEditItem final : public QObject, public QGraphicsSimpleTextItem {
  Q_OBJECT

 public:
  explicit VRZSimplePicEditItem(QGraphicsItem* parent) : QGraphicsSimpleTextItem(parent) {
    setFlags(ItemIsMovable | ItemSendsScenePositionChanges);
  }

 signals:
  void signal_text_moved();

 protected:
  QVariant itemChange(GraphicsItemChange change, const QVariant& value) override {
    if (change == ItemPositionHasChanged) emit signal_text_moved();
    return QGraphicsSimpleTextItem::itemChange(change, value);
  }
};
