#pragma once

#include <map>
#include <optional>

#include "plugin/edit/CSimpleEditTimeLine.h"
#include "plugin/play/CFrameSlots.h"
#include "plugin/play/CMultiItem.h"

namespace AVBased {

// Plays a timeline with several streams at once, decoded or as packets: those that each item's URL lists.
// Pictures get their edits, sound stays as it is, and there is no seeking. An item that can't be opened or
// read ends a read with its reason.
class CSimpleEditAVSource2 final : public IAVSource2 {
 public:
  // Plays a copy of the timeline; the manager must outlive the source. Opens the first item, and throws when
  // that fails or there is none. Since the items have their own lists, the last three say nothing.
  CSimpleEditAVSource2(IAVManager* manager, const CSimpleEditTimeLine& timeline, unsigned movie,
                       SMItemInfo* items, unsigned count);

  void* GetInterface(const char*) override { return nullptr; }
  int Seek(unsigned) override { return 0; }
  int NextFrame() override { return 0; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return timeline_.GetDuration(); }
  int GetCurTime() override { return 0; }
  int ReadFrame(FrameInfo* frame, DesireType want, int option) override;
  int Eof() override { return over_; }
  void Free() override { delete this; }
  void HasAV(bool*, bool*) override {}

  // Of the item that plays.
  const void* GetCodecExtraData(int id, unsigned* size) override;
  const void* GetCodecExtraDataByIndex(int index, unsigned* size) override;
  bool GetAudioFrameInfo(int id, AudioFrameInfo* info) override;
  bool GetAudioFrameInfoByIndex(int index, AudioFrameInfo* info) override;

 private:
  ~CSimpleEditAVSource2() = default;

  void BeginWithKeyPictures();  // each item whose pictures are copied
  void PrepareCurrentItem();    // throws e_EndOfTimeline when there is none left

  IAVManager* manager_;
  CSimpleEditTimeLine timeline_;
  std::list<SETimeLineItem>::const_iterator current_;
  std::optional<CMultiItem> item_;  // none: it still has to be opened
  int at_ = 0;                      // its place on the timeline, ms
  bool over_ = false;
  std::map<int, CFrameSlots> slots_;  // of each stream of pictures
};

}  // namespace AVBased
