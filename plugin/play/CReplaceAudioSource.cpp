#include "plugin/play/CReplaceAudioSource.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"

namespace AVBased {

CReplaceAudioSource::CReplaceAudioSource(IAVSource* source, bool loop, int trimStart, int trimEnd,
                                         bool required)
    : source_(source),
      loop_(loop),
      required_(required),
      trimStart_(std::max(trimStart, 0)),
      trimEnd_(trimEnd) {}

void CReplaceAudioSource::Seek(unsigned ms) {
  const int span = (trimEnd_ > 0 ? trimEnd_ : source_->GetDuration()) - trimStart_;
  if (loop_ && span > 0) ms %= static_cast<unsigned>(span);
  source_->Seek(static_cast<unsigned>(trimStart_) + ms);
  next_ = end_ = 0;
  over_ = false;
  heard_ = ms > 0;
}

IRawAudioFrame* CReplaceAudioSource::ReadFrame(int64_t t100ns) {
  while (next_ == end_) {
    if (over_) return nullptr;
    if (Fetch()) continue;
    over_ = !loop_ || !heard_;
    if (!over_) Seek(0);
  }
  const int64_t wanted = std::max(SamplesIn(t100ns, frame_->GetSampleRate()), int64_t{1});
  const unsigned count = static_cast<unsigned>(std::min<int64_t>(wanted, end_ - next_));
  next_ += count;
  return slice_.Cut(frame_, next_ - count, count);
}

bool CReplaceAudioSource::Fetch() {
  IRawVideoFrame* ignored = nullptr;
  if (!source_->ReadFrame(&frame_, &ignored, nullptr, dtAudio)) {
    if (required_ && !source_->Eof()) ThrowPending("Reading failed");
    return false;
  }
  next_ = end_ = 0;
  int64_t count = frame_ ? frame_->GetSamplesCount() : 0;
  if (count == 0) return true;
  if (trimEnd_ > 0)
    count = std::min(count,
                     SamplesIn(trimEnd_ * audioTicksPerMs - frame_->GetTimeStamp(), frame_->GetSampleRate()));
  if (count <= 0) return false;
  end_ = static_cast<unsigned>(count);
  heard_ = true;
  return true;
}

}  // namespace AVBased
