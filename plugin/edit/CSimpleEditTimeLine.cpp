/*
 * Edits the timeline, loads and saves it, and answers questions about it. Most methods run in
 * Guard, which turns a thrown error into the value given to it, such as false, -1 or 0. Indexes go
 * through At, RemoveAt and InsertAt; Item and WaterMark build on At, and Edit joins Item with
 * Guard for simple changes. Setters store values and names without opening media; that is left to
 * ReloadAVInfo, LoadGlobalReplaceSource and LoadFromFile.
 */
#include "plugin/edit/CSimpleEditTimeLine.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "plugin/edit/CLoading.h"
#include "plugin/edit/MediaFacts.h"
#include "plugin/edit/QvlFile.h"
#include "plugin/play/ITrimedAVSource.h"

namespace AVBased {

namespace {

// Null can't go into a std::string, so it is kept as an empty one; TextOrNull turns that back into
// null.
std::string Text(const char* text) { return text ? text : ""; }
// The pointer belongs to the string and holds until that is changed or destroyed.
const char* TextOrNull(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

// Lets a caller pass null for a value it doesn't want.
template <class T, class U>
void Tell(T* to, U value) {
  if (to) *to = value;
}

template <class T>
T& At(std::list<T>& list, size_t index, const char* error) {
  // One test covers both ends: a negative int turned into size_t is huge and fails as well.
  if (index >= list.size()) Throw(e_BadIndex, error);
  return *std::next(list.begin(), index);
}

template <class T>
void RemoveAt(std::list<T>& list, size_t index, const char* error) {
  if (index >= list.size()) Throw(e_BadIndex, error);
  list.erase(std::next(list.begin(), index));
}

// A position beyond the end appends. Returns the position used.
template <class T>
int InsertAt(std::list<T>& list, size_t pos, T value) {
  // With three entries, a position of 10 becomes 3, which is the end.
  pos = std::min(pos, list.size());
  list.insert(std::next(list.begin(), pos), std::move(value));
  return static_cast<int>(pos);
}

// Keys and values run in parallel, and a null key ends both. A null value counts as empty; if
// either array is missing, the effect has no parameters.
tagEffectNode Effect(const char* name, unsigned start, unsigned duration, const char** keys,
                     const char** values) {
  tagEffectNode effect{NotNull(name), start, duration, {}};
  if (keys && values)
    for (int i = 0; keys[i]; ++i) effect.params.emplace(keys[i], Text(values[i]));
  return effect;
}

}  // namespace

// Throws for a bad index, so callers in this class use it within Guard.
SETimeLineItem& CSimpleEditTimeLine::Item(int index) {
  return At(items, static_cast<size_t>(index), "Bad item index");
}

tagWaterMarkNode& CSimpleEditTimeLine::WaterMark(int item, unsigned watermark) {
  return At(Item(item).watermarks, watermark, "Bad item watermark index");
}

// Runs the change on the item and returns true, or returns false without running it when the index
// is bad.
template <class F>
bool CSimpleEditTimeLine::Edit(int item, F change) {
  return Guard(false, [&] {
    change(Item(item));
    return true;
  });
}

// Without the namespace, the name would find this method itself.
void CSimpleEditTimeLine::ReloadAVInfo() { AVBased::ReloadAVInfo(*this, *manager_); }

void CSimpleEditTimeLine::GetMovieInfo(MovieInfo* info) {
  // Kept in a member because the info points into it: the stream list is good until the next call
  // replaces it.
  streams_ = DescribeStreams(*this);
  *NotNull(info) = {0, static_cast<unsigned>(streams_.size()), streams_.data(), "qvl"};
}

void CSimpleEditTimeLine::LoadGlobalReplaceSource() {
  // Dropped first, so that a sound that fails to open leaves none rather than the former one.
  replace_audio_av_source.reset();
  if (replace_audio_source.empty()) return;
  Guard(
      [&] { replace_audio_av_source = OpenSound(*manager_, replace_audio_source, replace_audio_importer); });
}

bool CSimpleEditTimeLine::SetItemSourceDesireFromPlayer(int item, bool use) {
  return Guard(false, [&] {
    const auto tell = [&](const SETimeLineItem& one) {
      // Items hold their playing source weakly; those without a live one are passed over, and the
      // result is still true.
      if (const auto source = one.trimmed_source.lock()) source->SetUseDesireFromPlayer(use);
    };
    // -1 stands for the whole timeline.
    if (item == -1)
      std::ranges::for_each(items, tell);
    else
      tell(Item(item));
    return true;
  });
}

bool CSimpleEditTimeLine::LoadFromFile(const char* path) {
  return Guard(false, [&] {
    const CLoading loading{std::string(NotNull(path))};
    // Everything is read into a timeline of its own, so a failure on the way leaves the present
    // one untouched.
    SETimeLine read = ReadQvlFile(path);
    AVBased::ReloadAVInfo(read, *manager_);
    // Media that are timelines themselves are looked into by ReloadAVInfo, and an error in there
    // may have been caught on the way. The mark it left on this file is checked before the result
    // is taken over.
    loading.CheckLoop();
    // Replaces the SETimeLine part alone; the manager stays.
    SETimeLine::operator=(std::move(read));
    return true;
  });
}

bool CSimpleEditTimeLine::SaveToFile(const char* path) {
  return Guard(false, [&] {
    WriteQvlFile(*this, NotNull(path));
    return true;
  });
}

bool CSimpleEditTimeLine::SetTimeLineMode(SimpleEditTimeLineMode newMode) {
  return Guard(false, [&] {
    // Modes are compared by number, so one added behind tmAudioOnly would be refused here.
    if (newMode > tmAudioOnly) Throw(e_BadParameter, "Bad timeline mode");
    mode = newMode;
    return true;
  });
}

bool CSimpleEditTimeLine::SetVideoOutputParam(unsigned newWidth, unsigned newHeight, PixelFormat format) {
  // Kept in 16 bits, so sizes have to stay at or below 65535.
  width = static_cast<uint16_t>(newWidth);
  height = static_cast<uint16_t>(newHeight);
  pix_fmt = format;
  return true;
}

// Pointers may be null for values that aren't wanted.
bool CSimpleEditTimeLine::GetVideoOutputParam(unsigned* toWidth, unsigned* toHeight, PixelFormat* format,
                                              double* toFps) {
  Tell(toWidth, width);
  Tell(toHeight, height);
  Tell(format, pix_fmt);
  Tell(toFps, fps);
  return true;
}

bool CSimpleEditTimeLine::SetFrameRate(double newFps) {
  return Guard(false, [&] {
    // Written as a negated range so that NaN, which fails every comparison, is refused too. Both 0
    // and 160 are accepted.
    if (!(newFps >= 0.0 && newFps <= 160.0)) Throw(e_BadParameter, "Bad frame rate");
    fps = newFps;
    return true;
  });
}

bool CSimpleEditTimeLine::SetAudioOutputParam(unsigned newRate, unsigned newChannels, bool littleEndian,
                                              KavroSampleFormat format) {
  samplerate = static_cast<uint16_t>(newRate);
  channels = static_cast<uint16_t>(newChannels);
  little_endian = littleEndian;
  sampleformat = format;
  return true;
}

bool CSimpleEditTimeLine::GetAudioOutputParam(unsigned* toRate, unsigned* toChannels, bool* littleEndian,
                                              KavroSampleFormat* format) {
  Tell(toRate, samplerate);
  Tell(toChannels, channels);
  Tell(littleEndian, little_endian);
  Tell(format, sampleformat);
  return true;
}

// Stores the names alone; a sound opened before stays in use until LoadGlobalReplaceSource is
// called. A null source means no replacement.
void CSimpleEditTimeLine::SetTimeLineReplaceAudio(const char* source, const char* importer, bool loop) {
  replace_audio_source = Text(source);
  replace_audio_importer = Text(importer);
  replace_audio_loop = loop;
}

// A short form of InsertItem2 for callers without crop, padding or replacement sound.
int CSimpleEditTimeLine::InsertItem(int index, const char* source, const char* importer, unsigned trimStart,
                                    unsigned trimEnd, int trimStartFeature, int trimEndFeature) {
  SEItemInfo info;
  info.source = source;
  info.source_importer = importer;
  info.trim_start = trimStart;
  info.trim_end = trimEnd;
  info.trim_start_feature = trimStartFeature;
  info.trim_end_feature = trimEndFeature;
  return InsertItem2(index, &info);
}

int CSimpleEditTimeLine::InsertItem2(int index, SEItemInfo* info) {
  return Guard(-1, [&] {
    // The count itself is a valid index and appends: with three items, 3 works and 4 throws.
    if (index > GetItemCount()) Throw(e_BadIndex, "Bad item index");
    NotNull(info);
    // The item is completed before it enters the list, so a missing source leaves the timeline as
    // it was. Texts are copied, and the caller may let go of its own afterwards.
    SETimeLineItem item;
    item.source = NotNull(info->source);
    item.source_importer = Text(info->source_importer);
    item.replace_audio_source = Text(info->replace_audio_source);
    item.replace_audio_importer = Text(info->replace_audio_importer);
    item.replace_audio_loop = info->replace_audio_loop != 0;
    item.trim_start = info->trim_start;
    item.trim_end = info->trim_end;
    item.trim_start_feature = info->trim_start_feature;
    item.trim_end_feature = info->trim_end_feature;
    item.crop_left = static_cast<uint16_t>(info->crop_left);
    item.crop_top = static_cast<uint16_t>(info->crop_top);
    item.crop_right = static_cast<uint16_t>(info->crop_right);
    item.crop_bottom = static_cast<uint16_t>(info->crop_bottom);
    item.pad_left = static_cast<uint16_t>(info->pad_left);
    item.pad_top = static_cast<uint16_t>(info->pad_top);
    item.pad_right = static_cast<uint16_t>(info->pad_right);
    item.pad_bottom = static_cast<uint16_t>(info->pad_bottom);
    return InsertAt(items, static_cast<size_t>(index), std::move(item));
  });
}

// A null or empty source takes the replacement away. The sound isn't opened here.
bool CSimpleEditTimeLine::SetItemAudioReplaceSource(int item, const char* source, const char* importer,
                                                    bool loop) {
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.replace_audio_source = Text(source);
    edited.replace_audio_importer = Text(importer);
    edited.replace_audio_loop = loop;
  });
}

