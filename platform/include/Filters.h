#pragma once

#include "platform/Frames.h"

namespace AVBased {

// Only the compositor reads it: an offset for all positions, and the size of the area as a hint.
struct Placement {
  int16_t x = 0, y = 0;
  int32_t xAlign = 0, yAlign = 0;
  uint16_t width = 0, height = 0;
};
static_assert(sizeof(Placement) == 16);

inline constexpr int videoEffectKind = 2;

// The result depends only on frame, parameters and time: callers seek at random.
// ms may be noVideoTime: then the frame's own stamp counts.
struct IVideoFilter {
  virtual void* GetInterface(const char* name) = 0;
  virtual void Release() = 0;
  virtual int GetKind() = 0;  // videoEffectKind; anything else is dropped by timelines
  virtual void SetParameter(const char* name, const char* value) = 0;  // unknown names are ignored
  virtual void SeekTo(int ms) = 0;
  virtual IRawVideoFrame* ProcessFrame(const Placement* placement, int ms,
                                       IRawVideoFrame* frame) = 0;  // the filter's
  // False: not all could be done, and the last exception says why. The frame shows the rest, so that a
  // preview can play on. What is left out for good may be told only once.
  virtual bool ProcessFrameInPlace(const Placement* placement, int ms, IRawVideoFrame* frame) = 0;

 protected:
  ~IVideoFilter() = default;
};

struct IAudioFilter {
  virtual void SetParameter(const char* name, const char* value) = 0;
  virtual void Seek(long long t100ns) = 0;
  virtual IRawAudioFrame* ProcessFrame(IRawAudioFrame* frame) = 0;  // the filter's
  virtual void ProcessFrameInPlace(IRawAudioFrame* frame) = 0;
  virtual void Release() = 0;

 protected:
  ~IAudioFilter() = default;
};

}  // namespace AVBased
