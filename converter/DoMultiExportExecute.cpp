/*
 * Converts a task of several streams: an importer opens the source, the list of streams is settled
 * against movie and profile, and a raw source then feeds one multi-muxer, once for each encoding
 * pass. SettleStreams has to run before the source is opened, since it may move the start of the
 * range that the seek uses. The muxer learns the number of passes and the streams' codec data
 * before the first pass.
 */
#include "KavroBased/System.h"
#include "avsrcutils/SourceHelpers.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CompressedSource.h"
#include "converter/StreamList.h"

namespace AVBased {
namespace {

// Subtitles that are encoded anew need theirs, too: it holds their styles.
void DescribeStreams(IAVSource2* source, const std::vector<SMItemInfo>& items, IMultiMuxer2* muxer) {
  // The index also counts items that are skipped, so it stays the stream's place in the output:
  // with encoded pictures first and copied sound second, the sound is described as 1.
  for (int index = 0; const SMItemInfo& item : items) {
    if (item.compress || item.type == stSubtitle) {
      unsigned bytes = 0;
      const void* data = source->GetCodecExtraDataByIndex(index, &bytes);
      if (!data || bytes == 0)
        Throw(e_BadParameter, "The source has no packets for the stream " + std::to_string(index));
      muxer->SetCodecData(index, data, bytes);
      if (AudioFrameInfo sound; item.type == stAudio && source->GetAudioFrameInfoByIndex(index, &sound))
        muxer->SetAudioInfo(index, &sound);
    }
    ++index;
  }
}

}  // namespace

void CAVConverterSubProcess::DoMultiExportExecute() {
  const CSourceURL url(NotNull(task_.source));
  const std::string name = task_.importer ? task_.importer : url.GetProtocol();
  const Owned<IAVImporter> importer = OpenImporter(manager_, name, url.GetFilePath(), [&](bool found) {
    Throw(e_General, found || name.empty() ? "Can't Open Importer" : "Can't create importer for the file");
  });
  const MovieInfo* movie = MovieOf(importer.get(), url);
  const auto movieId = static_cast<unsigned>(movie->id);
  SStreamList list = SettleStreams(manager_, importer.get(), task_, movie, appendsTimecode_);

  usePreReadSubtitle_ = false;
  manager_->SetProperty("UsePreReadSubtitle", "FALSE");
  manager_->SetProperty("ReadSubtitleOnly", "FALSE");
  const auto openSource = [&] {
    Owned<IAVSource2> source(
        importer->CreateRawSource2(movieId, list.items.data(), static_cast<unsigned>(list.items.size())));
    if (!source) ThrowPending("No movie found in the source");
    // One that can't seek is read up to there.
    if (task_.info->startMs > 0) source->Seek(static_cast<unsigned>(task_.info->startMs));
    return source;
  };
  Owned<IAVSource2> source = openSource();
  // With no passes the source has been opened and sought, but no exporter is, so nothing is
  // written.
  const int passes = task_.info->passes;
  if (passes == 0) return;

  const Owned<IExporter> exporter = OpenExporter(manager_, task_, task_.dest, "FFExporter");
  IMultiMuxer2* muxer = exporter->GetMultiMuxer();
  if (!muxer) ThrowPending("Bad pointer");
  if (useAllCores_) muxer->SetThreadCount(static_cast<unsigned>(KavroBased::get_cpu_count()));
  if (!muxer->SetEncodingPass(passes)) ThrowPending("Can't SetEncodingPass");
  DescribeStreams(source.get(), list.items, muxer);
  for (int pass = 0; pass < passes; ++pass) {
    // A further pass needs the packets from the start again and gets a new source. The first uses
    // the one that has just given its codec data.
    if (pass > 0) source = openSource();
    DoMultiExport(source.get(), list.items, muxer, pass, passes);
  }
  CloseExporter(manager_, exporter.get());
  // startMs is the one that SettleStreams has left in the task. The result isn't looked at, so a
  // timecode that can't be written doesn't fail the conversion.
  if (list.forEditing) WriteTimecodeToProRes(task_.dest, task_.info->startMs);
}

}  // namespace AVBased
