#include <filesystem>

#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/OutputParameters.h"

namespace AVBased {
namespace {

constexpr uint64_t sizeMargin = 5 << 20;  // bytes kept below a file's size

// film.mp4 gives film(0).mp4, film(1).mp4 and so on; names that are taken are passed over.
std::string NextFreeName(const std::string& dest, int& number) {
  for (;;) {
    const std::string name = KavroBased::change_file_ext(dest, "") + "(" + std::to_string(number++) + ")" +
                             KavroBased::extract_file_ext(dest);
    std::error_code unknown;
    if (!std::filesystem::exists(std::filesystem::symlink_status(name, unknown))) return name;
  }
}

}  // namespace

IExporter* CAVConverterSubProcess::PrepareExporter(std::string name) {
  return Guard<IExporter*>(nullptr, [&] {
    // Fitting a size to the source's shape again would shrink it a little each time.
    if (!profileIsComplete_) CompleteProfile(task_.profile, OpenTaskSource(manager_, task_));
    profileIsComplete_ = true;
    return OpenExporter(manager_, task_, name.c_str(), nullptr,
                        "converter can not open exporter, filename:" + name)
        .release();
  });
}

void CAVConverterSubProcess::DoExportBySize(uint64_t fileSize) {
  const std::string dest = NotNull(task_.dest);
  const STaskSource source = OpenTaskSource(manager_, task_);
  CFrameReader reader(source.frames.get(), source.video && task_.profile->GetVideoParam(),
                      source.audio && task_.profile->GetAudioParam());
  if (reader.IsExhausted()) Throw(e_BadParameter, "No video or audio streams");
  reader.LimitTo(task_.info->lengthMs);
  int number = 0, time = task_.info->startMs;
  while (reader.BeginSpan()) {
    const std::string name = NextFreeName(dest, number);
    const Owned<IExporter> exporter(PrepareExporter(name));
    if (!exporter) Throw(e_General, "converter can not open exporter, name:" + name);
    const SOutputStreams streams = OutputStreamsOf(exporter.get(), source);
    // Where a file ends is only known when it is written, so there is no second pass over it.
    IEncodingMuxer* muxer = PrepareMuxer(exporter.get(), 1);
    if (statistics_ && fileSize > sizeMargin) muxer->SetLargestSize(fileSize - sizeMargin);
    DoExport(reader, streams, 0, 1, muxer);
    progress_.Carry(streams.GetWritten(muxer));
    if (const int next = muxer->GetFullFrom(); next >= 0) reader.GoBackTo(next);
    CloseExporter(manager_, exporter.get());
    if (appendsTimecode_) WriteTimecodeToProRes(name, time);
    time = reader.GetEnd();
  }
}

}  // namespace AVBased
