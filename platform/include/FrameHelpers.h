#pragma once

#include "KavroBased/service/Exception.h"
#include "platform/Frames.h"

// Each helper owns what it returns until its next call; null means failure with a reason.
// All are used by one thread at a time.

struct IImageConverter {
  // Always a new frame that may be modified, also when nothing needed converting.
  virtual AVBased::IRawVideoFrame* Convert(AVBased::IRawVideoFrame* frame) = 0;
  virtual void Release() = 0;

 protected:
  ~IImageConverter() = default;
};

// Sees one picture at a time: one field stays, the lines of the other are interpolated.
struct IDeinterlacer {
  virtual AVBased::IRawVideoFrame* Process(AVBased::IRawVideoFrame* frame) = 0;
  virtual void ProcessInPlace(AVBased::IRawVideoFrame* frame) = 0;
  virtual void Release() = 0;

 protected:
  ~IDeinterlacer() = default;
};

struct IAudioResampler {
  virtual void SetVolume(float factor) = 0;  // from the next frame on; the result is clipped, never wrapped
  virtual AVBased::IRawAudioFrame* Process(AVBased::IRawAudioFrame* frame) = 0;
  virtual void Release() = 0;

 protected:
  ~IAudioResampler() = default;
};

// Cuts first, then adds opaque black, and tells later filters so with the frame's border data.
struct ICropPan {
  virtual void SetCropLeft(unsigned) = 0;
  virtual void SetCropTop(unsigned) = 0;
  virtual void SetCropRight(unsigned) = 0;
  virtual void SetCropBottom(unsigned) = 0;
  virtual void SetPadLeft(unsigned) = 0;
  virtual void SetPadTop(unsigned) = 0;
  virtual void SetPadRight(unsigned) = 0;
  virtual void SetPadBottom(unsigned) = 0;
  virtual AVBased::IRawVideoFrame* Process(AVBased::IRawVideoFrame* frame) = 0;
  virtual void Release() = 0;

 protected:
  ~ICropPan() = default;
};

// Fillers dress the caller's own memory as a frame. The memory must outlive the frame's use.
struct IVideoFrameFiller {
  virtual bool Init(unsigned format, unsigned width, unsigned height, bool topDown) = 0;
  virtual void SetPlane(unsigned plane, void* bytes, unsigned stride) = 0;
  virtual AVBased::IRawVideoFrame* GetFrame() = 0;
  virtual void Release() = 0;

 protected:
  ~IVideoFrameFiller() = default;
};

struct IAudioFrameFiller {  // packed 16-bit stereo at 44,100 Hz
  virtual void SetBuffer(void* data, unsigned bytes) = 0;
  virtual void SetTime(int ms) = 0;
  virtual AVBased::IRawAudioFrame* GetFrame() = 0;
  virtual void Release() = 0;

 protected:
  ~IAudioFrameFiller() = default;
};

KAVRO_API IImageConverter* CreateImageConverter(unsigned format);
// width and height 0 and 0 keep the size; smooth 1 scales with care, 0 fast.
KAVRO_API IImageConverter* CreateImageConverterEx(unsigned format, unsigned width, unsigned height,
                                                  int smooth);
KAVRO_API IDeinterlacer* CreateImageDeinterlace();
KAVRO_API IAudioResampler* CreateAudioResampler(AVBased::KavroSampleFormat format, unsigned rate,
                                                unsigned channels, long long layout, int, bool littleEndian,
                                                int);
KAVRO_API ICropPan* CreateRawVideoFrameCropPan();
KAVRO_API IAudioFrameFiller* CreateRawAudioFrameFiller();

namespace AVBased {
KAVRO_API IVideoFrameFiller* CreateRawVideoFrameFiller();

// Whether black shows through a picture wherever it is shown by itself.
KAVRO_API bool IsTransparent(IRawVideoFrame* frame);
// Draws that black into it. The picture is opaque afterwards, and looks the same.
KAVRO_API void PutOnBlack(IRawVideoFrame* frame);
}  // namespace AVBased

KAVRO_API void AVBasedMemCopy(void* to, const void* from, unsigned long bytes);
KAVRO_API int AVBasedMapBitrateCode(const char* codec, int width, int height, int);  // kbit/s

// Which H.264 decoders this machine has.
KAVRO_API bool can_use_intel_decoder() noexcept;
KAVRO_API bool can_use_coreavc_decoder() noexcept;
KAVRO_API bool can_use_dtvdvd_decoder() noexcept;
