/*
 * Decides frame by frame what belongs to a task's time range, with one cut for each listed stream,
 * found by the stream's number. Keeps shows a frame to its cut, HasEnded tells whether reading may
 * stop, and CheckFilled judges the result after the last frame.
 */
#include "converter/CRange.h"

#include <algorithm>

#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/TaskMedia.h"

namespace AVBased {

CRange::CRange(const ConvertTaskInfo& task, const std::vector<SMItemInfo>& streams)
    : task_(task), streams_(streams), end_(EndOfRange(task)) {
  for (const SMItemInfo& stream : streams) cuts_.emplace_back(stream.type, task.startMs, end_).RunOver();
}

bool CRange::Keeps(FrameInfo& frame) {
  constexpr int longestLead = 10000;  // ms
  const auto index = static_cast<size_t>(frame.stream);
  if (index >= streams_.size() || streams_[index].type != frame.type ||
      streams_[index].compress != frame.compressed)
    Throw(e_BadParameter,
          "The source's stream " + std::to_string(frame.stream) + " is not what the profile lists");
  // With an end at 60000 ms, a frame later than 70000 ms in any stream sets this, and HasEnded is
  // then true even if other cuts are still open. It comes before the cut is asked, so frames that
  // are dropped count too.
  if (end_ >= 0 && TimeOf(frame) / audioTicksPerMs - longestLead > end_) farBeyond_ = true;
  if (!cuts_[index].Keeps(frame)) return false;
  if (end_ >= 0 && frame.type == stAudio && !frame.compressed)
    frame.frame = slice_.Within(static_cast<IRawAudioFrame*>(frame.frame), 0, end_);
  return frame.frame != nullptr;
}

bool CRange::HasEnded() const {
  // Subtitles can be sparse, so an open subtitle stream holds up the end only when there are no
  // other streams.
  const bool onlySubtitles =
      std::ranges::count(streams_, stSubtitle, &SMItemInfo::type) == std::ssize(streams_);
  for (size_t i = 0; i < cuts_.size(); ++i)
    if (!cuts_[i].HasEnded() && (onlySubtitles || streams_[i].type != stSubtitle)) return farBeyond_;
  return true;
}

void CRange::CheckFilled() const {
  const bool any = std::ranges::any_of(cuts_, &CStreamCut::HasBegun);
  // Copied video that never began is an error of its own if another stream did begin, or if its
  // cut has ended in a task whose length isn't 0.
  for (size_t i = 0; i < cuts_.size(); ++i)
    if (streams_[i].type == stVideo && streams_[i].compress && !cuts_[i].HasBegun() &&
        (any || (cuts_[i].HasEnded() && task_.lengthMs != 0)))
      Throw(e_BadParameter, noKeyPicture);
  if (!any) ThrowNothingRead(task_);
}

}  // namespace AVBased
