#pragma once

#include <QCoreApplication>
#include <QGraphicsView>
#include <QPainter>

#include "MenuEditWidget/VRZMenuEditWidget.h"

// A page as its editor shows it while nothing is selected, a pixel for each unit.
inline QImage EditorView(const VRZMenuEditWidget& editor) {
  QGraphicsScene* scene = editor.findChild<QGraphicsView*>()->scene();
  scene->clearSelection();
  scene->clearFocus();
  QCoreApplication::processEvents();  // the marks in a text go a moment later
  QImage view(scene->sceneRect().size().toSize(), QImage::Format_RGB32);
  QPainter painter(&view);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  scene->render(&painter);
  return view;
}

inline QImage EditorView(CRZMenuItem& page) {
  VRZMenuEditWidget editor(nullptr);
  editor.slot_SetMenuData(&page);
  return EditorView(editor);
}
