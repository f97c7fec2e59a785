#pragma once

#include <list>
#include <map>
#include <memory>
#include <string>

#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

namespace AVBased {

struct ITrimedAVSource;

// A pointer to what is open while a timeline plays. Copies of the timeline start without it.
template <class Pointer>
struct Working : Pointer {
  Working() = default;
  Working(const Working&) : Pointer() {}
  Working& operator=(const Working&) {
    this->reset();
    return *this;
  }
  using Pointer::operator=;
};

// What a timeline holds, as plain values: copying one copies everything. Times in ms, sizes in pixels.

struct tagEffectNode {
  std::string name;  // of the manager's video filter
  unsigned start = 0, duration = toTheEnd;
  std::map<std::string, std::string> params;
};

using tagWaterMarkEffectNode = tagEffectNode;

struct tagWaterMarkNode {
  std::string source;
  std::string text;  // for sources that draw texts
  tagClipInfo clip;
  std::list<tagWaterMarkEffectNode> video_effects;
};

struct SETimeLineItem {
  std::string source, source_importer;  // no importer named: the manager decides
  std::string replace_audio_source, replace_audio_importer;
  bool replace_audio_loop = false;
  int replace_audio_trim_start = 0, replace_audio_trim_end = -1;
  int deinterlace = 0;
  double sound_scale = 1.0;
  unsigned audio_fadein = 0, audio_fadeout = 0;
  uint16_t pad_left = 0, pad_top = 0, pad_right = 0, pad_bottom = 0;
  uint16_t crop_left = 0, crop_top = 0, crop_right = 0, crop_bottom = 0;
  unsigned trim_start = 0, trim_end = toTheEnd;
  int trim_start_feature = 0, trim_end_feature = 0;
  SEItemAVInfo av_info;  // as the timeline's maker told it
  std::list<tagEffectNode> video_effects;
  std::list<tagWaterMarkNode> watermarks;

  // Found out when the timeline is read, never stored.
  SEItemAVInfo media;     // av_info, or what the file itself says
  unsigned duration = 0;  // on the timeline
  bool failed = false;    // its file can't be opened: it has no duration
  Working<std::weak_ptr<ITrimedAVSource>> trimmed_source;
};

struct SETimeLine {
  int GetDuration() const;
  double GetFrameRate() const;  // fps, or 0 when a file brought one that no timeline can have

  // These two pass over failed items. Null: there is none, and index, which may be null, stays untouched.
  // Where two items meet it is the earlier one. position: the time in its file.
  SETimeLineItem* GetItemFromTime(int* index, unsigned time, int* position);
  SETimeLineItem* GetNextItem(SETimeLineItem* item, int* index);

  // Of the first item that has pictures, or sound; all 0 without items. framerate: the numerator in the high
  // half, the denominator in the low one.
  void GetFirstVideoInfo(unsigned* width, unsigned* height, unsigned long long* framerate,
                         unsigned* aspect) const;
  void GetFirstAudioInfo(unsigned* samplerate, unsigned* channels) const;

  std::list<SETimeLineItem> items;  // a list, because texts of items are lent out
  uint16_t width = 0, height = 0;   // 0, no format, no rate: the items' own
  PixelFormat pix_fmt = pfNone;
  double fps = 0.0;
  uint16_t channels = 0, samplerate = 0;
  KavroSampleFormat sampleformat = sfNone;
  bool little_endian = true;
  std::string replace_audio_source, replace_audio_importer;  // instead of the sound of all items
  Working<Owned<IAVSource>> replace_audio_av_source;
  bool replace_audio_loop = false;
  SimpleEditTimeLineMode mode = tmAudioAndVideo;
};

}  // namespace AVBased
