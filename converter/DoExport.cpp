#include <algorithm>
#include <cstdio>
#include <optional>

#include "KavroBased/System.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CAVEncodingThread.h"

namespace AVBased {
namespace {

using KavroBased::KavroBased_GetTicks;

double SecondsToExport(IAVSource* source, const ConvertTaskInfo& task) {
  const double rest = (source->GetDuration() - task.startMs) / 1000.0;
  const double wanted = task.lengthMs == -1 ? rest : std::min(rest, task.lengthMs / 1000.0);
  return wanted < 0.001 ? 1.0 : wanted;
}

// Tells how far one pass has come.
class CProgress {
 public:
  CProgress(ConvertTaskInfo* task, int pass, int passes) : task_(task), pass_(pass), passes_(passes) {}

  void AddPause(uint64_t ms) { paused_ += ms; }

  void Tell(IEncodingMuxer* muxer, int videoIndex, int audioIndex, bool withEstimates) {
    uint64_t videoBytes = 0, audioBytes = 0;
    unsigned ms = 0;
    if (videoIndex != noStream) muxer->GetWritten(videoIndex, &videoBytes, &ms);
    if (audioIndex != noStream)
      muxer->GetWritten(audioIndex, &audioBytes, videoIndex == noStream ? &ms : nullptr);

    task_->elapsed = elapsedBefore_ + static_cast<double>(KavroBased_GetTicks() - begin_ - paused_) / 1000;
    task_->bytes = videoBytes + audioBytes;
    const double passPercent = ms / (task_->duration * 10);
    task_->percent = std::min(100.0, passPercent / passes_ + pass_ * 100 / passes_);
    if (!withEstimates || passPercent <= 0.01) return;
    task_->estimated = static_cast<uint64_t>(static_cast<double>(task_->bytes) / (passPercent / 100));
    task_->remaining = task_->elapsed / (task_->percent / 100) - task_->elapsed;
  }

 private:
  ConvertTaskInfo* const task_;
  const int pass_, passes_;
  const double elapsedBefore_ = task_->elapsed;
  const uint64_t begin_ = KavroBased_GetTicks();
  uint64_t paused_ = 0;
};

}  // namespace

void CAVConverterSubProcess::DoExport(IAVSource* source, int videoIndex, int audioIndex, int pass, int passes,
                                      IEncodingMuxer* muxer) {
  ConvertTaskInfo* task = task_.info;
  task->duration = SecondsToExport(source, *task);
  CProgress progress(task, pass, passes);
  std::optional<CAVEncodingThread> encoder;
  if (encodingThread_) encoder.emplace(videoIndex, audioIndex, muxer);

  const auto isCancelled = [this] { return Request() == tsCancelled; };

  const bool both = videoIndex != noStream && audioIndex != noStream;
  DesireType want = both ? dtEither : videoIndex != noStream ? dtVideo : dtAudio;
  long long lastVideo = 0, lastAudio = 0;  // ms
  std::optional<long long> first;
  for (unsigned reads = 1;; ++reads) {
    while (Request() == tsPaused) {
      KavroBased::KavroBased_Sleep(100);
      progress.AddPause(100);
    }
    if (isCancelled()) break;

    IRawAudioFrame* audio = nullptr;
    IRawVideoFrame* video = nullptr;
    int flags = 0;
    if (!source->ReadFrame(&audio, &video, &flags, want)) {
      if (!source->Eof()) ThrowPending("The source can't be read to its end");
      std::fputs("sub process avsource end\n", stderr);
      task->percent = 100;
      break;
    }
    if (video) lastVideo = video->GetTimeStamp();
    if (audio) lastAudio = audio->GetTimeStamp() / audioTicksPerMs;
    if (!first) first = video ? lastVideo : lastAudio;
    // Whichever lags is read next.
    if (both) want = lastVideo > lastAudio ? dtAudio : dtVideo;

    if (statistics_ && reads % 160 == 0) progress.Tell(muxer, videoIndex, audioIndex, reads % 800 == 0);

    if (videoIndex == noStream) video = nullptr;
    if (audioIndex == noStream) audio = nullptr;
    if (encoder) {
      if (!encoder->Push(video, audio, isCancelled)) break;
    } else {
      if (video && !muxer->WriteVideo(videoIndex, video)) ThrowPending("Can't write video");
      if (audio && !muxer->WriteAudio(audioIndex, audio)) ThrowPending("Can't write audio");
    }
    const long long clock = videoIndex != noStream ? lastVideo : lastAudio;
    if (task->lengthMs != -1 && clock - *first >= task->lengthMs) break;
  }

  if (!encoder) return;
  if (isCancelled()) encoder->Cancel();
  encoder->Complete();
  if (encoder->GetThreadException().GetCode() != 0) throw CBaseException(encoder->GetThreadException());
}

}  // namespace AVBased
