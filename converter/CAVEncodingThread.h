#pragma once

#include "avsrcutils/TaskMedia.h"
#include "converter/CEncodingThread.h"

namespace AVBased {

// Of an export with one stream of each kind. A failed write now and then is put up with: the exporter
// remembers it and refuses to complete the file.
class CAVEncodingThread final : public CEncodingThread {
 public:
  CAVEncodingThread(SOutputStreams streams, IEncodingMuxer* muxer) : streams_(streams), muxer_(muxer) {
    Resume();
  }
  ~CAVEncodingThread() { Cancel(); }

 private:
  void Write(const SFramePair& frames) override {
    try {
      streams_.Write(muxer_, {frames.video.get(), frames.audio.get()});
    } catch (const CBaseException&) {
      if (--failuresLeft_ == 0) throw;
    }
  }

  const SOutputStreams streams_;
  IEncodingMuxer* const muxer_;
  int failuresLeft_ = 200;
};

}  // namespace AVBased
