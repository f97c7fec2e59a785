#include "plugin/play/CTrimedAVSource.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <utility>

#include "KavroBased/service/Exception.h"

namespace AVBased {

namespace {

constexpr int64_t blockLength = 66 * audioTicksPerMs;  // of made sound
constexpr int64_t realGap = 100 * audioTicksPerMs;     // less is a clock's error
constexpr int64_t noticeable = 10 * audioTicksPerMs;   // less is a writer's rounding
constexpr int64_t ownRounding = audioTicksPerMs / 20;  // less is ours
constexpr int endless = std::numeric_limits<int>::max();
constexpr int usualShortfallMs = 1000;  // by which streams end before their file

template <class Frame>
Frame* Copy(Frame* frame) {
  Frame* copy = frame->Clone();
  if (!copy) ThrowPending("No enough memory");
  return copy;
}

}  // namespace

CTrimedAVSource::CTrimedAVSource(const TrimedClip& clip)
    : clip_(clip),
      whole_(clip.end == toTheEnd ? endless : static_cast<int>(std::max(clip.end, clip.start) - clip.start)),
      expected_(std::min(whole_, clip.source->GetDuration() - static_cast<int>(clip.start))),
      silence_(clip.silence),
      withSound_(clip.mode != tmVideoOnly),
      picturesGoOn_(clip.mode != tmAudioOnly) {
  bool video = false, audio = false;
  clip.source->HasAV(&video, &audio);
  soundGoesOn_ = withSound_ && !clip.replacement && audio;
}

bool CTrimedAVSource::GetFrame(IRawVideoFrame** video, IRawAudioFrame** audio, int* videoPosition,
                               long long* audioPosition, DesireType want) {
  if (!followsDesire_) want = dtEither;
  *audio = nullptr;
  *video = nullptr;
  while (!*audio && !*video) {
    const bool sound = withSound_ && (IsSoundMissing() || !waiting_.empty() || soundGoesOn_);
    if (held_) {
      if (IsSoundMissing())
        *audio = MakeSound();
      else
        *video = std::exchange(held_, nullptr);
      continue;
    }
    if (!sound && !picturesGoOn_) {
      if (over_) return false;
      End();
      continue;
    }
    const bool pictureIsNext =
        want == dtEither ? pictureEnd_ * audioTicksPerMs <= GetSoundTime() : want == dtVideo;
    // Where two sounds wait, the source was asked for a picture and has none now.
    if (picturesGoOn_ && (!sound || (pictureIsNext && waiting_.size() < 2))) {
      Read(dtVideo, audio, video);
    } else if (IsSoundMissing()) {
      *audio = MakeSound();
    } else if (!waiting_.empty()) {
      taken_ = std::move(waiting_.front());
      waiting_.pop_front();
      *audio = TakeSound(taken_.get());
    } else {
      Read(dtAudio, audio, video);
    }
  }
  const int itemStart = clip_.at - clip_.position;
  if (*video && videoPosition) *videoPosition = (*video)->GetTimeStamp() - itemStart;
  if (*audio && audioPosition) *audioPosition = (*audio)->GetTimeStamp() - itemStart * audioTicksPerMs;
  return true;
}

void CTrimedAVSource::Read(DesireType want, IRawAudioFrame** audio, IRawVideoFrame** video) {
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  const bool cached = !cached_.empty();
  if (!(cached && want == dtVideo) && !clip_.source->ReadFrame(&sound, &picture, nullptr, want)) {
    if (!clip_.source->Eof()) ThrowPending("Reading failed");
    soundGoesOn_ = false;
    picturesGoOn_ = picturesGoOn_ && cached;
    return;
  }
  if (cached && (picture || want == dtVideo)) {
    if (picture) cached_.emplace_back(Copy(picture));
    out_ = std::move(cached_.front());
    cached_.pop_front();
    picture = out_.get();
  }
  if (picture) {
    const bool outside = picture->GetTimeStamp() - static_cast<int>(clip_.start) >= whole_;
    if (picturesGoOn_ && TakePicture(picture)) *video = picture;
    // A source that is asked for sound and has a picture has no sound before it. Neither may this one
    // have any: a timeline above would make the same silence once more.
    if (want == dtAudio && !sound) {
      if (outside) soundGoesOn_ = false;
      if (*video && pictureStart_ * audioTicksPerMs - GetSoundTime() > realGap) {
        missingUntil_ = pictureStart_ * audioTicksPerMs;
        held_ = std::exchange(*video, nullptr);
      }
    }
  }
  if (!sound || !soundGoesOn_) return;
  if (waiting_.empty())
    *audio = TakeSound(sound);
  else
    waiting_.emplace_back(Copy(sound));
}

bool CTrimedAVSource::TakePicture(IRawVideoFrame* frame) {
  const unsigned count = frame->GetDuplicatedCount(nullptr);
  const int length = static_cast<int>(frame->GetDuration() * std::max(count, 1u));
  const int start = frame->GetTimeStamp() - static_cast<int>(clip_.start), ahead = std::max(lead_, 0);
  // A span that is empty, or ends before the pictures begin, shows one all the same.
  picturesGoOn_ = !shown_ || start + ahead < whole_;
  if (!picturesGoOn_) return false;
  // The first picture stands from the cut on, the last one up to it.
  const bool last = whole_ > 0 && start + length + ahead >= whole_;
  if (last) picturesGoOn_ = false;
  pictureStart_ = shown_ ? std::max(start + lead_, pictureStart_) : 0;
  pictureEnd_ = std::max(last ? whole_ : start + length + lead_, pictureStart_ + 1);
  shown_ = true;
  frame->SetTimeStamp(clip_.at + pictureStart_);
  if (pictureEnd_ - pictureStart_ != length) {
    frame->SetDuration(static_cast<unsigned>(pictureEnd_ - pictureStart_));
    if (count > 1) frame->SetDuplicatedCount(1, 0);
  }
  if (withSound_ && !soundGoesOn_) missingUntil_ = pictureEnd_ * audioTicksPerMs;
  return true;
}

IRawAudioFrame* CTrimedAVSource::TakeSound(IRawAudioFrame* frame) {
  const unsigned rate = frame->GetSampleRate();
  const int64_t count = frame->GetSamplesCount(), now = GetSoundTime(), whole = whole_ * audioTicksPerMs;
  const int64_t place = frame->GetTimeStamp() - clip_.start * audioTicksPerMs;
  int64_t first = 0, end = std::min(count, SamplesIn(whole - place, rate));
  if (end <= 0) {
    soundGoesOn_ = false;
    return nullptr;
  }
  const int64_t gap = place + lead_ * audioTicksPerMs - now;
  // Pictures follow a clock's error, but not so far that the clip loses its length and chapters their places.
  const bool follows = std::abs(gap) <= noticeable || std::abs(place - now) <= realGap;
  if (heard_ ? follows : gap == 0) {
    if (std::abs(gap) > noticeable) lead_ -= static_cast<int>(gap / audioTicksPerMs);
  } else if (SamplesIn(gap, rate) > 0) {
    silence_.SetFormat({rate, frame->GetChannels()});
    missingUntil_ = now + gap;
    waiting_.emplace_front(Copy(frame));
    return nullptr;
  } else {
    first = SamplesIn(-gap, rate);
  }
  heard_ = true;
  end = std::min(end, first + SamplesIn(whole - now, rate));
  if (end < count) soundGoesOn_ = false;
  if (first >= end) return nullptr;
  if (first > 0 || end < count)
    frame = slice_.Cut(frame, static_cast<unsigned>(first), static_cast<unsigned>(end - first));
  return StampSound(frame);
}

IRawAudioFrame* CTrimedAVSource::MakeSound() {
  const int64_t length = std::min(GetMissing(), blockLength);
  IRawAudioFrame* frame = clip_.replacement ? clip_.replacement->ReadUpTo(length) : nullptr;
  if (!frame) frame = silence_.ReadSamples(static_cast<unsigned>(SamplesIn(length, silence_.GetRate())));
  return StampSound(frame);
}

IRawAudioFrame* CTrimedAVSource::StampSound(IRawAudioFrame* frame) {
  const int64_t time = GetSoundTime();
  frame->SetTimeStamp(clip_.at * audioTicksPerMs + time);
  if (frame->GetSampleRate() != rate_) {
    rateSince_ = time;
    samples_ = 0;
    rate_ = frame->GetSampleRate();
  }
  samples_ += frame->GetSamplesCount();
  silence_.SetFormat({rate_, frame->GetChannels()});
  return frame;
}

int64_t CTrimedAVSource::GetSoundTime() const {
  return rate_ == 0 ? 0 : rateSince_ + samples_ * 1000 * audioTicksPerMs / rate_;
}

int64_t CTrimedAVSource::GetMissing() const {
  // No picture has to be read first to know that the clip goes on.
  const bool allIsMade = withSound_ && !soundGoesOn_ && waiting_.empty() && picturesGoOn_;
  return std::max(missingUntil_, allIsMade ? expected_ * audioTicksPerMs : 0) - GetSoundTime();
}

bool CTrimedAVSource::IsSoundMissing() { return SamplesIn(GetMissing(), silence_.GetRate()) > 0; }

int CTrimedAVSource::GetReached() const {
  const int64_t sound = GetSoundTime();
  const int64_t soundEnd = sound > 0 ? (sound - ownRounding) / audioTicksPerMs + 1 : 0;  // the next whole ms
  return std::max(pictureEnd_, static_cast<int>(soundEnd));
}

void CTrimedAVSource::End() {
  over_ = true;
  length_ = GetReached();
  // Streams end a little before their file does; the clip still lasts as long as it was cut to.
  if (whole_ != endless && whole_ > length_ && whole_ - length_ <= usualShortfallMs) length_ = whole_;
  missingUntil_ = length_ * audioTicksPerMs;
}

}  // namespace AVBased
