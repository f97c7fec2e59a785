/*
 * Answers what a player asks of a timeline: how long it is, which item plays at a time, which one
 * follows, and which picture and sound format it begins with. Times are found by walking the list
 * and adding up durations, so a changed item counts at once. Failed items take no time and are
 * passed over in playing, yet the two format questions still look at them.
 */
#include "plugin/edit/SETimeLine.h"

#include <algorithm>

namespace AVBased {

int SETimeLine::GetDuration() const {
  unsigned sum = 0;
  for (const SETimeLineItem& item : items)
    if (!item.failed) sum += item.duration;
  return static_cast<int>(sum);
}

// NaN fails the comparisons and so gives 0 too.
double SETimeLine::GetFrameRate() const { return fps > 0.01 && fps <= 160.0 ? fps : 0.0; }

SETimeLineItem* SETimeLine::GetItemFromTime(int* index, unsigned time, int* position) {
  *position = 0;
  int at = -1;
  // With items of 1000 and 500 ms, time 1000 is still the end of the first, and 1200 gives the
  // second at its trim_start + 200. The index counts failed items as well.
  for (SETimeLineItem& item : items) {
    ++at;
    if (item.failed) continue;
    if (time <= item.duration) {
      *position = static_cast<int>(item.trim_start + time);
      if (index) *index = at;
      return &item;
    }
    time -= item.duration;
  }
  return nullptr;
}

SETimeLineItem* SETimeLine::GetNextItem(SETimeLineItem* item, int* index) {
  // Compares addresses, so a copy of an item isn't found.
  const auto given = std::ranges::find_if(items, [&](const SETimeLineItem& one) { return &one == item; });
  if (given == items.end()) return nullptr;
  const auto next = std::ranges::find(std::next(given), items.end(), false, &SETimeLineItem::failed);
  if (next == items.end()) return nullptr;
  if (index) *index = static_cast<int>(std::distance(items.begin(), next));
  return &*next;
}

void SETimeLine::GetFirstVideoInfo(unsigned* firstWidth, unsigned* firstHeight, unsigned long long* framerate,
                                   unsigned* aspect) const {
  *framerate = *firstWidth = *firstHeight = *aspect = 0;
  if (items.empty()) return;
  const auto found = std::ranges::find_if(items, [](const SETimeLineItem& item) {
    return item.media.org_width != 0 && item.media.org_height != 0;
  });
  const SETimeLineItem& item = found == items.end() ? items.back() : *found;
  const SEItemAVInfo& media = item.media;
  const int across =
      static_cast<int>(media.org_width) + item.pad_left + item.pad_right - item.crop_left - item.crop_right;
  const int down =
      static_cast<int>(media.org_height) + item.pad_top + item.pad_bottom - item.crop_top - item.crop_bottom;
  // Where crops leave nothing, 640x480 at 30/1 stands in. The numerator is widened by 1ULL first,
  // since 32 bits can't be shifted by 32.
  const bool known = across > 0 && down > 0;
  *firstWidth = known ? static_cast<unsigned>(across) : 640;
  *firstHeight = known ? static_cast<unsigned>(down) : 480;
  *framerate = known ? 1ULL * media.org_framerate_num << 32 | media.org_framerate_den : 30ULL << 32 | 1;
  *aspect = static_cast<unsigned>(media.org_aspect);
}

void SETimeLine::GetFirstAudioInfo(unsigned* firstRate, unsigned* firstChannels) const {
  const auto found = std::ranges::find_if(items, [](const SETimeLineItem& item) {
    return item.media.org_channels != 0 && item.media.org_samplerate != 0;
  });
  *firstRate = found != items.end() ? found->media.org_samplerate : items.empty() ? 0 : 44100;
  *firstChannels = found != items.end() ? found->media.org_channels : items.empty() ? 0 : 2;
}

}  // namespace AVBased
