#pragma once

#include <QImage>
#include <QMap>
#include <QString>

// Pictures drawn from SVG files that adapt to the size they are drawn at. In the file, {…} holds
//   an expression of w and h, the size in page pixels, and f, the width of a frame, such as {w/2-f},
//   or a word that the caller gives a text for.
// A "shadow" attribute on <svg>, "right down blur #AARRGGBB", adds a soft shadow, which SVG's small profile
// can't say.
using Words = QMap<QString, QString>;

QImage Draw(const QString& svgFile, QSize size, int frame, int pixelsPerUnit, const Words& words);

// Every pixel fully clear or fully of one colour, as a disc's highlights need it.
QImage HardEdged(QImage picture, const QColor& colour);
