#pragma once

#include <deque>

#include "KavroBased/CXMutex.h"
#include "platform/Frames.h"
#include "platform/Owned.h"

namespace AVBased {

struct SFramePair {  // either may be null
  Owned<IRawVideoFrame> video;
  Owned<IRawAudioFrame> audio;
  int stream = 0;  // of a multi-stream output, whose frames come one at a time
};

// What the reading thread has ready for the encoding thread. It is bounded, for frames are large.
class CFramesQueue {
 public:
  explicit CFramesQueue(size_t capacity) : capacity_(capacity) {}

  bool Push(SFramePair& frames);  // takes them; false: full, they are left
  SFramePair Pop();               // both null: empty
  size_t GetCount() const;
  KavroBased::CXMutex* GetCritical() { return &mutex_; }  // held while it is changed

 private:
  const size_t capacity_;
  mutable KavroBased::CXMutex mutex_;
  std::deque<SFramePair> filled_;
};

using CFramesQueue2 = CFramesQueue;  // the multi-stream export's

}  // namespace AVBased
