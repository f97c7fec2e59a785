#include "converter/CAVEncodingThread.h"

#include "KavroBased/System.h"

namespace AVBased {

CAVEncodingThread::CAVEncodingThread(int videoIndex, int audioIndex, IEncodingMuxer* muxer)
    : videoIndex_(videoIndex), audioIndex_(audioIndex), muxer_(muxer) {
  Resume();
}

bool CAVEncodingThread::Push(IRawVideoFrame* video, IRawAudioFrame* audio,
                             const std::function<bool()>& isCancelled) {
  SFramePair frames{Owned<IRawVideoFrame>(video ? video->Clone() : nullptr),
                    Owned<IRawAudioFrame>(audio ? audio->Clone() : nullptr)};
  if ((video && !frames.video) || (audio && !frames.audio)) ThrowPending("No enough memory");
  unsigned code = 0;
  while (!GetExitCode(code) && !isCancelled()) {
    if (queue_.Push(frames)) return true;
    KavroBased::KavroBased_Sleep(1);
  }
  return false;
}

void CAVEncodingThread::Complete() {
  complete_ = true;
  Wait();
}

void CAVEncodingThread::Cancel() {
  cancelled_ = true;
  Wait();
}

int CAVEncodingThread::Execute() {
  for (;;) {
    // Read before the queue is: what was pushed before is then seen.
    const bool last = complete_;
    const SFramePair frames = queue_.Pop();
    if (frames.video && videoIndex_ != noStream && !muxer_->WriteVideo(videoIndex_, frames.video.get()))
      CountFailure("Can't write video");
    if (frames.audio && audioIndex_ != noStream && !muxer_->WriteAudio(audioIndex_, frames.audio.get()))
      CountFailure("Can't write audio");
    if (cancelled_) Throw(e_General, "Cancel");
    if (frames.video || frames.audio) continue;
    if (last) break;
    KavroBased::KavroBased_Sleep(1);
  }
  GetKavroException()->Clear();
  return 0;
}

void CAVEncodingThread::CountFailure(const char* what) {
  if (--failuresLeft_ == 0) ThrowPending(what);
}

}  // namespace AVBased
