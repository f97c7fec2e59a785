/*
 * Chains the items of a timeline into one source with continuous time. ReadFrame enters the item
 * at index_, reads from it and goes on to the next when it is over, while Seek only sets index_,
 * offset_ and at_ and leaves the opening to the next read. Pictures and sound each pass through a
 * Finish that places, draws, fades or converts them. For a player, a second thread opens the next
 * item ahead of the cut, and items that fail are recorded and passed over instead of ending the
 * read.
 */
#include "plugin/play/CSimpleEditAVSource.h"

#include <string_view>
#include <utility>

#include "KavroBased/service/Guard.h"
#include "plugin/edit/MediaFacts.h"
#include "plugin/play/Opening.h"

namespace AVBased {

namespace {

// The sound that the timeline says it has.
SoundFormat FormatOf(const SETimeLine& timeline) {
  // The first sound stream decides; without one the default format stands.
  for (const StreamInfo& stream : DescribeStreams(timeline))
    if (stream.type == stAudio)
      return {static_cast<unsigned>(stream.sampleRate), static_cast<unsigned>(stream.channels)};
  return {};
}

}  // namespace

CSimpleEditAVSource::CSimpleEditAVSource(IAVManager* manager, const CSimpleEditTimeLine& timeline,
                                         bool threads)
    : manager_(manager),
      timeline_(timeline),
      duration_(timeline.GetDuration()),
      slots_(timeline.GetFrameRate()),
      silence_(FormatOf(timeline)) {
  if (threads) options_.threads = true;
  // Converts only if the timeline names rate, channels and sample format; otherwise the sound
  // keeps the format it comes in.
  if (timeline.samplerate != 0 && timeline.channels != 0 && timeline.sampleformat != sfNone) {
    resampler_.reset(CreateAudioResampler(timeline.sampleformat, timeline.samplerate, timeline.channels, 0, 1,
                                          timeline.little_endian, 3));
    if (!resampler_) ThrowPending("The sound can't be converted");
  }
}

void* CSimpleEditAVSource::GetInterface(const char* name) {
  return Guard<void*>(nullptr, [&]() -> void* {
    const bool known = std::string_view(NotNull(name)) == "IAVSourceSetProperty";
    return known ? static_cast<IAVSourcePropertySet*>(this) : nullptr;
  });
}

int CSimpleEditAVSource::SetProperty(T_AVSourcePropertyID id, int value) {
  return Guard(0, [&] {
    // Options take effect for items opened afterwards; one that is already open keeps those it was
    // made with.
    if (id == spDesireFromPlayer)
      options_.preview = value != 0;
    else if (id == spMultiThreadedDecoding)
      options_.threads = value != 0;
    else if (id == spPassed)
      passed_ = value;
    else
      Throw(e_General, "not expected prop id : " + std::to_string(id));
    return 1;
  });
}

void CSimpleEditAVSource::HasAV(bool* video, bool* audio) {
  if (video) *video = timeline_.mode != tmAudioOnly;
  if (audio) *audio = timeline_.mode != tmVideoOnly;
}

int CSimpleEditAVSource::Seek(unsigned ms) {
  return Guard(0, [&] {
    // Where one item ends the next one plays; who goes to the very end still sees the last picture.
    int index = 0;
    unsigned offset = ms;
    bool toEnd = false;
    // With items of 4000 and 3000 ms, 4000 leads to the second item at 0, and 7000 to its last
    // millisecond, 2999. Anything later runs past the list, and the next read finds the end.
    for (const SETimeLineItem& item : timeline_.items) {
      // Must agree with EnterItem, which skips failed items for a player.
      const unsigned length = item.failed ? 0 : item.duration;
      toEnd = index + 1 == timeline_.GetItemCount() && offset == length && length > 0;
      if (toEnd) --offset;
      if (offset == 0 || offset < length) break;
      offset -= length;
      ++index;
    }
    // A seek within the same item keeps it open, and the next read merely starts it again.
    if (index != index_) LeaveItem();
    // Must come before index_ changes, because the listener is told the index of the item being
    // left.
    TellLeft();  // also of an item that stays open
    index_ = index;
    offset_ = offset;
    time_ = at_ = static_cast<int>(ms);
    over_ = started_ = false;
    flags_ = -1;
    passed_.reset();
    slots_.Seek(at_, toEnd);
    if (replacement_) replacement_->Seek(ms);
    return 1;
  });
}

int CSimpleEditAVSource::ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags,
                                   DesireType want) {
  return Guard(0, [&] {
    *NotNull(audio) = nullptr;
    *NotNull(video) = nullptr;
    if (over_) return 0;
    for (;;) {
      // The end throws once and sets over_; later reads return 0 until a Seek.
      if (!started_ && !EnterItem()) {
        over_ = true;
        Throw(e_EndOfTimeline, "End of timeline");
      }
      // Reported before the bits are cleared below, so the first picture and the first sound after
      // a seek still carry theirs.
      if (flags) *flags = flags_;
      // Handed on once and then forgotten.
      if (passed_) item_->Pass(*std::exchange(passed_, {}) - slots_.GetLength());
      PrepareNext();
      if (!ReadItem(audio, video, want)) {
        // The next item begins where this one's frames stopped, not where its duration says. It
        // has to be read before LeaveItem drops the item.
        at_ = item_->GetFrames()->GetLastTimeStamp();
        LeaveItem();
        ++index_;
        offset_ = 0;
        continue;
      }
      if (*video) {
        // The low 16 bits belong to pictures and the high 16 to sound, each cleared after the
        // first of its kind.
        flags_ &= ~0xFFFF;
        *video = Finish(*video);
      }
      if (*audio) {
        flags_ &= 0xFFFF;
        *audio = Finish(*audio);
      }
      // If the picture got no slot and no sound came with it, the loop reads on.
      if (*audio || *video) return 1;
    }
  });
}

