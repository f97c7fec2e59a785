#pragma once

#include <QGraphicsScene>

// Where the items of a menu page lie. Its coordinates are page units.
class VRZMenuEditScene final : public QGraphicsScene {
  Q_OBJECT

 public:
  explicit VRZMenuEditScene(QObject* parent) : QGraphicsScene(parent) {}
};
