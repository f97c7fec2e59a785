#pragma once

#include <string_view>

#include "media/Registry.h"
#include "platform/Filters.h"
#include "platform/Owned.h"

namespace AVBased {

// What all video effects share. An effect is a subclass that changes a frame's pixels in place.
class VideoFilter : public IVideoFilter {
 public:
  void* GetInterface(const char*) override { return nullptr; }
  void Release() override { delete this; }
  int GetKind() override { return videoEffectKind; }
  void SetParameter(const char* name, const char* value) override;
  void SeekTo(int) override {}
  IRawVideoFrame* ProcessFrame(const Placement* placement, int ms, IRawVideoFrame* frame) override;
  bool ProcessFrameInPlace(const Placement* placement, int ms, IRawVideoFrame* frame) override;
  // False: the same frame gives the same result, whatever time is given with it.
  virtual bool FollowsTheTime() const { return false; }

 protected:
  virtual ~VideoFilter() = default;

  virtual void Set(std::string_view, const char*) {}  // a parameter; unknown ones are ignored
  virtual void Apply(IRawVideoFrame* frame, int ms, const Placement& placement) = 0;

 private:
  Owned<IRawVideoFrame> result_;
};

}  // namespace AVBased
