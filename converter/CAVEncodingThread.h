#pragma once

#include <atomic>
#include <functional>

#include "KavroBased/CKavroBasedThread.h"
#include "converter/CFramesQueue.h"
#include "platform/IExporter.h"

namespace AVBased {

// Encodes while the next frames are read. A failed write now and then is put up with: the exporter
// remembers it and refuses to complete the file.
class CAVEncodingThread final : public KavroBased::CKavroBasedThread {
 public:
  // Starts at once. An index of -1: that kind is not exported.
  CAVEncodingThread(int videoIndex, int audioIndex, IEncodingMuxer* muxer);
  ~CAVEncodingThread() { Cancel(); }

  // From the one reading thread: copies the frames, of which one may be null, and waits for room.
  // False: cancelled meanwhile, or writing has failed.
  bool Push(IRawVideoFrame* video, IRawAudioFrame* audio, const std::function<bool()>& isCancelled);

  void Complete();  // no more frames come; returns when all are written or writing has failed
  void Cancel();    // what is queued is dropped

 private:
  int Execute() override;
  void CountFailure(const char* what);

  const int videoIndex_, audioIndex_;
  IEncodingMuxer* const muxer_;
  CFramesQueue queue_{30};
  std::atomic<bool> cancelled_ = false, complete_ = false;
  int failuresLeft_ = 200;
};

}  // namespace AVBased
