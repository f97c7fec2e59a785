/*
 * Finds the chapter that a time falls into, given chapter starts in ascending order.
 */
#include "Preview/dvd/CRZChapterTimeData.h"

#include <algorithm>
#include <utility>

void CRZChapterTimeData::SetChapterItemList(const CRZChapterItemList_t& chapters) {
  m_starts.clear();
  for (const CRZChapterItem* chapter : chapters) m_starts.push_back(chapter->GetStartPoint());
}

void CRZChapterTimeData::CheckCurPointTime(const CBaseTime& time, bool& hasNext, bool& hasPrevious,
                                           unsigned& index) {
  const bool seeking = std::exchange(m_seeking, false);
  if (m_starts.empty()) return;
  // The search skips the first start, so an earlier time still gives index 0. With starts 0, 60
  // and 120, time 75 finds 120 and gives index 1.
  const auto next = std::upper_bound(m_starts.begin() + 1, m_starts.end(), time);
  if (!seeking) index = static_cast<unsigned>(next - m_starts.begin() - 1);
  hasNext = index + 1 < m_starts.size();
  hasPrevious = index > 0;
}
