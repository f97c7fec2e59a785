#include <algorithm>
#include <cstdio>
#include <optional>

#include "KavroBased/System.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CAVEncodingThread.h"
#include "converter/OutputParameters.h"

namespace AVBased {
namespace {

// How large the file gets if it ends now: much of what was read still waits in queues and encoders, and the
// file's index comes last.
uint64_t FinalSize(SWritten written, int readMs, unsigned frames, double expected) {
  constexpr uint64_t indexEntry = 24;  // bytes
  constexpr double lastPicture = 40;   // ms that the time read leaves out
  const double measured = static_cast<double>(written.bytes) / std::max(written.ms, 1u);
  const double waiting = std::max(0.0, static_cast<double>(readMs) - written.ms) + lastPicture;
  const double rate = written.ms == 0 ? expected : std::max(expected, measured);
  return written.bytes + static_cast<uint64_t>(waiting * rate) + frames * indexEntry;
}

}  // namespace

void CAVConverterSubProcess::Convert() {
  STaskSource source = OpenTaskSource(manager_, task_);
  CompleteProfile(task_.profile, source);
  const int passes = task_.profile->GetFormatParam()->GetKind() == okAudioOnly ? 1 : task_.info->passes;
  if (passes == 0) return;
  const Owned<IExporter> exporter = OpenExporter(manager_, task_, task_.dest);
  const SOutputStreams streams = OutputStreamsOf(exporter.get(), source);
  IEncodingMuxer* muxer = PrepareMuxer(exporter.get(), passes);
  for (int pass = 0; pass < passes; ++pass) {
    if (pass > 0) source = OpenTaskSource(manager_, task_);
    CFrameReader reader(source.frames.get(), streams.video != noStream, streams.audio != noStream);
    reader.LimitTo(task_.info->lengthMs);
    DoExport(reader, streams, pass, passes, muxer, {});
  }
  CloseExporter(manager_, exporter.get());
  if (appendsTimecode_) WriteTimecodeToProRes(task_.dest, task_.info->startMs);
}

IEncodingMuxer* CAVConverterSubProcess::PrepareMuxer(IExporter* exporter, int passes) const {
  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  if (!muxer) ThrowPending("The exporter can't encode");
  if (useAllCores_) muxer->SetThreadCount(static_cast<unsigned>(KavroBased::get_cpu_count()));
  if (!muxer->SetEncodingPass(passes)) ThrowPending("Can't SetEncodingPass");
  return muxer;
}

void CAVConverterSubProcess::DoExport(CFrameReader& source, SOutputStreams streams, int pass, int passes,
                                      IEncodingMuxer* muxer, SSizeLimit limit) {
  if (!muxer->BeginWriting()) ThrowPending("Can't BeginWriting");
  progress_.BeginPass(source.GetDuration(), pass, passes);
  std::optional<CAVEncodingThread> encoder;
  if (encodingThread_) encoder.emplace(streams, muxer);

  const int before = source.GetTime();
  unsigned reads = 0;
  progress_.Run([&] {
    SFrames frames;
    if (!source.Read(frames)) {
      if (!source.IsExhausted()) return false;
      std::fputs("sub process avsource end\n", stderr);
      task_.info->percent = 100;
      return false;
    }
    if (encoder)
      encoder->Push(frames, 0, progress_);
    else
      streams.Write(muxer, frames);
    ++reads;
    if (statistics_) {
      const SWritten written = streams.GetWritten(muxer);
      if (reads % 160 == 0) progress_.Tell(written, reads % 800 == 0);
      if (FinalSize(written, source.GetTime() - before, reads, limit.expected) >= limit.bytes)
        source.EndSoon();
    }
    return true;
  });
  if (encoder) encoder->Complete();
  if (reads == 0) ThrowNothingRead(*task_.info);
  if (!muxer->EndWriting()) ThrowPending(incompleteFile);
}

}  // namespace AVBased
