#pragma once

#include "KavroBased/service/Exception.h"
#include "platform/Frames.h"

// What convertworker offers by name to code that loads it.

// Pixels, time, field flag, view and border data of one frame for another of the same format and size, whose
// rows must lie as far apart. 1: done; 0: the last exception says why not.
extern "C" KAVRO_API int CopyVideoFrame(AVBased::IRawVideoFrame* destination,
                                        AVBased::IRawVideoFrame* source);

// Through RGB and back for one pixel, the colour differences taken as they stand.
extern "C" KAVRO_API int MergeYUVRedBlue(const uint8_t* y, const uint8_t* u, const uint8_t* v, const void*,
                                         const void*, const void*, uint8_t* outY, uint8_t* outU,
                                         uint8_t* outV);

KAVRO_API uint32_t CheckSUM(const void* data, long length);  // of whole 32-bit words
KAVRO_API void XorData(void* data, long length, unsigned char value);
KAVRO_API void SwapImageRowOrder(unsigned char* destination, unsigned char* source, int, int rows,
                                 int rowLength);
