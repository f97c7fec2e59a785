#include "Preview/CTitleFollower.h"

#include "ProjectData/CRZTitleItem.h"

IRZDataItem* CTitleFollower::GetItemAt(int ms) const {
  {
    const std::lock_guard lock(m_lock);
    const auto next = m_starts.upper_bound(ms);
    if (next != m_starts.begin()) return std::prev(next)->second;
  }
  return m_title->GetCurSourceItem();
}

void CTitleFollower::Rewind() { m_title->SetCurSourceItem(m_title->Child(0)); }

int CTitleFollower::Seek(unsigned ms) {
  {
    const std::lock_guard lock(m_lock);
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
