#include "avsrcutils/CStreamCut.h"

#include <algorithm>

#include "avsrcutils/MultiUtils.h"

namespace AVBased {

namespace {

constexpr long long farAway = 1LL << 60;
constexpr long long rounding = audioTicksPerMs / 2;  // an edge names a picture's time in whole ms

}  // namespace

CStreamCut::CStreamCut(StreamType type, int begin, int end)
    : type_(type),
      begin_(begin > 0 ? begin * audioTicksPerMs : -farAway),
      end_(end >= 0 ? end * audioTicksPerMs : farAway) {}

void CStreamCut::BeginAtZero() { begin_ = std::max(begin_, 0LL); }

bool CStreamCut::IsInside(long long time) {
  if (time == noAudioTime) return HasBegun() && !ended_;
  ended_ = ended_ || time >= end_ - rounding;
  return !ended_ && time >= begin_ - rounding;
}

bool CStreamCut::Overhangs(long long time, long long length) const {
  return time != noAudioTime && time + length - end_ > longestPicture * audioTicksPerMs;
}

bool CStreamCut::Keeps(ICompressedFrame* packet) {
  if (type_ == stSubtitle) return KeepsSubtitle(packet);
  const long long time = packet->GetPresentTimeStamp();
  const bool inside = IsInside(time);
  if (inside && type_ == stVideo && Overhangs(time, packet->GetDuration())) packet->SetDuration(end_ - time);
  // Pictures that follow a key picture and are shown before it are made from earlier ones.
  if (first_) return inside && !(dropped_ && type_ == stVideo && time != noAudioTime && time < *first_);
  if (inside && (type_ != stVideo || packet->IsKeyFrame()))
    first_ = time;
  else
    dropped_ = true;
  return HasBegun();
}

bool CStreamCut::KeepsSubtitle(ICompressedFrame* packet) {
  const long long time = packet->GetPresentTimeStamp();
  if (time == noAudioTime) return false;
  const long long from = std::max(time, begin_), to = std::min(time + packet->GetDuration(), end_);
  if (!IsInside(from) || (time < from && to <= from)) return false;
  packet->SetTimeStamp(from, from);
  packet->SetDuration(to - from);
  if (!first_) first_ = from;
  return true;
}

bool CStreamCut::Keeps(const FrameInfo& frame) {
  if (frame.compressed) return Keeps(static_cast<ICompressedFrame*>(frame.frame));
  if (type_ == stSubtitle) return Keeps(static_cast<ISubtitleFrame*>(frame.frame)->GetPacket());
  const long long time = TimeOf(frame);
  const bool inside = IsInside(time);
  if (inside && !first_) first_ = time;
  if (inside && type_ == stVideo) {
    auto* picture = static_cast<IRawVideoFrame*>(frame.frame);
    if (Overhangs(time, audioTicksPerMs * picture->GetDuration() * picture->GetDuplicatedCount(nullptr))) {
      picture->SetDuration(static_cast<unsigned>((end_ - time) / audioTicksPerMs));
      picture->SetDuplicatedCount(1, 0);
    }
  }
  return inside;
}

}  // namespace AVBased
