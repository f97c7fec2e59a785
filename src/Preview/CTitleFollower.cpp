/*
 * Tells which child of a title a time belongs to, while passing the reading on to the title's
 * source. ReadFrame notes when the current child changes, Seek forgets those notes, and Find looks
 * them up, each under m_lock.
 */
#include "Preview/CTitleFollower.h"

#include <limits>

#include "ProjectData/CRZTitleItem.h"

CTitleFollower::CTitleFollower(CRZTitleItem* title, AVBased::IAVSource* source)
    : m_title(title), m_source(source) {
  CBaseTime start;
  for (IRZSourceItem* child : title->getChildItems()) {
    // Noted before the child's own length is added, so the first begins at 0.
    m_places[child] = start.ToMillisecond();
    count_source_duration{&start}(child);
  }
}

CTitleFollower::Place CTitleFollower::Find(int ms) const {
  Place place{nullptr, ms, std::numeric_limits<int>::max()};
  {
    const std::lock_guard lock(m_lock);
    const auto next = m_starts.upper_bound(ms);
    // With starts at 0 and 5000, a time of 3000 gives the first child and 2000 left.
    if (next != m_starts.end()) place.left = next->first - ms;
    if (next != m_starts.begin()) place.item = std::prev(next)->second;
  }
  if (!place.item) place.item = m_title->GetCurSourceItem();
  if (const auto found = m_places.find(place.item); found != m_places.end()) place.position -= found->second;
  return place;
}

void CTitleFollower::Rewind() { m_title->SetCurSourceItem(m_title->Child(0)); }

int CTitleFollower::Seek(unsigned ms) {
  {
    const std::lock_guard lock(m_lock);
    // After a jump back, old starts would name the wrong child.
    m_starts.clear();
  }
  return m_source->Seek(ms);
}

int CTitleFollower::ReadFrame(AVBased::IRawAudioFrame** audio, AVBased::IRawVideoFrame** video, int* flags,
                              AVBased::DesireType want) {
  const int read = m_source->ReadFrame(audio, video, flags, want);
  if (!read) return read;
  const int time = *video ? (*video)->GetTimeStamp()
                          : static_cast<int>((*audio)->GetTimeStamp() / AVBased::audioTicksPerMs);
  IRZDataItem* const item = m_title->GetCurSourceItem();
  const std::lock_guard lock(m_lock);
  if (m_starts.empty() || m_starts.rbegin()->second != item) m_starts[time] = item;
  return read;
}
