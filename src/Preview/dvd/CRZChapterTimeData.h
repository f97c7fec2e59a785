#pragma once

#include <vector>

#include "ProjectData/CRZChapterItem.h"

// Where the chapters of a title begin, and so which of them is playing.
class CRZChapterTimeData {
 public:
  void SetChapterItemList(const CRZChapterItemList_t& chapters);
  void SetIsSeekChapter(bool on) { m_seeking = on; }  // the next check leaves the index alone

  // Without chapters nothing changes.
  void CheckCurPointTime(const CBaseTime& time, bool& hasNext, bool& hasPrevious, unsigned& index);

 private:
  std::vector<CBaseTime> m_starts;
  bool m_seeking = false;
};
