#pragma once

#include <QImage>
#include <optional>
#include <vector>

#include "frame/Errand.h"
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

  Clip(IAVManager* manager, const char* url, const tagClipInfo& placement);

  bool IsOnScreen(int ms) const;
  bool IsStill() const { return reader_.IsStill(); }
  // Reads and fits the picture for that time; clips may do so side by side. A film with a stand-in is waited
  // for only as long as there is patience: it is sought meanwhile, and plays on from there when it is found.
  void Prepare(int ms, std::optional<CErrand::Deadline> patience);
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

  bool Reach(int time, int ms, CErrand::Deadline patience);
  void Fit(IRawVideoFrame* frame, int ms);
  bool HasSteadyEffects() const;
  IRawVideoFrame* ApplyEffects(IRawVideoFrame* frame, int ms, Owned<IRawVideoFrame>& copy);
  void CutOut(const QImage& mask);
  QSize GetSize(IRawVideoFrame* frame) const;
  QPoint GetPosition(int ms) const;
  int GetOpacity(int ms) const;

  IAVManager* const manager_;
  const std::string standIn_;  // a file whose first picture is taken, or empty
  ClipReader reader_;
  FrameScaler scaler_;
  QImage picture_;
  bool isReaders_ = false;  // the picture was made of the reader's current one
  QSize box_;               // as the info had it then
  LoopMemory loop_;
  Shape mask_, ring_;

  int sought_ = 0, late_ = 0;      // ms: where in the film, and how long it stood still for that so far
  std::unique_ptr<CErrand> seek_;  // has the reader to itself
};

}  // namespace AVBased
