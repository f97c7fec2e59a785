/*
 * Carries calls from the filter interface to a subclass's Set and Apply, each inside Guard. One
 * way of processing changes a clone, the other the given frame itself; both take the frame's own
 * stamp when no time is given.
 */
#include "media/filters/VideoFilter.h"

#include "KavroBased/service/Guard.h"

namespace AVBased {

void VideoFilter::SetParameter(const char* name, const char* value) {
  Guard([&] { Set(NotNull(name), NotNull(value)); });
}

IRawVideoFrame* VideoFilter::ProcessFrame(const Placement* placement, int ms, IRawVideoFrame* frame) {
  return Guard<IRawVideoFrame*>(nullptr, [&] {
    result_.reset(NotNull(frame)->Clone());
    if (!result_) ThrowPending("The picture can't be copied");
    Apply(result_.get(), ms == noVideoTime ? frame->GetTimeStamp() : ms,
          placement ? *placement : Placement{});
    // The clone stays in result_, so the next call replaces it.
    return result_.get();
  });
}

bool VideoFilter::ProcessFrameInPlace(const Placement* placement, int ms, IRawVideoFrame* frame) {
  return Guard(false, [&] {
    Apply(NotNull(frame), ms == noVideoTime ? frame->GetTimeStamp() : ms,
          placement ? *placement : Placement{});
    return true;
  });
}

}  // namespace AVBased
