#pragma once

#include <QString>

class QWidget;

// The style sheet of the skin in `folder`, with %skinpath% filled in: what QApplication::setStyleSheet takes.
// Properties get their pictures as PictureFor gives them. Empty without a skin.css.
QString ReadSkin(const QString& folder, qreal pixelRatio);

// The file to load for a picture: on a dense screen (pixelRatio above 1) name@2x.png, if there is one. By
// that name a QPixmap or QMovie has the right pixel ratio by itself.
QString PictureFor(qreal pixelRatio, const QString& path);

// Has the style sheet look at the widget again, after a property changed that its selectors ask for.
void Repolish(QWidget* widget);
