/*
 * Merges a source's pictures and sound into one series of reads and cuts it into spans. Read gives
 * what is held first and then fetches; a frame that is due goes straight out, others are copied
 * into two queues. The times of what was given and the state of the queues decide which kind is
 * asked for next. BeginSpan drops the end of the last span, so EndAt has to come after it.
 */
#include "avsrcutils/CFrameReader.h"

#include <algorithm>
#include <utility>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CStreamCut.h"

namespace AVBased {

namespace {

constexpr long long second = 1000 * audioTicksPerMs;
constexpr long long longestLead = second;  // of a picture's end before the sound under it is asked for

long long StartOf(IRawVideoFrame* picture) { return picture->GetTimeStamp() * audioTicksPerMs; }

// A count of 0 is taken as 1. A picture of 40 ms with a count of 3 ends 120 ms after its start.
long long EndOf(IRawVideoFrame* picture) {
  return StartOf(picture) +
         audioTicksPerMs * picture->GetDuration() * std::max(1u, picture->GetDuplicatedCount(nullptr));
}

// Count 1 makes EndOf give the new end; an old count would multiply the new duration.
void SetSpan(IRawVideoFrame* picture, long long from, long long to) {
  picture->SetTimeStamp(static_cast<int>(from / audioTicksPerMs));
  picture->SetDuration(static_cast<unsigned>((to - from) / audioTicksPerMs));
  picture->SetDuplicatedCount(1, 0);
}

long long EndOf(IRawAudioFrame* sound) {
  return sound->GetTimeStamp() + sound->GetSamplesCount() * second / std::max(1u, sound->GetSampleRate());
}

template <class Frame>
Owned<Frame> Copy(Frame* frame) {
  Owned<Frame> copy(frame->Clone());
  if (!copy) ThrowPending("No enough memory");
  return copy;
}

}  // namespace

CFrameReader::CFrameReader(IAVSource* source, bool video, bool audio)
    : source_(NotNull(source)),
      video_(video),
      audio_(audio),
      exhausted_(!video && !audio),
      start_(source->GetCurTime() * audioTicksPerMs) {}

void CFrameReader::EndAt(int ms) { end_ = ms * audioTicksPerMs; }

// The limit stays, so going back doesn't lengthen the output. atLimit_ is found anew, since a
// place before the limit leaves something to give.
void CFrameReader::GoBackTo(int ms) {
  source_->Seek(static_cast<unsigned>(ms));
  pictures_.clear();
  sounds_.clear();
  exhausted_ = !video_ && !audio_;
  start_ = noPictureUntil_ = noSoundUntil_ = lastVideo_ = videoEnd_ = lastAudio_ = audioEnd_ =
      ms * audioTicksPerMs;
  hadPicture_ = false;
  atLimit_ = audioEnd_ >= limit_;
}

bool CFrameReader::BeginSpan() {
  if (atLimit_) return false;
  end_ = never;
  // Only a held frame shows that a span is left. One read may bring just an unwanted kind, hence
  // the loop.
  for (SFrames frames; pictures_.empty() && sounds_.empty() && Fetch(frames);) Hold(frames);
  return !IsExhausted();
}

bool CFrameReader::Read(SFrames& frames) {
  for (frames = TakeHeld(); !frames.video && !frames.audio;) {
    SFrames beyond;
    if (!HasAllOfSpan() && Fetch(beyond)) {
      // Held frames are older and must go first, so a new one passes only when its queue is empty.
      // Sound that crosses the end isn't due here: it is held, and TakeHeld cuts it.
      if (beyond.video && pictures_.empty() && IsDue(beyond.video)) std::swap(frames.video, beyond.video);
      if (beyond.audio && sounds_.empty() && IsDue(beyond.audio)) std::swap(frames.audio, beyond.audio);
      Hold(beyond);
    } else {
      atLimit_ = limit_ != never && limit_ <= end_ && !IsExhausted();
      return false;
    }
    if (!frames.video && !frames.audio) frames = TakeHeld();
  }
  // With the end at 1000 ms, a picture of 980 to 1020 ms is given with 20 ms.
  if (frames.video && EndOf(frames.video) > End()) SetSpan(frames.video, StartOf(frames.video), End());
  Note(frames);
  return true;
}

bool CFrameReader::Fetch(SFrames& frames) {
  if (exhausted_) return false;
  // The sound under a picture that stands for long comes before the next one.
  const bool behind = lastVideo_ > lastAudio_ || videoEnd_ - longestLead > audioEnd_;
  // What is still held here lies beyond the end, so only the other kind can be missing.
  const bool soundLags = !pictures_.empty() || (sounds_.empty() && behind);
  const DesireType want = !audio_ ? dtVideo : !video_ || soundLags ? dtAudio : begun_ ? dtVideo : dtEither;
  int flags = 0;
  frames = {};
  exhausted_ = !source_->ReadFrame(&frames.audio, &frames.video, &flags, want);
  if (exhausted_ && !source_->Eof()) ThrowPending("The source can't be read to its end");
  if (!video_) frames.video = nullptr;
  if (!audio_) frames.audio = nullptr;
  // Sound in place of a picture is taken to mean that no picture comes before it. HasAllOfSpan can
  // then end the span without reading on to a distant picture.
  if (want == dtVideo && !frames.video && frames.audio) noPictureUntil_ = frames.audio->GetTimeStamp();
  if (want == dtAudio && !frames.audio && frames.video) noSoundUntil_ = StartOf(frames.video);
  if (frames.video && !std::exchange(hadPicture_, true) && audio_) BeginWithTheSound(frames.video);
  // Follows BeginWithTheSound, so that a first picture moved to the start counts from there. A
  // length of 10000 ms and a first frame at 2000 put the limit at 12000.
  if (length_ >= 0 && (frames.video || frames.audio))
    limit_ = (frames.video ? StartOf(frames.video) : frames.audio->GetTimeStamp()) +
             std::exchange(length_, -1) * audioTicksPerMs;
  return !exhausted_;
}

// An output begins with its first picture. Where pictures begin late, as in a recording of a broadcast, the
// first one stands from the start, or the sound before it would be lost. What goes on from an earlier output
// misses none at all.
void CFrameReader::BeginWithTheSound(IRawVideoFrame* first) const {
  if (StartOf(first) - start_ >= (begun_ ? 1 : second / 5)) SetSpan(first, start_, EndOf(first));
}

void CFrameReader::Hold(const SFrames& frames) {
  if (frames.video) pictures_.push_back(Copy(frames.video));
  if (frames.audio) sounds_.push_back(Copy(frames.audio));
}

// Not a mere test: the first picture at or shortly after the limit moves the limit to its own end,
// by at most longestPicture from its start. Sound then goes on to there too.
bool CFrameReader::IsDue(IRawVideoFrame* picture) {
  if (!hadLast_ && StartOf(picture) >= limit_ &&
      StartOf(picture) - limit_ < longestPicture * audioTicksPerMs) {
    limit_ = std::min(EndOf(picture), StartOf(picture) + longestPicture * audioTicksPerMs);
    hadLast_ = true;
  }
  return StartOf(picture) < End();
}

bool CFrameReader::IsDue(IRawAudioFrame* sound) const { return EndOf(sound) <= End(); }

SFrames CFrameReader::TakeHeld() {
  if (!pictures_.empty() && IsDue(pictures_.front().get())) {
    picture_ = std::move(pictures_.front());
    pictures_.pop_front();
    return {picture_.get(), nullptr};
  }
  if (sounds_.empty()) return {};
  const long long start = sounds_.front()->GetTimeStamp();
  const unsigned all = sounds_.front()->GetSamplesCount();
  // Of 1024 samples at 48000 Hz from 990 ms, 480 are due when the end is at 1000; the other 544
  // return to the front of the queue, stamped with the end.
  const long long due = End() == never ? all : SamplesIn(End() - start, sounds_.front()->GetSampleRate());
  if (due <= 0 && all > 0) return {};
  sound_ = std::move(sounds_.front());
  sounds_.pop_front();
  if (due >= all) return {nullptr, sound_.get()};
  const auto count = static_cast<unsigned>(due);
  sounds_.push_front(Copy(slice_.Cut(sound_.get(), count, all - count)));
  sounds_.front()->SetTimeStamp(End());
  IRawAudioFrame* head = slice_.Cut(sound_.get(), 0, count);
  head->SetTimeStamp(start);
  return {nullptr, head};
}

// All that is held lies beyond the end.
bool CFrameReader::HasAllOfSpan() const {
  // Asked once TakeHeld has found nothing due, so a held frame proves that its kind is complete.
  return (!video_ || !pictures_.empty() || noPictureUntil_ >= End()) &&
         (!audio_ || !sounds_.empty() || noSoundUntil_ >= End());
}

void CFrameReader::Note(const SFrames& frames) {
  if (frames.video) {
    lastVideo_ = StartOf(frames.video);
    videoEnd_ = EndOf(frames.video);
  }
  if (frames.audio) {
    lastAudio_ = frames.audio->GetTimeStamp();
    audioEnd_ = EndOf(frames.audio);
  }
  begun_ = true;
}

}  // namespace AVBased