// Not before the first item: only then it is known whether a player reads, which goes on in silence.
void CSimpleEditAVSource::OpenReplacement() {
  if (replacementOpened_) return;
  if (timeline_.mode == tmAudioAndVideo && !timeline_.replace_audio_source.empty()) {
    timeline_.LoadGlobalReplaceSource();
    if (IAVSource* sound = timeline_.replace_audio_av_source.get()) {
      replacement_.emplace(!options_.preview).SetSource(sound, timeline_.replace_audio_loop, 0, -1, 0, true);
      if (at_ != 0) replacement_->Seek(static_cast<unsigned>(at_));
    } else if (!options_.preview) {
      ThrowAbout(timeline_.replace_audio_source, "Can't create IAVSource from file");
    }
  }
  // Set last, so that a failed opening is tried again on the next read.
  replacementOpened_ = true;
}

bool CSimpleEditAVSource::EnterItem() {
  OpenReplacement();
  // Passing over an item also clears the offset, which was meant for that item alone.
  for (; index_ < timeline_.GetItemCount(); ++index_, offset_ = 0) {
    SETimeLineItem& item = *std::next(timeline_.items.begin(), index_);
    if (options_.preview && item.failed) continue;
    try {
      if (!item_) {
        // Waits if the other thread is still at work, and rethrows here what went wrong there.
        item_ = prepared_.valid() && preparedIndex_ == index_ ? prepared_.get() : Open(index_);
        // The timeline learns the real length, which Seek adds up later.
        item.duration = item_->GetDuration();
      }
      // Of a clip that was trimmed to nothing, even one picture is one that was cut away.
      const bool empty = item.duration == 0 && duration_ > 0 && item.source_importer != "ImageImporter";
      // Set before the listener is asked: one that refuses the item has heard of it, and LeaveItem
      // must tell it that the item is gone.
      entered_ = !empty;
      if (empty || !Tell(item_->GetSource())) {
        LeaveItem();
        continue;
      }
      item_->Start(offset_, at_, replacement_ ? &*replacement_ : nullptr, silence_);
    } catch (...) {
      LeaveItem();
      if (!options_.preview) throw;
      RecordCurrentException();
      // From now on a player skips this item, and Seek gives it no length.
      item.failed = true;
      continue;
    }
    item.trimmed_source = item_->GetFrames();
    // The item's beginning on the timeline: at 12000 with an offset of 2000 it is 10000.
    sound_.Start(item, at_ - static_cast<int>(offset_));
    started_ = true;
    return true;
  }
  return false;
}

// Also runs on the thread that PrepareNext starts, so it must change no member.
std::unique_ptr<COpenItem> CSimpleEditAVSource::Open(int index) const {
  return std::make_unique<COpenItem>(*manager_, timeline_, *std::next(timeline_.items.begin(), index),
                                     options_);
}

// A player would have to wait at every cut.
void CSimpleEditAVSource::PrepareNext() {
  constexpr int aheadMs = 2000;
  // An item that starts at 10000 and lasts 5000 has the next one opened once time_ reaches 13000.
  const int next = index_ + 1, start = at_ - static_cast<int>(offset_),
            end = start + static_cast<int>(item_->GetDuration());
  if (!options_.preview || next == timeline_.GetItemCount() || time_ + aheadMs < end) return;
  if (prepared_.valid() && preparedIndex_ == next) return;
  preparedIndex_ = next;
  // Replacing a future from std::async waits for its thread, so an item prepared for another index
  // is finished before it is dropped.
  prepared_ = std::async(std::launch::async, [this, next] {
    std::unique_ptr<COpenItem> item = Open(next);
    item->Prepare();
    return item;
  });
}

void CSimpleEditAVSource::LeaveItem() {
  if (!item_) return;
  // The listener hears of it while the item and its source still exist.
  TellLeft();
  item_.reset();
  started_ = false;
}

void CSimpleEditAVSource::TellLeft() {
  // Clearing the flag in the same step keeps one entry from being reported as left twice.
  if (std::exchange(entered_, false)) Tell(nullptr);
}

bool CSimpleEditAVSource::Tell(IAVSource* source) {
  IOnItemChangedCallBack* callback = timeline_.GetCallBack();
  return !callback || callback->OnItemChanged(&timeline_, index_, source);
}

bool CSimpleEditAVSource::ReadItem(IRawAudioFrame** audio, IRawVideoFrame** video, DesireType want) {
  try {
    return item_->GetFrames()->GetFrame(video, audio, &position_, nullptr, want);
  } catch (...) {
    // For a player a failed read simply ends the item; unlike a failed opening, it doesn't mark it
    // as failed.
    if (!options_.preview) throw;
    RecordCurrentException();
    return false;
  }
}

IRawVideoFrame* CSimpleEditAVSource::Finish(IRawVideoFrame* frame) {
  if (!slots_.Place(frame)) return nullptr;
  // Taken after Place, which may have changed the stamp.
  time_ = frame->GetTimeStamp();
  // The edits go by position_, the place in the item that ReadItem stored with this picture.
  return item_->Draw(frame, position_);
}

IRawAudioFrame* CSimpleEditAVSource::Finish(IRawAudioFrame* frame) {
  // Fades come before the conversion, which may hand back another frame in another format.
  sound_.Process(frame);
  if (resampler_) frame = resampler_->Process(frame);
  if (!frame) ThrowPending("The sound can't be converted");
  // Where there are pictures they alone move the current time; sound does so only when it plays by
  // itself.
  if (timeline_.mode == tmAudioOnly) time_ = static_cast<int>(frame->GetTimeStamp() / audioTicksPerMs);
  return frame;
}

}  // namespace AVBased
