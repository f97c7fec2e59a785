#pragma once

#include <future>
#include <memory>
#include <optional>

#include "platform/FrameHelpers.h"
#include "platform/Owned.h"
#include "plugin/edit/CSimpleEditTimeLine.h"
#include "plugin/play/CFrameSlots.h"
#include "plugin/play/CItemSound.h"
#include "plugin/play/COpenItem.h"

namespace AVBased {

// Plays a timeline as one film: its items one after another with all their edits, at the timeline's rate.
// An item or a replacement sound that can't be opened or read ends a read with its reason, and every further
// one until a Seek. Only a player (spDesireFromPlayer) is led past the item, and hears silence for the sound.
class CSimpleEditAVSource final : public IAVSource, public IAVSourcePropertySet {
 public:
  // Plays a copy of the timeline; the manager must outlive the source.
  CSimpleEditAVSource(IAVManager* manager, const CSimpleEditTimeLine& timeline, bool threads);

  void* GetInterface(const char* name) override;  // "IAVSourceSetProperty"
  int Seek(unsigned ms) override;
  int NextFrame() override { return 1; }
  int PreFrame() override { return 0; }
  int GetDuration() override { return duration_; }
  int GetCurTime() override { return time_; }
  int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) override;
  int Eof() override { return over_; }
  void Free() override { delete this; }
  void HasAV(bool* video, bool* audio) override;
  int SetProperty(T_AVSourcePropertyID id, int value) override;

  // Expires with the source.
  std::weak_ptr<CSimpleEditAVSource> Watch() const { return self_; }

 private:
  ~CSimpleEditAVSource() = default;

  void OpenReplacement();
  bool EnterItem();  // false: there is none left
  std::unique_ptr<COpenItem> Open(int index) const;
  void PrepareNext();  // opens it while this one still plays
  void LeaveItem();
  void TellLeft();
  bool Tell(IAVSource* source);  // false: the listener refuses the item
  bool ReadItem(IRawAudioFrame** audio, IRawVideoFrame** video, DesireType want);  // false: it is over
  IRawVideoFrame* Finish(IRawVideoFrame* frame);                                   // null: not to be shown
  IRawAudioFrame* Finish(IRawAudioFrame* frame);

  const std::shared_ptr<CSimpleEditAVSource> self_{this, [](auto*) {}};
  IAVManager* manager_;
  CSimpleEditTimeLine timeline_;
  const int duration_;
  PlayOptions options_;

  // The item that plays or comes next, from where in it, and the timeline's time there. ms
  int index_ = 0;
  unsigned offset_ = 0;
  int at_ = 0;
  std::unique_ptr<COpenItem> item_;  // null: it still has to be opened
  bool started_ = false;             // item_ stands where it should
  bool entered_ = false;             // as far as the listener knows

  int position_ = 0;  // of the latest picture in its item, ms
  int time_ = 0, flags_ = -1;
  bool over_ = false;
  std::optional<int> passed_;  // what the item is to be told
  CFrameSlots slots_;
  CItemSound sound_;
  SoundFormat silence_;
  Owned<IAudioResampler> resampler_;
  std::optional<CReplaceAudioSource> replacement_;  // of the whole timeline's sound
  bool replacementOpened_ = false;

  int preparedIndex_ = -1;
  std::future<std::unique_ptr<COpenItem>> prepared_;  // the last member: it uses the others until it is done
};

}  // namespace AVBased
