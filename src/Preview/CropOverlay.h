#pragma once

#include "platform/IVideoDriver.h"

// Darkens what a crop leaves out of a picture, and draws its outline with eight handles. Both rectangles are
// in window pixels.
void DrawCropOverlay(AVBased::IVideoDriver& driver, const rect_t& picture, const rect_t& crop,
                     const color_t& color);
