/*
 * Keeps at most one item of the timeline open, reads frames from it until it runs dry, and moves
 * on to the next. The constructor first shifts the items' trims, then opens the first. From there
 * ReadFrame drives everything: it opens an item when none is open, moves each frame from the
 * item's time to the timeline's, and passes raw pictures through their stream's slots. The codec
 * and audio queries ask whichever item is open at that moment.
 */
#include "plugin/play/CSimpleEditAVSource2.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "avsrcutils/CopyStart.h"
#include "avsrcutils/MultiUtils.h"
#include "avsrcutils/SourceHelpers.h"

namespace AVBased {

namespace {

// These sources open each other without the manager, which would notice a timeline that contains itself.
class CLevel {
 public:
  CLevel() {
    // Thrown before the count goes up, because no destructor runs for an object whose constructor
    // throws. Sixteen levels may be alive at once on a thread; the next one is refused.
    if (depth_ == deepest) Throw(e_General, "Timelines are nested too deeply, or one contains itself");
    ++depth_;
  }
  ~CLevel() { --depth_; }

 private:
  static constexpr int deepest = 16;
  static inline thread_local int depth_ = 0;
};

}  // namespace

CSimpleEditAVSource2::CSimpleEditAVSource2(IAVManager* manager, const CSimpleEditTimeLine& timeline, unsigned,
                                           SMItemInfo*, unsigned)
    : manager_(manager), timeline_(timeline), current_(timeline_.items.begin()) {
  const CLevel level;
  BeginWithKeyPictures();
  PrepareCurrentItem();
}

void CSimpleEditAVSource2::BeginWithKeyPictures() {
  SEItemInfo info;
  int index = 0;
  for (SETimeLineItem& item : timeline_.items) {
    timeline_.GetItemInfo(index++, &info);
    // A failing item doesn't keep the others from being adjusted.
    Guard([&] {
      const Owned<IAVImporter> importer =
          OpenImporter(manager_, item.source_importer, CSourceURL(item.source).GetFilePath(),
                       [](bool) { ThrowPending(""); });
      const auto timeOf = [&](unsigned ms) {
        return static_cast<unsigned>(TimeWhenCopied(manager_, importer.get(), static_cast<int>(ms)));
      };
      // Taken from the requested start, so it must come before trim_start changes. If times map to
      // themselves, a start of 5000 with a duration of 3000 ends at 8000; a copy start of 4200
      // then makes the duration 3800.
      const unsigned end = timeOf(item.trim_start + item.duration);
      if (item.trim_end != toTheEnd) item.trim_end = timeOf(item.trim_end);
      item.trim_start = timeOf(static_cast<unsigned>(FindCopyStart(importer.get(), info)));
      item.duration = end - item.trim_start;
    });
  }
  GetKavroException()->Clear();  // who reads such an item learns why it can't be opened
}

void CSimpleEditAVSource2::PrepareCurrentItem() {
  // Set before the throw, so that later reads return 0 at once. When opening fails instead,
  // current_ stays put and the next read tries the same item again.
  over_ = current_ == timeline_.items.end();
  if (over_) Throw(e_EndOfTimeline, "End of timeline");
  item_.emplace(*manager_, *current_, timeline_.mode, at_ > 0);
}

int CSimpleEditAVSource2::ReadFrame(FrameInfo* frame, DesireType want, int option) {
  return Guard(0, [&] {
    NotNull(frame);
    if (over_) return 0;
    const CLevel level;
    for (;;) {
      if (!item_) PrepareCurrentItem();
      if (!item_->Read(*frame, want, option)) {
        // The length has to be added before the item is destroyed. Items of 4000 and 2500 ms put
        // the third at 6500.
        at_ += item_->GetLength();
        item_.reset();
        ++current_;
        continue;
      }
      frame->flags = -1;
      MoveFrame(*frame, at_);
      if (frame->compressed || frame->type != stVideo) return 1;
      // Slots are made at a stream's first raw picture and kept across items. A picture that they
      // refuse is dropped, and the loop reads on.
      CFrameSlots& slots = slots_.try_emplace(frame->stream, timeline_.GetFrameRate()).first->second;
      if (slots.Place(static_cast<IRawVideoFrame*>(frame->frame))) return 1;
    }
  });
}

const void* CSimpleEditAVSource2::GetCodecExtraData(int id, unsigned* size) {
  if (size) *size = 0;
  return item_ ? item_->GetSource().GetCodecExtraData(id, size) : nullptr;
}

const void* CSimpleEditAVSource2::GetCodecExtraDataByIndex(int index, unsigned* size) {
  if (size) *size = 0;
  return item_ ? item_->GetSource().GetCodecExtraDataByIndex(index, size) : nullptr;
}

bool CSimpleEditAVSource2::GetAudioFrameInfo(int id, AudioFrameInfo* info) {
  return Guard(false,
               [&] { return NotNull(info) && item_ && item_->GetSource().GetAudioFrameInfo(id, info); });
}

bool CSimpleEditAVSource2::GetAudioFrameInfoByIndex(int index, AudioFrameInfo* info) {
  return Guard(false, [&] {
    return NotNull(info) && item_ && item_->GetSource().GetAudioFrameInfoByIndex(index, info);
  });
}

}  // namespace AVBased
