/*
 * Carries what is known of one compressed packet: the address and size of its bytes, its times,
 * its position and whether it is a key frame. The maker fills it through the setters, and a reader
 * gets the same values back through ICompressedFrame. The bytes are neither copied nor released
 * here, so they must outlive the reading.
 */
#pragma once

#include "platform/Frames.h"

namespace AVBased {

// Describes a packet that lies in memory of its maker.
class CCompressedFrame : public ICompressedFrame {
 public:
  // releaseOnFree: Free deletes the frame, which then must come from new.
  explicit CCompressedFrame(bool releaseOnFree) : releaseOnFree_(releaseOnFree) {}
  virtual ~CCompressedFrame() = default;

  void Free() override {
    // Nothing may touch the frame after this; with false the call does nothing, and the maker can
    // fill the frame again.
    if (releaseOnFree_) delete this;
  }
  long long GetPresentTimeStamp() override { return presentation_; }
  long long GetDecompressTimeStamp() override { return decoding_; }
  long long GetStreamPos() override { return position_; }
  unsigned GetSize() override { return size_; }
  void* GetFrameData() override { return data_; }
  bool IsKeyFrame() override { return keyFrame_; }
  bool SetTimeStamp(long long presentation, long long decoding) override {
    presentation_ = presentation;
    decoding_ = decoding;
    return true;
  }
  long long GetDuration() override { return duration_; }
  void SetDuration(long long duration) override { duration_ = duration; }
  void* GetInterface(const char*) override { return nullptr; }

  void SetBuffer(void* data) { data_ = data; }
  void SetDataSize(unsigned size) { size_ = size; }
  void SetStreamPos(long long position) { position_ = position; }
  void SetIsKeyFrame(bool keyFrame) { keyFrame_ = keyFrame; }

 private:
  bool releaseOnFree_, keyFrame_ = false;
  long long presentation_ = noAudioTime, decoding_ = noAudioTime, duration_ = 0;
  void* data_ = nullptr;
  unsigned size_ = 0;
  long long position_ = -1;
};

}  // namespace AVBased
