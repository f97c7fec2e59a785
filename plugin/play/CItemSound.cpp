/*
 * Applies an item's fade-in, fade-out and loudness to its sound frames in place, in that order.
 * Start must come before Process and drops the fades of the item before; the item is only pointed
 * to, so it must outlive its frames.
 */
#include "plugin/play/CItemSound.h"

#include <algorithm>

namespace AVBased {

void CItemSound::Start(const SETimeLineItem& item, int itemStart) {
  item_ = &item;
  itemStart_ = itemStart;
  fadeIn_.reset();
  fadeOut_.reset();
}

void CItemSound::Process(IRawAudioFrame* frame) {
  const int time = static_cast<int>(frame->GetTimeStamp() / audioTicksPerMs) - itemStart_;
  const int fadeIn = static_cast<int>(item_->audio_fadein), fadeOut = static_cast<int>(item_->audio_fadeout);
  if (fadeIn > 0 && time < fadeIn && !fadeIn_)
    fadeIn_.emplace(item_->audio_fadein, std::clamp(double(time) / fadeIn, 0.0, 1.0), 1.0);
  // Dropped only after fadeIn has passed, or the next frame would begin the fade anew.
  if (fadeIn_ && !fadeIn_->Fade(frame) && time >= fadeIn) fadeIn_.reset();

  const int left = static_cast<int>(item_->duration) - time;
  // Entered 400 ms before the end of a 1000 ms fade, it runs from 0.4 to 0 over those 400.
  if (fadeOut > 0 && left <= fadeOut && !fadeOut_)
    fadeOut_.emplace(static_cast<unsigned>(std::max(left, 0)), std::clamp(double(left) / fadeOut, 0.0, 1.0),
                     0.0);
  if (fadeOut_) fadeOut_->Fade(frame);

  if (item_->sound_scale != 1.0)
    ProcessAudioFade(frame, item_->sound_scale, 0, static_cast<int>(frame->GetSamplesCount()));
}

}  // namespace AVBased
