#pragma once

#include <vector>

#include "platform/Frames.h"

namespace AVBased {

inline constexpr unsigned SampleFormatBytes[11] = {0, 1, 1, 2, 2, 4,
                                                   4, 4, 4, 4, 8};  // of one sample of one channel

long long GetDefaultLayout(unsigned channels);  // 0: none for that count
int GetLayoutChannels(long long layout);

// Sound in memory. Made by the constructor it points at memory of its maker; copies own theirs.
class CRawAudioFrame : public IRawAudioFrame {
 public:
  struct FrameBuffer {
    uint8_t* data = nullptr;
    unsigned length = 0;  // bytes
  };

  CRawAudioFrame(KavroSampleFormat format, bool littleEndian, bool packed, unsigned sampleRate,
                 unsigned channels, long long layout, bool freeOnFree);
  CRawAudioFrame(const CRawAudioFrame& other);  // deep; throws e_NoMemory
  CRawAudioFrame& operator=(const CRawAudioFrame&) = delete;
  virtual ~CRawAudioFrame();

  KavroSampleFormat GetSampleFormat() override;
  unsigned GetSampleRate() override;
  unsigned GetChannels() override;
  long long GetChannelsLayout() override;
  bool IsPacked() override;
  bool IsLittleEndian() override;
  unsigned GetSamplesCount() override;
  uint8_t* GetBuffer(unsigned index, unsigned* bytes) override;
  long long GetTimeStamp() override;
  void SetTimeStamp(long long t100ns) override;
  void Free() override;
  IRawAudioFrame* Clone() override;

  FrameBuffer* GetBuffer(unsigned index) { return &buffers_[index]; }  // for the maker to attach memory
  // True when the buffer records were made anew. layout 0 takes the count's default.
  bool UpdateSampleRateChannels(unsigned sampleRate, unsigned channels, long long layout);
  void SetOwnsBuffers(bool owns) { ownsBuffers_ = owns; }  // then they must come from malloc

 private:
  void ReleaseBuffers();

  KavroSampleFormat format_;
  bool littleEndian_, freeOnFree_;
  std::vector<FrameBuffer> buffers_;
  long long timeStamp_ = 0, layout_ = 0;
  unsigned sampleRate_ = 0, channels_ = 0;
  bool packed_, ownsBuffers_ = false;
};

}  // namespace AVBased
