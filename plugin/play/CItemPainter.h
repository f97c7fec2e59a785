#pragma once

#include <vector>

#include "platform/FrameHelpers.h"
#include "platform/IAVComposite.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"
#include "plugin/edit/SETimeLine.h"

namespace AVBased {

// All that an item changes in its pictures: deinterlacing, crop and pad, effects, watermarks.
class CItemPainter {
 public:
  // Throws an error that names the file. preview: paints on without what can't be opened or read.
  CItemPainter(IAVManager& manager, const SETimeLineItem& item, bool preview);

  void ScaleTo(PixelFormat format, unsigned width, unsigned height);
  void DecodeOnOneThread();
  void SeekTo(int position);

  // What both give is valid until the next call.
  // Effects and watermarks count from the item's beginning; the picture is so many ms from there.
  IRawVideoFrame* Draw(IRawVideoFrame* frame, int position);
  // They count as the picture's own stamp does, and each effect from its own start.
  IRawVideoFrame* DrawByStamp(IRawVideoFrame* frame);

 private:
  struct VideoEffect {
    unsigned start, duration;
    Owned<IVideoFilter> filter;

    bool IsOn(int ms) const {
      return static_cast<int>(start) <= ms && static_cast<unsigned>(ms) - start <= duration;
    }
  };

  void AddEffects(IAVManager& manager, const SETimeLineItem& item);
  void AddWaterMarks(IAVManager& manager, const SETimeLineItem& item);
  void AddWaterMark(IAVComposite& composite, const tagWaterMarkNode& watermark);
  IRawVideoFrame* Shape(IRawVideoFrame* frame);
  IRawVideoFrame* Apply(IVideoFilter& filter, int position, IRawVideoFrame* frame) const;

  const bool preview_;
  Owned<IDeinterlacer> deinterlacer_;
  Owned<ICropPan> cropPan_;
  Owned<IImageConverter> converter_;
  std::vector<VideoEffect> effects_;
  Owned<IVideoFilter> compositor_;
};

}  // namespace AVBased
