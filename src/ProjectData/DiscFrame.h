#pragma once

#include <QImage>
#include <QRectF>

#include "ProjectData/ItemInterfaces.h"
#include "platform/Geometry.h"

// The frame in which the disc shows everything, in square pixels.
constexpr int discWidth = 720;
constexpr int DiscHeight(bool wide) { return wide ? 404 : 540; }

// How high the pictures of a stream are in square pixels, at the width that they have.
int ViewHeightOf(const AVBased::StreamInfo& video);

struct RZBorders {
  unsigned horizontal = 0, vertical = 0;  // on each side
};

// The black borders, in pixels of the film, that give the crop the shape of the frame. squeeze: how much
// higher a pixel is shown than it is wide.
RZBorders BordersForDisc(const rect_t& crop, double squeeze, RZFrameCropZoomType zoom, bool wide);

// Where a picture lies in the frame, which counts as 1 wide and 1 high. Around it is black; what reaches over
// the edges isn't seen.
constexpr QRectF wholeFrame{0, 0, 1, 1};
QRect FrameAround(QSize picture, const QRectF& place);  // in the picture's pixels, from its corner
QImage InFrame(const QImage& picture, const QRectF& place);

// Where something on a menu page lies in the lines of the disc, which is as wide: 576 of them, or 480.
QRect OnDisc(const QRect& onPage, bool wide, int lines);
