/*
 * Decides frame by frame what of a stream lies in a range, and shortens what hangs over its edges.
 * Both forms of Keeps end up in IsInside, which ends the stream for good. Packets need more care
 * than decoded frames, because pictures depend on each other and come in decoding order. The
 * answers rest on what earlier calls left behind, so skipped or reordered frames would change
 * them.
 */
#include "avsrcutils/CStreamCut.h"

#include <algorithm>

#include "avsrcutils/MultiUtils.h"

namespace AVBased {

namespace {

// Far from the limits of 64 bits, so that sums and differences with a frame's time don't overflow.
constexpr long long farAway = 1LL << 60;
// A picture at 66.73 ms is named 67; with a begin of 67 it is still inside, as the edge counts
// from 66.5.
constexpr long long rounding = audioTicksPerMs / 2;  // an edge names a picture's time in whole ms

}  // namespace

CStreamCut::CStreamCut(StreamType type, int begin, int end)
    : type_(type),
      begin_(begin > 0 ? begin * audioTicksPerMs : -farAway),
      end_(end >= 0 ? end * audioTicksPerMs : farAway) {}

void CStreamCut::BeginAtZero() { begin_ = std::max(begin_, 0LL); }

bool CStreamCut::IsInside(long long time) {
  // A frame without a time shares the fate of those before it.
  if (time == noAudioTime) return HasBegun() && !ended_;
  ended_ = ended_ || time >= end_ - rounding;
  return !ended_ && time >= begin_ - rounding;
}

bool CStreamCut::Overhangs(long long time, long long length) const {
  // With an end at 10000 ms, a picture at 9900 that lasts 250 ms stays as it is; one that lasts
  // 400 is cut to 100.
  return time != noAudioTime && time + length - end_ > longestPicture * audioTicksPerMs;
}

// It comes before pictures that are shown earlier, and some of those are still missing.
bool CStreamCut::IsNeeded(ICompressedFrame* packet) const {
  const long long decoded = packet->GetDecompressTimeStamp();
  // The kept durations, counted from the first picture, tell whether the range is filled. With 40
  // ms pictures from 0 and an end at 400, 320 ms shown means that two are still to come.
  return runsOver_ && !ended_ && first_ && type_ == stVideo && decoded != noAudioTime && decoded < end_ &&
         packet->GetPresentTimeStamp() >= end_ - rounding && *first_ + shown_ < end_ - rounding;
}

bool CStreamCut::Keeps(ICompressedFrame* packet) {
  if (type_ == stSubtitle) return KeepsSubtitle(packet);
  // Has to come before IsInside, which would end the stream at this packet and lose the earlier
  // pictures behind it. Its duration stays out of shown_, as it lies beyond the end.
  if (IsNeeded(packet)) return true;
  const long long time = packet->GetPresentTimeStamp();
  const bool inside = IsInside(time);
  if (inside && type_ == stVideo && Overhangs(time, packet->GetDuration())) packet->SetDuration(end_ - time);
  if (!first_) {
    // Without its key picture a copied picture can't be decoded, so all is dropped until one comes
    // inside the range. The time stored below is a real one: IsInside refuses unstamped frames
    // until then.
    if (!inside || (type_ == stVideo && !packet->IsKeyFrame())) {
      dropped_ = true;
      return false;
    }
    first_ = time;
  }
  // Pictures that follow a key picture and are shown before it are made from earlier ones.
  if (!inside || (dropped_ && type_ == stVideo && time != noAudioTime && time < *first_)) return false;
  shown_ += packet->GetDuration();
  return true;
}

bool CStreamCut::KeepsSubtitle(ICompressedFrame* packet) {
  const long long time = packet->GetPresentTimeStamp();
  if (time == noAudioTime) return false;
  const long long from = std::max(time, begin_), to = std::min(time + packet->GetDuration(), end_);
  // A subtitle that was over before the range began is dropped; one without a length inside the
  // range stays. With a begin of 5000 ms, one from 4000 to 6000 becomes 5000 to 6000.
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
    // A decoded picture is on screen for its duration times its count. The shortened duration
    // covers all of that, so the count goes back to 1.
    if (Overhangs(time, audioTicksPerMs * picture->GetDuration() * picture->GetDuplicatedCount(nullptr))) {
      picture->SetDuration(static_cast<unsigned>((end_ - time) / audioTicksPerMs));
      picture->SetDuplicatedCount(1, 0);
    }
  }
  return inside;
}

}  // namespace AVBased