// The values are stored as given, without a comparison of start and end or with the length of the
// medium.
bool CSimpleEditTimeLine::SetItemTrim(int item, unsigned trimStart, unsigned trimEnd, int trimStartFeature,
                                      int trimEndFeature) {
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.trim_start = trimStart;
    edited.trim_end = trimEnd;
    edited.trim_start_feature = trimStartFeature;
    edited.trim_end_feature = trimEndFeature;
  });
}

bool CSimpleEditTimeLine::SetItemCrop(int item, unsigned left, unsigned top, unsigned right,
                                      unsigned bottom) {
  // Like the padding, the crop is kept in 16 bits for each side and isn't compared with the size
  // of the picture.
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.crop_left = static_cast<uint16_t>(left);
    edited.crop_top = static_cast<uint16_t>(top);
    edited.crop_right = static_cast<uint16_t>(right);
    edited.crop_bottom = static_cast<uint16_t>(bottom);
  });
}

// Sets the pad_ fields, the same ones that InsertItem2 fills and GetItemInfo gives back.
bool CSimpleEditTimeLine::SetItemPan(int item, unsigned left, unsigned top, unsigned right, unsigned bottom) {
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.pad_left = static_cast<uint16_t>(left);
    edited.pad_top = static_cast<uint16_t>(top);
    edited.pad_right = static_cast<uint16_t>(right);
    edited.pad_bottom = static_cast<uint16_t>(bottom);
  });
}

