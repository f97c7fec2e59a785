/*
 * Converts a task into one output file in one or more encoding passes. Convert opens the source,
 * completes the profile from it and prepares the exporter's muxer; each pass then gets a source
 * and reader at their beginning, while exporter and muxer stay the same. DoExport runs one pass,
 * writing frames directly or through the encoding thread until the reader ends or the muxer is
 * full.
 */
#include <algorithm>
#include <cstdio>
#include <optional>

#include "KavroBased/System.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CAVEncodingThread.h"
#include "converter/OutputParameters.h"

namespace AVBased {
void CAVConverterSubProcess::Convert() {
  STaskSource source = OpenTaskSource(manager_, task_);
  CompleteProfile(task_.profile, source);
  // Output with sound alone takes one pass whatever the task says. Otherwise 0 passes means that
  // nothing is written.
  const int passes = task_.profile->GetFormatParam()->GetKind() == okAudioOnly ? 1 : task_.info->passes;
  if (passes == 0) return;
  const Owned<IExporter> exporter = OpenExporter(manager_, task_, task_.dest);
  const SOutputStreams streams = OutputStreamsOf(exporter.get(), source);
  IEncodingMuxer* muxer = PrepareMuxer(exporter.get(), passes);
  for (int pass = 0; pass < passes; ++pass) {
    if (pass > 0) source = OpenTaskSource(manager_, task_);
    CFrameReader reader(source.frames.get(), streams.video != noStream, streams.audio != noStream);
    reader.LimitTo(task_.info->lengthMs);
    DoExport(reader, streams, pass, passes, muxer);
  }
  CloseExporter(manager_, exporter.get());
  // This goes by the file's name, so the exporter has to be closed first.
  if (appendsTimecode_) WriteTimecodeToProRes(task_.dest, task_.info->startMs);
}

IEncodingMuxer* CAVConverterSubProcess::PrepareMuxer(IExporter* exporter, int passes) const {
  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  if (!muxer) ThrowPending("The exporter can't encode");
  if (useAllCores_) muxer->SetThreadCount(static_cast<unsigned>(KavroBased::get_cpu_count()));
  if (!muxer->SetEncodingPass(passes)) ThrowPending("Can't SetEncodingPass");
  return muxer;
}

// The position lies in the reader, which lets DoExportBySize call this for file after file with
// the same one.
void CAVConverterSubProcess::DoExport(CFrameReader& source, SOutputStreams streams, int pass, int passes,
                                      IEncodingMuxer* muxer) {
  if (!muxer->BeginWriting()) ThrowPending("Can't BeginWriting");
  progress_.BeginPass(source.GetDuration(), pass, passes);
  std::optional<CAVEncodingThread> encoder;
  if (encodingThread_) encoder.emplace(streams, muxer);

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
    // Told every 160 reads; at every fifth of these, 800 reads, the last argument is true.
    if (statistics_ && reads % 160 == 0) progress_.Tell(streams.GetWritten(muxer), reads % 800 == 0);
    // Negative means there is still room. A value from 0 up ends the pass, and DoExportBySize goes
    // back to it for the next file.
    return muxer->GetFullFrom() < 0;
  });
  // The queue may still hold frames, and they must be written before EndWriting. What made the
  // thread fail is thrown here too.
  if (encoder) encoder->Complete();
  if (reads == 0) ThrowNothingRead(*task_.info);
  if (!muxer->EndWriting()) ThrowPending(incompleteFile);
}

}  // namespace AVBased
