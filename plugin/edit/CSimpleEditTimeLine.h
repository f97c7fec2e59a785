/*
 * Puts the editing interface on top of the plain timeline data it inherits, so edits land in the
 * SETimeLine fields that free functions taking a SETimeLine can work on as well. Callers name an
 * item by its index, and an effect or watermark by its position inside that item, so an insert or
 * removal shifts the numbers behind it. The manager, the callback and the streams lent out by
 * GetMovieInfo() live in this class and not in the base, so replacing the base part leaves them
 * alone.
 */
#pragma once

#include <vector>

#include "platform/IAVManager.h"
#include "plugin/edit/SETimeLine.h"

namespace AVBased {

// A timeline with the operations that edit it. A copy has items of its own and tells the same callback.
class CSimpleEditTimeLine final : public ISimpleEditTimeLine, public SETimeLine {
 public:
  // Only the pointer is kept, and copies of the timeline share it, so the manager has to outlive
  // all of them.
  explicit CSimpleEditTimeLine(IAVManager* manager) : manager_(manager) {}

  // Assigns an empty SETimeLine to the base part only. Items and settings return to their
  // defaults, while the manager, the callback and streams_ stay as they are.
  void Reset() { SETimeLine::operator=({}); }
  IOnItemChangedCallBack* GetCallBack() const { return callback_; }
  void ReloadAVInfo();                 // finds out how long each item plays, and which have failed
  void GetMovieInfo(MovieInfo* info);  // its streams are valid until the next call
  void LoadGlobalReplaceSource();      // into replace_audio_av_source; null when it can't be opened
  bool SetItemSourceDesireFromPlayer(int item, bool use);  // of an item that plays; -1: of all

  bool LoadFromFile(const char* path) override;
  bool SaveToFile(const char* path) override;
  bool SetTimeLineMode(SimpleEditTimeLineMode mode) override;
  SimpleEditTimeLineMode GetTimeLineMode() override { return mode; }
  bool SetVideoOutputParam(unsigned width, unsigned height, PixelFormat format) override;
  bool GetVideoOutputParam(unsigned* width, unsigned* height, PixelFormat* format, double* fps) override;
  bool SetFrameRate(double fps) override;
  bool SetAudioOutputParam(unsigned sampleRate, unsigned channels, bool littleEndian,
                           KavroSampleFormat format) override;
  bool GetAudioOutputParam(unsigned* sampleRate, unsigned* channels, bool* littleEndian,
                           KavroSampleFormat* format) override;
  void SetTimeLineReplaceAudio(const char* source, const char* importer, bool loop) override;
  int GetItemCount() override { return static_cast<int>(items.size()); }
  int InsertItem(int index, const char* source, const char* importer, unsigned trimStart, unsigned trimEnd,
                 int trimStartFeature, int trimEndFeature) override;
  int InsertItem2(int index, SEItemInfo* info) override;
  bool SetItemAudioReplaceSource(int item, const char* source, const char* importer, bool loop) override;
  bool SetItemTrim(int item, unsigned trimStart, unsigned trimEnd, int trimStartFeature,
                   int trimEndFeature) override;
  bool SetItemCrop(int item, unsigned left, unsigned top, unsigned right, unsigned bottom) override;
  bool GetItemInfo(int item, SEItemInfo* info) override;
  bool RemoveItem(int item) override;
  // Takes out the items alone. The mode, the output formats and the replacement audio of the
  // timeline stay, where Reset() would drop them too.
  void ClearItems() override { items.clear(); }
  bool SetItemSoundScale(int item, double scale) override;
  double GetItemSoundScale(int item) override;
  bool SetItemDeinterlace(int item, int value) override;
  int GetItemDeinterlace(int item) override;
  int GetItemVideoEffectsCount(int item) override;
  int InsertItemVideoEffect(int item, unsigned pos, const char* name, const char** keys,
                            const char** values) override;
  bool RemoveItemVideoEffect(int item, unsigned effect) override;
  int GetItemWaterMarksCount(int item) override;
  int InsertItemWaterMark(int item, unsigned pos, const char* source, const char* text,
                          const tagClipInfo* clip) override;
  bool RemoveItemWaterMark(int item, unsigned watermark) override;
  int GetItemWaterMarkVideoEffectsCount(int item, unsigned watermark) override;
  int InsertItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned pos, unsigned start,
                                     unsigned duration, const char* name, const char** keys,
                                     const char** values) override;
  bool RemoveItemWaterMarkVideoEffect(int item, unsigned watermark, unsigned effect) override;
  bool SetItemSoundFade(int item, unsigned fadeIn, unsigned fadeOut) override;
  bool GetItemSoundFade(int item, unsigned* fadeIn, unsigned* fadeOut) override;
  int InsertItemVideoEffect2(int item, unsigned pos, unsigned start, unsigned duration, const char* name,
                             const char** keys, const char** values) override;
  bool TellMeItemAVInfo(int item, const SEItemAVInfo* info) override;
  // Replaces the callback set before, so there is one at a time. It has to live until another is
  // set or the timeline and its copies are gone.
  void SetOnItemChangedCallBack(IOnItemChangedCallBack* callback) override { callback_ = callback; }
  bool SetItemPan(int item, unsigned left, unsigned top, unsigned right, unsigned bottom) override;
  bool SetItemReplaceAudioTrimStartEnd(int item, int start, int end) override;

 private:
  // Gives the item itself and not a copy, so a change through the reference changes the timeline.
  // Don't keep it across an insert or removal.
  SETimeLineItem& Item(int index);                            // throws e_BadIndex
  tagWaterMarkNode& WaterMark(int item, unsigned watermark);  // throws e_BadIndex
  // Lets change(item) have its way; false when there is no such item.
  template <class F>
  bool Edit(int item, F change);

  IAVManager* manager_;                         // not owned
  IOnItemChangedCallBack* callback_ = nullptr;  // not owned
  // Holds the streams that GetMovieInfo() lends out, which is why they last only until its next
  // call and no longer than this object.
  std::vector<StreamInfo> streams_;
};

}  // namespace AVBased
