/*
 * Delivers replacement sound from a file in blocks of the size the caller asks for. ReadUpTo and
 * ReadFrame both go through HasMore, which calls Fetch until there are samples to play, and starts
 * over or stops when the span is used up. The samples still to play are those of frame_ from next_
 * to end_; a block that comes late waits in waiting_ while silence plays. SetSource must come
 * before any other call, and Seek throws away all that was buffered.
 */
#include "plugin/play/CReplaceAudioSource.h"

#include <algorithm>
#include <utility>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {
constexpr int64_t second = 1000 * audioTicksPerMs;
constexpr int64_t realGap = second / 10;  // less is a clock's error
}  // namespace

void CReplaceAudioSource::SetSource(IAVSource* source, bool loop, int trimStart, int trimEnd, int item,
                                    bool timelineWide) {
  source_ = source;
  loop_ = loop;
  if (trimStart >= 0) trimStart_ = trimStart;
  if (trimEnd >= 0) trimEnd_ = trimEnd;
  waiting_ = nullptr;
  next_ = end_ = 0;
  blockTime_ = trimStart_ * audioTicksPerMs;
  // Without this seek the source reads on from where it stands, and only what was buffered is
  // lost.
  if (!timelineWide || item == 0) Seek(0);
}

void CReplaceAudioSource::Seek(unsigned ms) {
  const int span = (trimEnd_ > 0 ? trimEnd_ : source_->GetDuration()) - trimStart_;
  // A looped span from 1000 to 4000 is 3000 long, so 7000 ms of playing lead to 1000 in the span
  // and 2000 in the file.
  if (loop_ && span > 0) ms %= static_cast<unsigned>(span);
  if (!source_->Seek(static_cast<unsigned>(trimStart_) + ms) && required_) ThrowPending("Seeking failed");
  due_ = (trimStart_ + int64_t{ms}) * audioTicksPerMs;
  waiting_ = nullptr;
  next_ = end_ = 0;
  over_ = false;
  // Starting inside the span counts as heard: a hole there is filled with silence, and an empty
  // rest still lets the loop begin again.
  heard_ = ms > 0;
}

bool CReplaceAudioSource::HasMore() {
  while (next_ == end_) {
    if (over_) return false;
    // Fetch may succeed without samples, so the outer condition is tested again.
    if (Fetch()) continue;
    // A round that gave no sound ends the loop too; Seek(0) clears heard_ for each new round.
    over_ = !loop_ || !heard_;
    if (!over_) Seek(0);
  }
  return true;
}

IRawAudioFrame* CReplaceAudioSource::ReadUpTo(int64_t t100ns) {
  if (!HasMore()) return nullptr;
  // At least one sample is asked for, so a tiny request still moves forward.
  const int64_t wanted = std::max(SamplesIn(t100ns, frame_->GetSampleRate()), int64_t{1});
  const unsigned count = static_cast<unsigned>(std::min<int64_t>(wanted, end_ - next_));
  next_ += count;
  return slice_.Cut(frame_, next_ - count, count);
}

IRawAudioFrame* CReplaceAudioSource::ReadFrame(unsigned ms) {
  if (HasMore()) block_.SetFormat({frame_->GetSampleRate(), frame_->GetChannels()});
  // 20 ms at 44100 Hz are 882 samples. What the loop below doesn't overwrite stays silent.
  IRawAudioFrame* block = block_.ReadSamples(static_cast<unsigned>(uint64_t{ms} * block_.GetRate() / 1000));
  unsigned room = 0, bytes = 0;
  uint8_t* to = block->GetBuffer(0, &room);
  const unsigned sampleBytes = block->GetChannels() * SampleFormatBytes[sfS16];
  // Sound of another shape waits for the next block.
  for (; room > 0 && HasMore() && frame_->GetChannels() == block->GetChannels(); room -= bytes, to += bytes) {
    const unsigned count = std::min(room / sampleBytes, end_ - next_);
    const uint8_t* from = slice_.Cut(frame_, next_, count)->GetBuffer(0, &bytes);
    std::copy_n(from, bytes, to);
    next_ += count;
  }
  block->SetTimeStamp(blockTime_);
  // Advances by the time asked for, however much sound there was.
  blockTime_ += ms * audioTicksPerMs;
  return block;
}

unsigned CReplaceAudioSource::CalcBufferDuration() const {
  // The test for an empty rest also guards the time before the first block, when frame_ is null.
  return next_ == end_ ? 0 : static_cast<unsigned>(uint64_t{end_ - next_} * 1000 / frame_->GetSampleRate());
}

bool CReplaceAudioSource::Fetch() {
  IRawVideoFrame* ignored = nullptr;
  if (!waiting_ && !source_->ReadFrame(&waiting_, &ignored, nullptr, dtAudio)) {
    if (required_ && !source_->Eof()) ThrowPending("Reading failed");
    return false;
  }
  next_ = end_ = 0;
  if (!waiting_ || waiting_->GetSamplesCount() == 0) {
    waiting_ = nullptr;
    return true;
  }
  const unsigned rate = waiting_->GetSampleRate();
  // Long holes are filled piece by piece: 5 s become 1, 1, 1 and then 2 s.
  const int64_t gap = waiting_->GetTimeStamp() - due_, length = gap > 2 * second ? second : gap;
  // A hole before the first sound is skipped, and blocks that overlap or come slightly late play
  // as they are.
  if (heard_ && gap > realGap) {
    if (trimEnd_ > 0 && due_ >= trimEnd_ * audioTicksPerMs) return false;
    silence_.SetFormat({rate, waiting_->GetChannels()});
    frame_ = silence_.ReadSamples(static_cast<unsigned>(SamplesIn(length, rate)));
    due_ += length;
    end_ = frame_->GetSamplesCount();
    return true;
  }
  frame_ = std::exchange(waiting_, nullptr);
  int64_t count = frame_->GetSamplesCount();
  // Reckoned from the whole block, before the trim shortens it.
  due_ = frame_->GetTimeStamp() + count * second / rate;
  // With an end at 4000 ms, a block that begins at 3990 gives 480 samples at 48000 Hz; one that
  // begins behind the end gives none and closes the span.
  if (trimEnd_ > 0)
    count = std::min(count,
                     SamplesIn(trimEnd_ * audioTicksPerMs - frame_->GetTimeStamp(), frame_->GetSampleRate()));
  if (count <= 0) return false;
  end_ = static_cast<unsigned>(count);
  heard_ = true;
  return true;
}

}  // namespace AVBased
