#pragma once

#include <cstdint>
#include <limits>

namespace AVBased {

// The suite's own numbers: they are mapped by table, since FFmpeg's differ from release to release.
// Sources deliver pfYUV420P (BT.601, limited range: every video without alpha) and pfBGRA (straight
// alpha, as QImage::Format_ARGB32: pictures, text, video with alpha). The others are converter targets.
enum PixelFormat : int32_t {
  pfNone = -1,
  pfYUV420P = 0,
  pfRGB24 = 2,
  pfBGR24 = 3,
  pfYUV422P = 4,
  pfYUV444P = 5,
  pfYUV410P = 6,
  pfYUV411P = 7,
  pfBGRA = 30,
  pfYUVA420P = 35,
  pfYUVA444P = 299,
};

enum KavroSampleFormat : int32_t {
  sfNone = 0,
  sfS8 = 1,
  sfU8 = 2,
  sfS16 = 3,  // what sources deliver, packed and little-endian
  sfU16 = 4,
  sfS32 = 7,
  sfU32 = 8,
  sfFloat = 9,
  sfDouble = 10,
};

inline constexpr int32_t noVideoTime = std::numeric_limits<int32_t>::min();  // ms
inline constexpr int64_t noAudioTime = std::numeric_limits<int64_t>::min();  // 100 ns
inline constexpr int64_t audioTicksPerMs = 10000;

// A frame belongs to whoever produced it and is valid until that producer's next read, seek or process
// call. Whoever needs it longer takes a Clone and ends that with Free; Free on a borrowed frame does
// nothing. Every delivered frame is private: its pixels may be written.
struct IRawVideoFrame {
  virtual unsigned GetPixelFormat() = 0;
  virtual void GetDimension(unsigned* width, unsigned* height) = 0;  // what the crop leaves; null is skipped
  virtual int GetTimeStamp() = 0;                                    // ms
  virtual void SetTimeStamp(int ms) = 0;
  virtual bool IsTopDown() = 0;
  virtual bool IsPacked() = 0;
  virtual unsigned GetBufferCount() = 0;
  virtual unsigned GetTotalSize() = 0;
  // The visible part of a plane. rowBytes: of pixels; stride: from row to row. Null beyond the last plane.
  virtual uint8_t* GetBuffer(unsigned plane, unsigned* rowBytes, unsigned* stride, unsigned* rows) = 0;
  virtual double GetDAR() = 0;  // width to height as displayed, 0 = square pixels
  virtual bool CropRightAndBottom(unsigned right, unsigned bottom) = 0;  // replaces the crop; false: too much
  virtual void Free() = 0;
  virtual unsigned GetDuration() = 0;  // ms
  virtual void SetDuration(unsigned ms) = 0;
  // How often the picture is shown, 1 from sources: a 0 makes a timeline deliver nothing.
  virtual unsigned GetDuplicatedCount(unsigned* interval) = 0;
  virtual void SetDuplicatedCount(unsigned count, unsigned interval) = 0;
  virtual IRawVideoFrame* Clone() = 0;  // the caller's own; null on failure
  virtual bool CanBeModified() = 0;
  virtual void SetCanBeModified(bool) = 0;
  virtual bool IsInterlaced() = 0;
  virtual void SetInterlaced(bool) = 0;
  virtual bool IsTopFieldFirst() = 0;
  virtual void SetTopFieldFirst(bool) = 0;
  // Four ints: the black pads left, top, right and bottom that the crop/pan filter added. Filters keep
  // them black. The frame copies what it is given; GetBorderData lends the copy.
  virtual void SetBorderData(void* data, int bytes) = 0;
  virtual void GetBorderData(void** data, int* bytes) = 0;
  virtual void* GetInterface(const char* name) = 0;

 protected:
  ~IRawVideoFrame() = default;
};

struct IMVCRawVideoFrame {  // "RawVideoInterfaceMVC"
  virtual bool SetViewID(int) = 0;
  virtual int GetViewID() = 0;

 protected:
  ~IMVCRawVideoFrame() = default;
};

// The rules of ownership are those of IRawVideoFrame.
struct IRawAudioFrame {
  virtual KavroSampleFormat GetSampleFormat() = 0;
  virtual unsigned GetSampleRate() = 0;
  virtual unsigned GetChannels() = 0;
  virtual long long GetChannelsLayout() = 0;  // FFmpeg's mask
  virtual bool IsPacked() = 0;
  virtual bool IsLittleEndian() = 0;
  virtual unsigned GetSamplesCount() = 0;  // a channel
  virtual uint8_t* GetBuffer(unsigned index, unsigned* bytes) = 0;
  virtual long long GetTimeStamp() = 0;  // 100 ns
  virtual void SetTimeStamp(long long t100ns) = 0;
  virtual void Free() = 0;
  virtual IRawAudioFrame* Clone() = 0;

 protected:
  ~IRawAudioFrame() = default;
};

// A packet as its file holds it; the rules of ownership are those of IRawVideoFrame. Times count in 100 ns,
// noAudioTime for none. Packets of our sources have both stamps.
struct ICompressedFrame {
  virtual void Free() = 0;
  virtual long long GetPresentTimeStamp() = 0;
  virtual long long GetDecompressTimeStamp() = 0;
  virtual long long GetStreamPos() = 0;
  virtual unsigned GetSize() = 0;
  virtual void* GetFrameData() = 0;
  virtual bool IsKeyFrame() = 0;
  virtual bool SetTimeStamp(long long pts, long long dts) = 0;
  virtual long long GetDuration() = 0;  // 0: unknown
  virtual void SetDuration(long long t100ns) = 0;
  virtual void* GetInterface(const char* name) = 0;  // null when not offered

 protected:
  ~ICompressedFrame() = default;
};

// A subtitle that is to be encoded anew. It stays its source's, until the next read.
struct ISubtitleFrame {
  virtual int GetTimeStamp() = 0;  // ms
  virtual void SetTimeStamp(int ms) = 0;
  virtual ICompressedFrame* GetPacket() = 0;  // what it shows, and for how long; its stamps are the frame's

 protected:
  ~ISubtitleFrame() = default;
};

}  // namespace AVBased
