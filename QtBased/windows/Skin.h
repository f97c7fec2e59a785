#pragma once

#include <QString>

class QWidget;

// The style sheet of the skin in `folder`, with %skinpath% filled in: what QApplication::setStyleSheet takes.
// On a dense screen (pixelRatio above 1) properties get pictures that exist as name@2x from there: loaded by
// that name, a QPixmap or QMovie has the right pixel ratio by itself. Empty without a skin.css.
QString ReadSkin(const QString& folder, qreal pixelRatio);

// Has the style sheet look at the widget again, after a property changed that its selectors ask for.
void Repolish(QWidget* widget);
