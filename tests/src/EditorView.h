#pragma once

#include <QGraphicsScene>
#include <QGraphicsTextItem>
#include <QPainter>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuDecoration.h"
#include "ProjectData/menu/CRZMenuItem.h"

// A page as its editor shows it: still pictures in a graphics scene, texts in its text items.
inline QImage EditorView(const CRZMenuItem& page) {
  const QRect whole(QPoint(), page.GetPageSize());
  QGraphicsScene scene(whole);
  const auto add = [&](const QString& path, const QRect& place, int layer, const QString& mask = {}) {
    QImage picture = QImage(path).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    if (picture.isNull() || place.isEmpty()) return;
    picture = picture.scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    if (!mask.isEmpty()) {
      QPainter cut(&picture);
      cut.setCompositionMode(QPainter::CompositionMode_DestinationIn);
      cut.drawImage(0, 0, QImage(mask).scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    }
    auto* item = scene.addPixmap(QPixmap::fromImage(picture));
    item->setPos(place.topLeft());
    item->setZValue(layer);
  };
  const auto thumbnail = [&](const CRZMenuThumbnail& t, int layer) {
    add(t.GetThumbnailPicPath(), t.GetMaskItem()->WindowIn(t.GetElemRect()), layer,
        t.GetMaskItem()->GetMaskFilePath());
  };
  const auto write = [&](const CRZMenuText& text, int layer) {
    auto* item = new QGraphicsTextItem;
    item->setFont(text.GetFont());
    item->setPlainText(text.GetText());
    item->setDefaultTextColor(text.GetColor());
    if (text.getMaxWidth() != -1) item->setTextWidth(text.getMaxWidth());
    item->setPos(text.GetDrawPos());
    item->setZValue(layer);
    scene.addItem(item);
  };

  add(page.GetBGFrame()->GetViewPicFilePath(), whole, -1);
  for (CRZMenuVisibleElem* elem : page.GetVisibleElems(CRZMenuVisibleElem::e_AllElems)) {
    const int layer = elem->GetLayer() + 1;
    if (auto* text = dynamic_cast<CRZMenuText*>(elem)) write(*text, layer);
    if (auto* picture = dynamic_cast<CRZMenuDecorationPic*>(elem))
      add(picture->GetPicFilePath(), elem->GetElemRect(), layer);
    if (auto* picture = dynamic_cast<CRZMenuTextPic*>(elem)) write(*picture->GetTextItem(), layer);
    if (auto* t = dynamic_cast<CRZMenuThumbnail*>(elem)) {
      add(t->GetBGFilePath(), elem->GetElemRect(), layer);
      thumbnail(*t, layer);
    }
    if (auto* label = dynamic_cast<CRZMenuTextButton*>(elem)) {
      write(*label->GetTextItem(), layer);
    } else if (auto* button = dynamic_cast<CRZMenuButton*>(elem)) {
      add(button->GetButtonPictures()->GetBGFilePath(), elem->GetElemRect(), layer);
      if (auto* t = dynamic_cast<CRZMenuThumbnailButton*>(elem)) thumbnail(*t->GetThumbnailItem(), layer);
    }
  }
  QImage view(whole.size(), QImage::Format_RGB32);
  view.fill(Qt::black);
  QPainter painter(&view);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  scene.render(&painter, whole, whole);
  return view;
}
