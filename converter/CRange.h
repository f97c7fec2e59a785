#pragma once

#include <vector>

#include "avsrcutils/CSoundSlice.h"
#include "avsrcutils/CStreamCut.h"
#include "platform/IAVConverter.h"

namespace AVBased {

// A task's range in several streams, each of which ends by itself: a file seldom holds them exactly side by
// side.
class CRange {
 public:
  CRange(const ConvertTaskInfo& task, const std::vector<SMItemInfo>& streams);

  // To be shown every frame; throws for one of another stream. Decoded sound is cut to the end.
  bool Keeps(FrameInfo& frame);
  bool HasEnded() const;
  void CheckFilled() const;  // throws when it held nothing, or copied pictures found no place to begin

 private:
  const ConvertTaskInfo& task_;
  const std::vector<SMItemInfo> streams_;
  const int end_;  // ms; -1: none
  std::vector<CStreamCut> cuts_;
  CSoundSlice slice_;
  bool farBeyond_ = false;  // a stream that hasn't reached the end by then has ended before it
};

}  // namespace AVBased
