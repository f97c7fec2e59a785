#pragma once

#include "platform/Geometry.h"
#include "platform/IAVSource.h"

enum RZImageFormatType {
  e_BMP,
  e_GIF,
  e_JPG,
  e_JPEG,
  e_MNG,
  e_PNG,
  e_PBM,
  e_PGM,
  e_PPM,
  e_TIFF,
  e_XBM,
  e_XPM,
  e_SVG,
  e_TGA,
};

// The picture on screen at that time, which stays the source's until its next call. Throws without one.
AVBased::IRawVideoFrame* ReadPictureAt(AVBased::IAVSource* source, unsigned ms);

// Writes rows of 32-bit pixels, pitch bytes apart, as an opaque picture: all, or what is in rect. Throws when
// that fails.
void RawFrameSaveToFile(void* pixels, bool topDown, unsigned totalSize, unsigned width, unsigned height,
                        unsigned pitch, const char* path, RZImageFormatType format);
void RawFrameSaveToFile(void* pixels, bool topDown, unsigned totalSize, unsigned width, unsigned height,
                        unsigned pitch, const char* path, RZImageFormatType format, rect_t rect);

// Saves single pictures of a film. It owns neither source nor frame and is used by one thread at a time.
class CRZAVBaseGrapPic {
 public:
  CRZAVBaseGrapPic(AVBased::IAVSource* source, bool deinterlace);
  CRZAVBaseGrapPic(AVBased::IAVSource* source, unsigned ms, bool deinterlace);  // throws without a picture
  explicit CRZAVBaseGrapPic(AVBased::IRawVideoFrame* frame);

  // These never throw; false: the last exception says why.
  bool SetGrapTimePoint(unsigned ms);
  // width and height -1: as they are. Of the picture at that size, only rect is saved if there is one.
  bool grapPicAndSaveTo(const char* path, RZImageFormatType format, int width, int height);
  bool grapPicAndSaveTo(const char* path, RZImageFormatType format, rect_t rect, int width, int height);

 private:
  void Grab(unsigned ms);
  bool Save(const char* path, RZImageFormatType format, const rect_t* rect, int width, int height);

  AVBased::IAVSource* m_source = nullptr;
  AVBased::IRawVideoFrame* m_frame = nullptr;
  bool m_deinterlace = false;
};
