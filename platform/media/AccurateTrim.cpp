/*
 * Cuts a time range out of a source and writes it to one destination. Trim opens the source and
 * moves to the start of the range, Open makes the exporter that suits it, and Write passes frames
 * from reader to muxer while it reports progress. They must be called in this order, since each
 * relies on members that the one before has filled.
 */
#include "media/AccurateTrim.h"

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CFrameReader.h"
#include "avsrcutils/CStreamCut.h"
#include "avsrcutils/CTaskProgress.h"
#include "avsrcutils/TaskMedia.h"

namespace AVBased {

namespace {

class CAccurateTrim final : public IAccurateTrim {
 public:
  CAccurateTrim(IAVManager* manager, std::string dest) : manager_(manager), dest_(std::move(dest)) {}

  bool Trim(const SConvertTask* task) override {
    return Guard(false, [&] {
      task_ = *NotNull(task);
      source_ = OpenTaskSource(manager_, task_);
      const int start = task_.info->startMs, length = task_.info->lengthMs;
      if (start >= source_.frames->GetDuration() || length == 0) Throw(e_BadParameter, emptyRange);
      // The search for the first picture has read past it, so the source is sought a second time.
      if (start > 0 && source_.video) source_.frames->Seek(static_cast<unsigned>(FirstPictureFrom(start)));
      return true;
    });
  }

  bool Open() override {
    return Guard(false, [&] {
      NotNull(source_.frames.get());
      exporter_ = OpenExporter(manager_, task_, dest_.c_str());
      return true;
    });
  }

  bool Write(const SConvertTask* task) override {
    return Guard(false, [&] {
      CTaskProgress progress(*NotNull(task));
      try {
        Encode(progress);
      } catch (...) {
        // A cancelled task may fail anywhere in the encoding. That counts as an orderly end, and
        // the state stays cancelled; other errors go on to Guard and become false.
        if (SharedState(*task->info) != tsCancelled) throw;
        return true;
      }
      task->info->percent = 100;
      SharedState(*task->info) = tsFinished;
      return true;
    });
  }

  int Release() override {
    delete this;
    return 0;
  }

 private:
  // A source stamps the picture on screen with the time sought: only from just before can its own start be
  // told.
  int FirstPictureFrom(int ms) {
    // The caller ensures that ms is above 0, so this can't wrap around.
    source_.frames->Seek(static_cast<unsigned>(ms - 1));
    CFrameReader reader(source_.frames.get(), true, false);
    for (SFrames frames; reader.Read(frames);)
      if (const int stamp = frames.video->GetTimeStamp(); stamp >= ms)
        return stamp - ms < longestPicture ? stamp : ms;
    return ms;
  }

  void Encode(CTaskProgress& progress) {
    const SOutputStreams streams = OutputStreamsOf(NotNull(exporter_.get()), source_);
    IEncodingMuxer* muxer = exporter_->GetEncodingMuxer();
    if (!muxer || !muxer->BeginWriting()) ThrowPending("Can't BeginWriting");
    CFrameReader reader(source_.frames.get(), streams.video != noStream, streams.audio != noStream);
    // A negative end means that the range is open and the source is read to its end.
    if (const int end = EndOfRange(*task_.info); end >= 0) reader.EndAt(end);
    progress.BeginPass(source_.frames->GetDuration(), 0, 1);
    bool any = false;
    progress.Run([&] {
      SFrames frames;
      if (!reader.Read(frames)) return false;
      any = true;
      streams.Write(muxer, frames);
      progress.Tell(streams.GetWritten(muxer), true);
      return true;
    });
    // Tested before the file is completed, so that a range without a single frame is an error and
    // not an empty result.
    if (!any) ThrowNothingRead(*task_.info);
    if (!muxer->EndWriting()) ThrowPending(incompleteFile);
    CloseExporter(manager_, exporter_.get());
  }

  IAVManager* const manager_;
  const std::string dest_;
  SConvertTask task_;
  STaskSource source_;
  Owned<IExporter> exporter_;
};

}  // namespace

IAccurateTrim* MakeAccurateTrim(IAVManager* manager, std::string dest) {
  return new CAccurateTrim(manager, std::move(dest));
}

}  // namespace AVBased
