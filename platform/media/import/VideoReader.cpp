/*
 * Turns decoded frames into pictures with a start and an end in ms. Read always works one frame
 * ahead, because a picture lasts until the next one starts; only the last relies on its own
 * length. After a Seek the first Read also skips what ends by the start time.
 */
#include <algorithm>

#include "frame/Errand.h"
#include "media/import/Readers.h"

namespace AVBased {

namespace {

int ToMs(int64_t time) { return static_cast<int>((time + audioTicksPerMs / 2) / audioTicksPerMs); }

}  // namespace

CVideoReader::CVideoReader(std::shared_ptr<const FilmInfo> film, size_t stream, bool threads)
    : film_(std::move(film)),
      stream_(film_->streams[stream]),
      decoder_(film_, stream, threads),
      maker_(static_cast<unsigned>(stream_.width), static_cast<unsigned>(stream_.height),
             film_->details[stream]),
      picture_(Take(av_frame_alloc())),
      next_(Take(av_frame_alloc())) {}

void CVideoReader::Seek(int ms) {
  decoder_.Seek(ms * audioTicksPerMs);
  fetched_ = started_ = false;
  start_ = ms;
  passed_ = noVideoTime;
}

bool CVideoReader::Fetch() {
  av_frame_unref(next_.get());
  fetched_ = false;  // also when the next line throws
  fetched_ = decoder_.Next(next_.get());
  if (fetched_) nextTime_ = ToMs(decoder_.GetTime());
  return fetched_;
}

IRawVideoFrame* CVideoReader::Read() {
  if (!fetched_ && (started_ || !Fetch())) return nullptr;
  int ownEnd = 0;
  // With a start of 100 and pictures at 40, 80 and 120, the one at 40 is dropped as 80 is not past
  // 100. The one at 80 is delivered as 100 to 120.
  do {
    av_frame_unref(picture_.get());
    av_frame_move_ref(picture_.get(), next_.get());
    time_ = started_ ? std::max(nextTime_, time_) : nextTime_;
    // Asked before Fetch, after which the decoder tells the times of the following frame.
    ownEnd = ToMs(decoder_.GetTime() + decoder_.GetLength());
  } while (Fetch() && nextTime_ <= (started_ ? passed_ : start_) && !CErrand::IsGivenUp());

  if (!started_) {
    // Whoever stops at the very end of a film still sees its last picture.
    if (!fetched_ && start_ > film_->duration / audioTicksPerMs) return nullptr;
    time_ = std::max(time_, start_);
  }
  // At least 1 ms, even where two pictures have the same time.
  end_ = std::max(fetched_ ? nextTime_ : ownEnd, time_ + 1);
  started_ = true;

  CRawVideoFrame* frame = maker_.Make(picture_.get());
  frame->SetTimeStamp(time_);
  frame->SetDuration(static_cast<unsigned>(end_ - time_));
  const Fields fields = FieldsOf(picture_.get());
  frame->SetInterlaced(fields.interlaced);
  frame->SetTopFieldFirst(fields.topFirst);
  const unsigned aspectWidth = stream_.pixelAspect >> 16, aspectHeight = stream_.pixelAspect & 0xFFFF;
  if (aspectWidth != aspectHeight)
    frame->SetDAR(double(stream_.width) * aspectWidth / (double(stream_.height) * aspectHeight));
  return frame;
}

}  // namespace AVBased
