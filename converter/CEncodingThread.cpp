/*
 * Passes copies of frames from the reading thread to a writing thread through a bounded queue.
 * Push polls for room and Execute polls for work; both sleep a millisecond between tries, so
 * neither holds the queue's lock while it waits. Two flags end the loop: complete_ lets it empty
 * the queue first, cancelled_ stops it before the next frame.
 */
#include "converter/CEncodingThread.h"

#include "KavroBased/System.h"

namespace AVBased {

void CEncodingThread::Push(const SFrames& frames, int stream, const CTaskProgress& task) {
  SFramePair copies{Owned<IRawVideoFrame>(frames.video ? frames.video->Clone() : nullptr),
                    Owned<IRawAudioFrame>(frames.audio ? frames.audio->Clone() : nullptr), stream};
  // A null copy is a failure only where there was a frame to copy.
  if ((frames.video && !copies.video) || (frames.audio && !copies.audio)) ThrowPending("No enough memory");
  for (unsigned code = 0; !GetExitCode(code); KavroBased::KavroBased_Sleep(1)) {
    if (queue_.Push(copies)) return;
    if (task.Request() == tsCancelled) Throw(e_General, "Cancel");
  }
  // The thread has ended while frames still come. Complete throws the thread's own error if it
  // left one; otherwise the general message below applies.
  Complete();
  Throw(e_General, "convert thread will exit, maybe canceled or encoding thread exit");
}

void CEncodingThread::Complete() {
  complete_ = true;
  Wait();
  if (GetThreadException().GetCode() != 0) throw CBaseException(GetThreadException());
}

void CEncodingThread::Cancel() {
  cancelled_ = true;
  Wait();
}

int CEncodingThread::Execute() {
  while (!cancelled_) {
    // Read before the queue is: what was pushed before is then seen.
    const bool last = complete_;
    const SFramePair frames = queue_.Pop();
    if (frames.video || frames.audio) {
      Write(frames);
    } else if (last) {
      GetKavroException()->Clear();
      return 0;
    } else {
      KavroBased::KavroBased_Sleep(1);
    }
  }
  return 1;
}

}  // namespace AVBased
