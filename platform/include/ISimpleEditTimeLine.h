#pragma once

#include "platform/ClipInfo.h"
#include "platform/IAVSource.h"

namespace AVBased {

struct ISimpleEditTimeLine;

enum SimpleEditTimeLineMode : uint32_t { tmAudioAndVideo = 0, tmVideoOnly = 1, tmAudioOnly = 2 };

inline constexpr unsigned toTheEnd = 0xFFFFFFFF;  // a trim end or an effect's duration

// Called on the thread that reads the timeline, with the reader's own copy of the timeline.
// source is null when playback leaves the item. The timeline never owns the object.
struct IOnItemChangedCallBack {
  virtual bool OnItemChanged(ISimpleEditTimeLine* timeline, int item, IAVSource* source) = 0;

 protected:
  ~IOnItemChangedCallBack() = default;
};

// One clip. Times in ms, crops and pads in pixels (their low 16 bits count).
// Filled by GetItemInfo, the texts stay the timeline's and valid until the item changes; empty ones are null.
struct SEItemInfo {
  const char* source = nullptr;           // a path or media source URL; required
  const char* source_importer = nullptr;  // null: the manager decides
  const char* replace_audio_source = nullptr;
  const char* replace_audio_importer = nullptr;
  int replace_audio_loop = 0;
  unsigned trim_start = 0, trim_end = toTheEnd;
  unsigned crop_left = 0, crop_top = 0, crop_right = 0, crop_bottom = 0;
  int trim_start_feature = 0, trim_end_feature = 0;
  unsigned pad_left = 0, pad_top = 0, pad_right = 0, pad_bottom = 0;
};

// What is known of an item's file, so that the timeline need not probe it.
struct SEItemAVInfo {
  unsigned org_duration = 0;  // ms, 0: not recorded
  unsigned org_width = 0, org_height = 0;
  unsigned org_framerate_den = 0, org_framerate_num = 0;
  unsigned org_samplerate = 0, org_channels = 0;
  int org_aspect = 0;  // as StreamInfo::pixelAspect
};

inline constexpr const char* ISimpleEditTimeLineName = "ISimpleEditTimeLine";

// The timeline of the importer "Tesselin", got from it with GetInterface and living as long as it.
// Used by one thread at a time. A failure changes nothing and leaves its reason as last exception.
// An index below 0 appends; a position beyond a list's end appends.
// keys and values are parallel; the first null key ends them. Both may be null.
struct ISimpleEditTimeLine {
  virtual bool LoadFromFile(const char* path) = 0;
  virtual bool SaveToFile(const char* path) = 0;
  virtual bool SetTimeLineMode(SimpleEditTimeLineMode mode) = 0;
  virtual SimpleEditTimeLineMode GetTimeLineMode() = 0;
  virtual bool SetVideoOutputParam(unsigned width, unsigned height,
                                   PixelFormat format) = 0;  // 0, 0, pfNone: the items'
  virtual bool GetVideoOutputParam(unsigned* width, unsigned* height, PixelFormat* format, double* fps) = 0;
  virtual bool SetFrameRate(double fps) = 0;
  virtual bool SetAudioOutputParam(unsigned sampleRate, unsigned channels, bool littleEndian,
                                   KavroSampleFormat format) = 0;
  virtual bool GetAudioOutputParam(unsigned* sampleRate, unsigned* channels, bool* littleEndian,
                                   KavroSampleFormat* format) = 0;
  virtual void SetTimeLineReplaceAudio(const char* source, const char* importer, bool loop) = 0;
  virtual int GetItemCount() = 0;
  virtual int InsertItem(int index, const char* source, const char* importer, unsigned trimStart,
                         unsigned trimEnd, int trimStartFeature,
                         int trimEndFeature) = 0;  // the item's index, -1 on failure
  virtual int InsertItem2(int index, SEItemInfo* info) = 0;
  virtual bool SetItemAudioReplaceSource(int item, const char* source, const char* importer, bool loop) = 0;
  virtual bool SetItemTrim(int item, unsigned trimStart, unsigned trimEnd, int trimStartFeature,
                           int trimEndFeature) = 0;
  virtual bool SetItemCrop(int item, unsigned left, unsigned top, unsigned right, unsigned bottom) = 0;
  virtual bool GetItemInfo(int item, SEItemInfo* info) = 0;
  virtual bool RemoveItem(int item) = 0;
  virtual void ClearItems() = 0;
  virtual bool SetItemSoundScale(int item, double scale) = 0;
  virtual double GetItemSoundScale(int item) = 0;
  virtual bool SetItemDeinterlace(int item, int value) = 0;
  virtual int GetItemDeinterlace(int item) = 0;
  virtual int GetItemVideoEffectsCount(int item) = 0;
  virtual int InsertItemVideoEffect(int item, unsigned pos, const char* name, const char** keys,
                                    const char** values) = 0;
  virtual bool RemoveItemVideoEffect(int item, unsigned effect) = 0;
  virtual int GetItemWaterMarksCount(int item) = 0;
  virtual int InsertItemWaterMark(int item, unsigned pos, const char* source, const char* text,
                                  const tagClipInfo* clip) = 0;
  virtual bool RemoveItemWaterMark(int item, unsigned watermark) = 0;
  virtual int GetItemWaterMarkVideoEffectsCount(int item, unsigned watermark) = 0;
  virtual int InsertItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned pos, unsigned start,
                                             unsigned duration, const char* name, const char** keys,
                                             const char** values) = 0;
  virtual bool RemoveItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned effect) = 0;
  virtual bool SetItemSoundFade(int item, unsigned fadeIn, unsigned fadeOut) = 0;
  virtual bool GetItemSoundFade(int item, unsigned* fadeIn, unsigned* fadeOut) = 0;
  virtual int InsertItemVideoEffect2(int item, unsigned pos, unsigned start, unsigned duration,
                                     const char* name, const char** keys, const char** values) = 0;
  virtual bool TellMeItemAVInfo(int item, const SEItemAVInfo* info) = 0;
  virtual void SetOnItemChangedCallBack(IOnItemChangedCallBack* callback) = 0;
  virtual bool SetItemPan(int item, unsigned left, unsigned top, unsigned right, unsigned bottom) = 0;
  virtual bool SetItemReplaceAudioTrimStartEnd(int item, int start, int end) = 0;

 protected:
  ~ISimpleEditTimeLine() = default;
};

}  // namespace AVBased
