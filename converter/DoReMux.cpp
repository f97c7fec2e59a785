/*
 * Copies at most one video and one audio stream into the output, packet by packet, without
 * encoding. CopyStreams opens the source, settles the start and completes the profile, and only
 * then opens the exporter, which works from that profile. DoReMux describes the streams, begins
 * writing and passes packets on until the range or the source ends. It returns the source time
 * that became zero in the output, from which the timecode is counted.
 */
#include <algorithm>
#include <optional>

#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CRange.h"
#include "converter/CompressedSource.h"
#include "converter/OutputParameters.h"

namespace AVBased {
namespace {

// The source knows the stream by id, the muxer by index. Codec data and sound values are handed
// over only where the source has them; lacking them is no error here.
void DescribeStream(IAVCompressedSource* source, int id, INoEncodingMuxer* muxer, int index) {
  unsigned bytes = 0;
  if (const void* data = source->GetCodecExtraData(id, &bytes); data && bytes > 0)
    muxer->SetCodecData(index, data, bytes);
  if (AudioFrameInfo sound; source->GetAudioFrameInfo(id, &sound)) muxer->SetAudioInfo(index, &sound);
}

}  // namespace

void CAVConverterSubProcess::CopyStreams() {
  CSourceURL url = SourceURLOf(task_);
  IAVCompressedSource* opened = nullptr;
  int movieId = noStream, video = noStream, audio = noStream;
  const MovieInfo* movie = nullptr;
  const Owned<IAVImporter> importer(
      CreateCompressedSource(manager_, url, task_.importer, &opened, &movieId, &video, &audio, &movie));
  const Owned<IAVCompressedSource> source(opened);
  if (task_.info->startMs > 0) {
    // BeginWithKeyPicture works on the task's info, so the seek comes after it and reads the start
    // from there anew.
    if (video != noStream) BeginWithKeyPicture(*task_.info, importer.get(), movieId, video);
    source->Seek(static_cast<unsigned>(task_.info->startMs));
  }

  const SSourceStreams streams{GetStreamInfo(movie, video), GetStreamInfo(movie, audio)};
  CompleteProfile(task_.profile, streams, Making::Copy);
  const Owned<IExporter> exporter = OpenExporter(manager_, task_, task_.dest);
  INoEncodingMuxer* muxer = exporter->GetPacketMuxer();
  if (!muxer) ThrowPending("The exporter can't copy streams");
  const int begin = DoReMux(source.get(), streams, OutputStreamsOf(exporter.get(), streams), muxer);
  CloseExporter(manager_, exporter.get());
  if (appendsTimecode_) WriteTimecodeToProRes(task_.dest, begin);
}

int CAVConverterSubProcess::DoReMux(IAVCompressedSource* source, const SSourceStreams& from,
                                    SOutputStreams to, INoEncodingMuxer* muxer) {
  std::vector<SMItemInfo> copied;
  if (to.video != noStream) copied.push_back({from.video->id, stVideo, true});
  if (to.audio != noStream) copied.push_back({from.audio->id, stAudio, true});
  // A stream has three numbers: its id in the source, its place in copied, which the range goes
  // by, and its index in the output. Without pictures the sound has place 0 in copied, whatever
  // index the output gave it.
  const auto indexOf = [&](const SMItemInfo& stream) { return stream.type == stVideo ? to.video : to.audio; };
  for (const SMItemInfo& stream : copied) DescribeStream(source, stream.id, muxer, indexOf(stream));
  if (!muxer->BeginWriting()) ThrowPending("Can't BeginWriting");

  progress_.BeginPass(source->GetDuration(), 0, 1);
  CRange range(*task_.info, copied);
  std::optional<int> begin;
  SWritten written;
  unsigned packets = 0;
  progress_.Run([&] {
    int id = noStream;
    ICompressedFrame* packet = source->ReadFrame(&id, nullptr);
    // No packet means the end only when the source says so too; otherwise a read error would pass
    // for a shorter film.
    if (!packet && !source->Eof()) ThrowPending("The source can't be read to its end");
    if (!packet) return false;
    const auto stream = std::ranges::find(copied, id, &SMItemInfo::id);
    if (stream == copied.end()) return true;
    FrameInfo frame{packet, static_cast<int>(stream - copied.begin()), id, true, 0, stream->type};
    // A packet outside the range is dropped, and reading goes on until the range says that it has
    // ended.
    if (!range.Keeps(frame)) return !range.HasEnded();

    // What only prepares a decoder stays before the start, as it was. Without sound the first picture is the
    // start.
    const auto ms = static_cast<int>(std::max(TimeOf(frame), 0LL) / audioTicksPerMs);
    // Set once, by the first packet kept. With a start of 5000 and a first picture at 4960, a film
    // without sound is moved by -4960 and begins at 0; with sound it is moved by -5000 and that
    // picture lies at -40.
    if (!begin) begin = to.audio == noStream ? ms : task_.info->startMs;
    MoveFrame(frame, -*begin);
    if (!muxer->Write(indexOf(*stream), packet)) ThrowPending("Can't write the packet");
    written.bytes += packet->GetSize();
    // Packets needn't come in the order of their times, so the largest time counts and progress
    // doesn't run backwards.
    written.ms = std::max(written.ms, static_cast<unsigned>(std::max(ms - *begin, 0)));
    if (++packets % 600 == 0) progress_.Tell(written, true);
    return true;
  });
  range.CheckFilled();
  if (!muxer->EndWriting()) ThrowPending(incompleteFile);
  return *begin;
}

}  // namespace AVBased
