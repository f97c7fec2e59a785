#pragma once

#include <map>
#include <mutex>

#include "platform/IAVSource.h"

class CRZTitleItem;
struct IRZDataItem;

// A title knows which of its children is being read, and players read ahead. This stands between the two and
// remembers when each child begins, so that every picture and sound gets the edits of its own film.
class CTitleFollower final : public AVBased::IAVSource {
 public:
  struct Place {
    IRZDataItem* item;
    int position, left;  // ms into the item as it is trimmed, and until the next one, as far as that is known
  };

  CTitleFollower(CRZTitleItem* title, AVBased::IAVSource* source);

  Place Find(int ms) const;  // any thread
  void Rewind();             // once nobody reads: the title answers for its first child again

  void* GetInterface(const char* name) override { return m_source->GetInterface(name); }
  int Seek(unsigned ms) override;
  int NextFrame() override { return m_source->NextFrame(); }
  int PreFrame() override { return m_source->PreFrame(); }
  int GetDuration() override { return m_source->GetDuration(); }
  int GetCurTime() override { return m_source->GetCurTime(); }
  int ReadFrame(AVBased::IRawAudioFrame** audio, AVBased::IRawVideoFrame** video, int* flags,
                AVBased::DesireType want) override;
  int Eof() override { return m_source->Eof(); }
  void Free() override { delete this; }  // the source stays the title's
  void HasAV(bool* video, bool* audio) override { m_source->HasAV(video, audio); }

 private:
  ~CTitleFollower() = default;

  CRZTitleItem* const m_title;
  AVBased::IAVSource* const m_source;
  std::map<IRZDataItem*, int> m_places;  // where in the title each child begins, ms
  mutable std::mutex m_lock;
  std::map<int, IRZDataItem*> m_starts;  // what was read from when on since the last seek, ms
};
