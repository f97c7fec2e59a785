#pragma once

#include <memory>
#include <optional>

#include "plugin/play/CItemPainter.h"
#include "plugin/play/CTrimedAVSource.h"

namespace AVBased {

struct PlayOptions {
  std::optional<bool> threads;  // decode with all processors, or with one; none: as each clip likes
  bool preview = false;         // play on without what can't be opened
};

// An item of a timeline while it plays: its clip, and what changes its pictures.
class COpenItem {
 public:
  // Throws an error that names the file. The manager must outlive the object.
  COpenItem(IAVManager& manager, const SETimeLine& timeline, const SETimeLineItem& item,
            const PlayOptions& options);

  // An item without an end of its own learns it from its clip. ms
  unsigned GetDuration() const { return item_.duration; }

  // Reads the first picture already, so that starting at the beginning takes no time.
  void Prepare();
  // Frames from that many ms into the item, which is where the timeline stands at `at`.
  // replacement: the sound of the whole timeline, or null.
  void Start(unsigned offset, int at, CReplaceAudioSource* replacement, const SoundFormat& silence);
  void Pass(int at);  // pictures that others have replaced by then are left out
  const std::shared_ptr<ITrimedAVSource>& GetFrames() { return frames_; }  // once started

  // All edits of a picture that is so many ms into the item. Valid until the next call.
  IRawVideoFrame* Draw(IRawVideoFrame* frame, int position) {
    return painter_ ? painter_->Draw(frame, position) : nullptr;
  }

  IAVSource* GetSource() { return source_.get(); }

 private:
  void OpenClip(const SETimeLine& timeline, const PlayOptions& options);
  void OpenReplacement();
  void SetImageImporterProperty();
  bool IsCutByFeatures() const { return item_.trim_start_feature != 0 || item_.trim_end_feature != 0; }

  IAVManager& manager_;
  SETimeLineItem item_;
  const SimpleEditTimeLineMode mode_;
  const bool preview_;
  Owned<IAVSource> source_, replacementSource_;
  std::optional<CReplaceAudioSource> replacement_;
  std::optional<CItemPainter> painter_;  // none: sound alone
  Owned<IRawVideoFrame> first_;          // read by Prepare
  bool used_ = false;                    // the source may stand anywhere
  int begin_ = 0;                        // of the clip, on the timeline, ms
  std::shared_ptr<ITrimedAVSource> frames_;
};

}  // namespace AVBased
