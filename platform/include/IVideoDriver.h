#pragma once

#include "platform/Frames.h"
#include "platform/Geometry.h"

class QPainter;
class QWidget;

namespace AVBased {

using VideoDriverType = unsigned;

// Paints into a picture in memory that the widget's paintEvent shows. Drawing may happen on any one thread
// at a time and never waits for the window. Coordinates are window pixels.
struct IVideoDriver {
  virtual void Free() = 0;
  virtual void SetOutputRect(const rect_t* area) = 0;  // clips what follows
  virtual void Clear() = 0;
  virtual void FillRect(const rect_t* area, const color_t* color) = 0;  // blends
  // source null: the whole picture. The pixels are copied within the call.
  virtual void DrawFrame(IRawVideoFrame* frame, const rect_t* source, const rect_t* target) = 0;
  virtual void Present() = 0;
  virtual void DrawLine(const point_t* from, const point_t* to, const color_t* color, unsigned short pattern,
                        unsigned short width) = 0;

 protected:
  ~IVideoDriver() = default;
};

}  // namespace AVBased

struct VideoDriverDesc {
  void* window = nullptr;  // the QWidget*, which must be registered
  unsigned code = AVBased::pfBGRA;
  AVBased::VideoDriverType type = 3;
  unsigned zero = 0;
};

AVBased::IVideoDriver* CreateVideoDriver(const VideoDriverDesc* desc);  // null: the widget is not registered

// A plain widget registers itself when it is made, unregisters when it goes, and calls PaintVideoSurface in
// its paintEvent, which fills all of it. All three on the GUI thread.
void RegisterVideoSurface(QWidget* widget);
void UnregisterVideoSurface(QWidget* widget);
// True: Present alone asked for this paint, so there is nothing to draw anew.
bool PaintVideoSurface(QWidget* widget, QPainter& painter);
