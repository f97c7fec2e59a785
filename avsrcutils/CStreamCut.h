#pragma once

#include <optional>

#include "platform/IAVSource2.h"

namespace AVBased {

inline constexpr char noKeyPicture[] =
    "There is no key picture in the range, so its pictures can't be copied";

inline constexpr int longestPicture = 200;  // ms; one that is on screen longer is cut by the edge of a range

// Tells which frames of one stream belong to a range, so that what is kept can be decoded: copied pictures
// begin with a key picture, and a stream ends for good with its first frame at or beyond the end.
class CStreamCut {
 public:
  // In ms. A begin of 0 keeps also what is stamped below it; an end of -1: none.
  CStreamCut(StreamType type, int begin, int end);

  // Keeps also what is shown behind the end, where copied pictures before it are made from that. Not for a
  // stream that another one follows.
  void RunOver() { runsOver_ = true; }
  void BeginAtZero();  // for a stream that follows another: nothing can lie hidden before its start

  // To be shown every frame of the stream, in order. What stands far over the end, and a subtitle over either
  // edge, is shortened.
  bool Keeps(ICompressedFrame* packet);
  bool Keeps(const FrameInfo& frame);

  bool HasBegun() const { return first_.has_value(); }
  bool HasEnded() const { return ended_; }

 private:
  bool KeepsSubtitle(ICompressedFrame* packet);
  bool IsInside(long long time);
  bool IsNeeded(ICompressedFrame* packet) const;
  bool Overhangs(long long time, long long length) const;

  StreamType type_;
  long long begin_, end_;           // 100 ns
  std::optional<long long> first_;  // the time of the first frame kept
  long long shown_ = 0;             // how long the copied pictures before the end take
  bool runsOver_ = false;
  bool dropped_ = false;  // something was, before that
  bool ended_ = false;
};

}  // namespace AVBased
