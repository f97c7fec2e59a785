#pragma once

#include <QImage>
#include <vector>

#include "media/composite/ClipReader.h"
#include "media/composite/LoopMemory.h"
#include "media/pixels/Overlay.h"
#include "platform/ClipInfo.h"
#include "platform/Filters.h"

namespace AVBased {

// One picture, film, timeline or text over the frames: what it shows at a time, and where.
class Clip {
 public:
  struct Effect {
    int start, duration;  // ms of the clip's time on screen; a negative duration lasts to its end
    Owned<IVideoFilter> filter;
  };

  Clip(IAVManager* manager, const char* url, const tagClipInfo& placement)
      : info(placement), reader_(manager, url) {}

  bool IsOnScreen(int ms) const;
  bool IsStill() const { return reader_.IsStill(); }
  void Prepare(int ms);  // reads and fits the picture for that time; clips may do so side by side
  void Draw(IRawVideoFrame* frame, int ms, QPoint origin, const QRect& room) const;  // null room: anywhere
  void Refresh() { reader_.Refresh(); }
  void Forget();  // what was made of the source's pictures: to be called when effects change
  IAVSource* GetSource() const { return reader_.GetSource(); }

  tagClipInfo info;
  std::vector<Effect> effects;

 private:
  // A picture from a file, stretched to the clip's size.
  struct Shape {
    std::string path;
    QImage original, fitted;

    const QImage& Fit(const std::string& newPath, QSize size, QImage (*make)(QImage));
  };

  void Fit(int ms);
  bool HasSteadyEffects() const;
  IRawVideoFrame* ApplyEffects(int ms, Owned<IRawVideoFrame>& copy);
  void CutOut(const QImage& mask);
  QSize GetSize() const;
  QPoint GetPosition(int ms) const;
  int GetOpacity(int ms) const;

  ClipReader reader_;
  FrameScaler scaler_;
  QImage picture_;
  bool isReaders_ = false;  // the picture was made of the reader's current one
  QSize box_;               // as the info had it then
  LoopMemory loop_;
  Shape mask_, ring_;
};

}  // namespace AVBased
