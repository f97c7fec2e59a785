#pragma once

#include <QPalette>
#include <QString>

class QWidget;

// The style sheet of the skin in `folder`, with %skinpath% filled in: what QApplication::setStyleSheet takes.
// Properties get their pictures as PictureFor gives them. Empty without a skin.css.
QString ReadSkin(const QString& folder, qreal pixelRatio);

// Its colours for all that no rule reaches, such as what a desktop draws in its own file dialog: the rules
// QPalette and QPalette:disabled, which name colour roles.
QPalette ReadPalette(const QString& css);

// The file to load for a picture: on a dense screen (pixelRatio above 1) name@2x.png, if there is one. By
// that name a QPixmap or QMovie has the right pixel ratio by itself.
QString PictureFor(qreal pixelRatio, const QString& path);

// Has the style sheet look at the widget again, after a property changed that its selectors ask for.
void Repolish(QWidget* widget);