bool CSimpleEditTimeLine::GetItemInfo(int index, SEItemInfo* info) {
  return Guard(false, [&] {
    const SETimeLineItem& item = Item(index);
    NotNull(info);
    // The texts are lent, not copied: they hold until this item is changed or removed. Inserting
    // other items doesn't move it, as the items are in a list.
    info->source = item.source.c_str();
    info->source_importer = TextOrNull(item.source_importer);
    info->replace_audio_source = TextOrNull(item.replace_audio_source);
    info->replace_audio_importer = TextOrNull(item.replace_audio_importer);
    info->replace_audio_loop = item.replace_audio_loop;
    info->trim_start = item.trim_start;
    info->trim_end = item.trim_end;
    info->crop_left = item.crop_left;
    info->crop_top = item.crop_top;
    info->crop_right = item.crop_right;
    info->crop_bottom = item.crop_bottom;
    info->pad_left = item.pad_left;
    info->pad_top = item.pad_top;
    info->pad_right = item.pad_right;
    info->pad_bottom = item.pad_bottom;
    return true;
  });
}

// Later items move up by one, so indexes that a caller has kept beyond this one are no longer
// right.
bool CSimpleEditTimeLine::RemoveItem(int item) {
  return Guard(false, [&] {
    RemoveAt(items, static_cast<size_t>(item), "Bad item index");
    return true;
  });
}

bool CSimpleEditTimeLine::SetItemSoundScale(int item, double scale) {
  return Edit(item, [&](SETimeLineItem& edited) { edited.sound_scale = scale; });
}

// 0 is both the answer for a bad index and a scale that can be set; the two can't be told apart by
// the result.
double CSimpleEditTimeLine::GetItemSoundScale(int item) {
  return Guard(0.0, [&] { return Item(item).sound_scale; });
}

bool CSimpleEditTimeLine::SetItemDeinterlace(int item, int value) {
  return Edit(item, [&](SETimeLineItem& edited) { edited.deinterlace = value; });
}

// -1 for a bad index.
int CSimpleEditTimeLine::GetItemDeinterlace(int item) {
  return Guard(-1, [&] { return Item(item).deinterlace; });
}

