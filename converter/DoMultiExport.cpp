/*
 * Writes a source of many streams to one muxer, one pass for each call of DoMultiExport. A frame
 * is read, tested against the task's range, shifted so that the range begins at 0, recorded in the
 * clocks and written. Decoded pictures and sound go through the encoding thread if there is one,
 * packets and subtitles straight to the muxer. After a frame is written, subtitle streams are
 * brought up to the clocks with blank packets or with those that DoPreReadSubtitle has queued.
 */
#include <algorithm>
#include <optional>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/MultiUtils.h"
#include "converter/CAVConverterSubProcess.h"
#include "converter/CAVEncodingThread2.h"
#include "converter/CAVStatist.h"
#include "converter/CRange.h"

namespace AVBased {
namespace {

bool ReadNext(IAVSource2* source, FrameInfo& frame) {
  frame = {nullptr, -1, -1, false, -1, stNone};
  if (source->ReadFrame(&frame, dtEither, -1)) return true;
  // A failed read is a normal end only at Eof; otherwise it throws, so that a broken source
  // doesn't pass for a short one.
  if (!source->Eof()) ThrowPending("The source can't be read to its end");
  return false;
}

void Write(IMultiMuxer2* muxer, const FrameInfo& frame) {
  if (!muxer->Write(frame.stream, frame.compressed, frame.type, frame.frame))
    ThrowPending(frame.type == stVideo   ? "Can't write video"
                 : frame.type == stAudio ? "Can't write audio"
                                         : "Can't write subtitles");
}

// Feeds the clocks in milliseconds, from the decompression time for packets and from TimeOf for
// decoded frames. A frame without a time leaves them as they are.
void Record(CAVStatist& clocks, const FrameInfo& frame) {
  const long long time = frame.compressed
                             ? static_cast<ICompressedFrame*>(frame.frame)->GetDecompressTimeStamp()
                             : TimeOf(frame);
  if (time != noAudioTime) clocks.UpDateStreamStatist(0, time / audioTicksPerMs, frame.stream, frame.type);
}

// A writer may wait for a subtitle stream that has nothing to say; a blank packet tells it to go on.
void KeepSubtitlesUp(CAVStatist& clocks, CPreReadSubtitle* readAhead, IMultiMuxer2* muxer) {
  FrameInfo frame{nullptr, -1, -1, true, -1, stSubtitle};
  const long long next = readAhead ? readAhead->GetFontDecompressTimeStamp() : -1;
  long long reference = -1;
  frame.frame = readAhead ? clocks.CheckConstructFrame3(&frame.stream, &frame.type, next, &reference)
                          : clocks.CheckConstructFrame2(&frame.stream, &frame.type);
  if (frame.frame) Write(muxer, frame);
  // A queued packet goes out once the reference has reached it: at 5000, one for 4800 is written
  // and one for 5200 stays queued. Without readAhead next is -1, so the pointer is used only when
  // it is set.
  if (next == -1 || reference == -1 || next > reference || !readAhead->ReadFrame(&frame)) return;
  Record(clocks, frame);
  Write(muxer, frame);
}

// The slowest stream that has written something tells the time.
SWritten GetWritten(IMultiMuxer2* muxer, const std::vector<SMItemInfo>& items, bool withSubtitles) {
  std::optional<SWritten> all;
  for (int index = 0; index < std::ssize(items); ++index) {
    // Sparse subtitles would hold the time back, so they count only when asked for.
    if (items[static_cast<size_t>(index)].type == stSubtitle && !withSubtitles) continue;
    SWritten one;
    muxer->GetWritten(index, &one.bytes, &one.ms);
    // Bytes add up while the smaller time is taken: 4 MB at 9000 ms and 1 MB at 7000 ms give 5 MB
    // at 7000 ms.
    all = !all ? one : SWritten{all->bytes + one.bytes, one.ms == 0 ? all->ms : std::min(all->ms, one.ms)};
  }
  return all.value_or(SWritten());
}

}  // namespace

void CAVConverterSubProcess::DoMultiExport(IAVSource2* source, const std::vector<SMItemInfo>& items,
                                           IMultiMuxer2* muxer, int pass, int passes) {
  if (!muxer->BeginWriting()) ThrowPending("Can't BeginWriting");
  progress_.BeginPass(source->GetDuration(), pass, passes);
  std::optional<CAVEncodingThread2> encoder;
  if (encodingThread_) encoder.emplace(muxer);

  const auto subtitles = std::ranges::count(items, stSubtitle, &SMItemInfo::type);
  const bool allSubtitles = subtitles == std::ssize(items);
  CRange range(*task_.info, items);
  CAVStatist clocks(items.data(), static_cast<int>(items.size()));
  std::vector<long long> subtitleTimes(items.size(), noAudioTime);
  unsigned frames = 0;
  progress_.Run([&] {
    FrameInfo frame;
    if (!ReadNext(source, frame)) return false;
    // A frame outside the range doesn't end the reading, since other streams may still be inside
    // it.
    if (!frame.frame || !range.Keeps(frame)) return !range.HasEnded();
    // Must follow the range test, which works with the source's times. With a start of 5000 ms,
    // 5200 becomes 200.
    MoveFrame(frame, -task_.info->startMs);
    if (frame.compressed && frame.type == stSubtitle) {
      long long& time = subtitleTimes[static_cast<size_t>(frame.stream)];
      // Times in a subtitle stream may not run backwards: after a packet at 3000, one at 2800 is
      // written at 3000 as well.
      time = std::max(time, TimeOf(frame));
      static_cast<ICompressedFrame*>(frame.frame)->SetTimeStamp(time, time);
    }
    Record(clocks, frame);

    if (!encoder || frame.compressed || frame.type == stSubtitle)
      Write(muxer, frame);
    else if (frame.type == stVideo)
      encoder->Push({static_cast<IRawVideoFrame*>(frame.frame), nullptr}, frame.stream, progress_);
    else
      encoder->Push({nullptr, static_cast<IRawAudioFrame*>(frame.frame)}, frame.stream, progress_);
    // Once for each subtitle stream, because a call writes at most one blank and one queued
    // packet.
    for (int i = 0; i < subtitles; ++i)
      KeepSubtitlesUp(clocks, usePreReadSubtitle_ ? &preReadSubtitle_ : nullptr, muxer);

    // With subtitles alone every frame is told, as there may be too few to reach 200.
    if (statistics_ && (++frames % 200 == 0 || allSubtitles))
      progress_.Tell(GetWritten(muxer, items, allSubtitles), frames % 800 == 0 || allSubtitles);
    return true;
  });
  // Both this and CheckFilled come before EndWriting, so a failed thread or an empty range throws
  // before the output is finished.
  if (encoder) encoder->Complete();
  range.CheckFilled();
  if (!muxer->EndWriting()) ThrowPending(incompleteFile);
}

// Reads the source to its end and queues only its subtitle packets. DoMultiExport draws on them
// when usePreReadSubtitle_ is set.
void CAVConverterSubProcess::DoPreReadSubtitle(IAVSource2* source, int baseIndex) {
  preReadSubtitle_.SetBaseIndex(baseIndex);
  // A cancel or a failure ends it quietly: the export that follows meets the same.
  Guard([&] {
    progress_.Run([&] {
      FrameInfo frame;
      if (!ReadNext(source, frame)) return false;
      if (frame.type == stSubtitle && frame.compressed) preReadSubtitle_.Push(&frame);
      return true;
    });
  });
}

}  // namespace AVBased
