#pragma once

#include <atomic>

#include "KavroBased/CKavroBasedThread.h"
#include "avsrcutils/CFrameReader.h"
#include "avsrcutils/CTaskProgress.h"
#include "converter/CFramesQueue.h"

namespace AVBased {

// Encodes while the next frames are read. Derive, say how frames are written, call Resume in the constructor
// and Cancel in the destructor. All calls come from the one reading thread.
class CEncodingThread : public KavroBased::CKavroBasedThread {
 public:
  // Copies the frames and waits for room. Throws when the task is cancelled meanwhile, or why writing has
  // failed.
  void Push(const SFrames& frames, int stream, const CTaskProgress& task);

  void Complete();  // no more frames come; returns when all are written, or throws why they were not
  void Cancel();    // what is queued is dropped

 protected:
  virtual void Write(const SFramePair& frames) = 0;  // on the thread; throwing ends it

 private:
  int Execute() override;

  CFramesQueue queue_{30};
  std::atomic<bool> cancelled_ = false, complete_ = false;
};

}  // namespace AVBased
