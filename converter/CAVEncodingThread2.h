#pragma once

#include "converter/CEncodingThread.h"
#include "platform/IExporter.h"

namespace AVBased {

// Of a multi-stream export. The first failed write ends it.
class CAVEncodingThread2 final : public CEncodingThread {
 public:
  explicit CAVEncodingThread2(IMultiMuxer2* muxer) : muxer_(muxer) { Resume(); }
  ~CAVEncodingThread2() { Cancel(); }

 private:
  void Write(const SFramePair& frames) override {
    if (frames.video && !muxer_->Write(frames.stream, false, stVideo, frames.video.get()))
      ThrowPending("Can't write video");
    if (frames.audio && !muxer_->Write(frames.stream, false, stAudio, frames.audio.get()))
      ThrowPending("Can't write audio");
  }

  IMultiMuxer2* const muxer_;
};

}  // namespace AVBased