bool CSimpleEditTimeLine::SetItemSoundFade(int item, unsigned fadeIn, unsigned fadeOut) {
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.audio_fadein = fadeIn;
    edited.audio_fadeout = fadeOut;
  });
}

// Uses Edit for its lookup and error handling, and changes nothing. Either pointer may be null.
bool CSimpleEditTimeLine::GetItemSoundFade(int item, unsigned* fadeIn, unsigned* fadeOut) {
  return Edit(item, [&](SETimeLineItem& asked) {
    Tell(fadeIn, asked.audio_fadein);
    Tell(fadeOut, asked.audio_fadeout);
  });
}

bool CSimpleEditTimeLine::SetItemReplaceAudioTrimStartEnd(int item, int start, int end) {
  return Edit(item, [&](SETimeLineItem& edited) {
    edited.replace_audio_trim_start = start;
    edited.replace_audio_trim_end = end;
  });
}

// Lets the caller supply the facts about the medium instead of having them looked up. Both copies
// in the item are set alike.
bool CSimpleEditTimeLine::TellMeItemAVInfo(int item, const SEItemAVInfo* info) {
  return Guard(false, [&] {
    NotNull(info);
    SETimeLineItem& edited = Item(item);
    edited.av_info = edited.media = *info;
    return true;
  });
}

// 0 also for a bad item index, as with the other counts.
int CSimpleEditTimeLine::GetItemVideoEffectsCount(int item) {
  return Guard(0, [&] { return static_cast<int>(Item(item).video_effects.size()); });
}

int CSimpleEditTimeLine::InsertItemVideoEffect(int item, unsigned pos, const char* name, const char** keys,
                                               const char** values) {
  // Covers the item from its start to its end.
  return InsertItemVideoEffect2(item, pos, 0, toTheEnd, name, keys, values);
}

int CSimpleEditTimeLine::InsertItemVideoEffect2(int item, unsigned pos, unsigned start, unsigned duration,
                                                const char* name, const char** keys, const char** values) {
  return Guard(-1, [&] {
    // The item is looked up before the effect is built; if either throws, the list is unchanged
    // and the result is -1. Otherwise it is the position used, which is the old count when pos
    // lies beyond the end.
    std::list<tagEffectNode>& effects = Item(item).video_effects;
    return InsertAt(effects, pos, Effect(name, start, duration, keys, values));
  });
}

bool CSimpleEditTimeLine::RemoveItemVideoEffect(int item, unsigned effect) {
  return Guard(false, [&] {
    RemoveAt(Item(item).video_effects, effect, "Bad item video effect index");
    return true;
  });
}

int CSimpleEditTimeLine::GetItemWaterMarksCount(int item) {
  return Guard(0, [&] { return static_cast<int>(Item(item).watermarks.size()); });
}

// The source and the clip are required, and both are copied; the text may be null. A new watermark
// starts without effects, which InsertItemWaterMarkVideoEffect adds.
int CSimpleEditTimeLine::InsertItemWaterMark(int item, unsigned pos, const char* source, const char* text,
                                             const tagClipInfo* clip) {
  return Guard(-1, [&] {
    SETimeLineItem& edited = Item(item);
    return InsertAt(edited.watermarks, pos,
                    tagWaterMarkNode{NotNull(source), Text(text), *NotNull(clip), {}});
  });
}

bool CSimpleEditTimeLine::RemoveItemWaterMark(int item, unsigned watermark) {
  return Guard(false, [&] {
    RemoveAt(Item(item).watermarks, watermark, "Bad item watermark index");
    return true;
  });
}

int CSimpleEditTimeLine::GetItemWaterMarkVideoEffectsCount(int item, unsigned watermark) {
  return Guard(0, [&] { return static_cast<int>(WaterMark(item, watermark).video_effects.size()); });
}

// Item and watermark must exist, while pos may lie beyond the end and then appends.
int CSimpleEditTimeLine::InsertItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned pos,
                                                        unsigned start, unsigned duration, const char* name,
                                                        const char** keys, const char** values) {
  return Guard(-1, [&] {
    std::list<tagEffectNode>& effects = WaterMark(item, watermark).video_effects;
    return InsertAt(effects, pos, Effect(name, start, duration, keys, values));
  });
}

bool CSimpleEditTimeLine::RemoveItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned effect) {
  return Guard(false, [&] {
    // Two different errors can arise here: WaterMark reports a bad item or watermark, RemoveAt a
    // bad effect. The caller sees false for both.
    RemoveAt(WaterMark(item, watermark).video_effects, effect, "Bad item watermark effect index");
    return true;
  });
}

}  // namespace AVBased
