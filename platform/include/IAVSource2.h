#pragma once

#include "platform/IAVImporter.h"

// Several streams at once, decoded or as packets. Not offered yet: the operations that would hand these
// out return null with a reason.
namespace AVBased {

struct SMItemInfo {
  int id = 0;
  StreamType type = stNone;
  bool compress = false;  // hand on the stream's packets instead of decoding them
};

struct FrameInfo {
  void* frame = nullptr;
  int stream = 0, tag = 0;
  bool compressed = false;
  int flags = 0;
  StreamType type = stNone;
};

struct AudioFrameInfo {
  KavroSampleFormat format = sfNone;
  unsigned rate = 0, channels = 0;
  long long layout = 0;
  unsigned frameSize = 0, bitRate = 0;
};

struct IAVCompressedSource {
  virtual int GetDuration() = 0;
  virtual int Seek(unsigned ms) = 0;
  virtual ICompressedFrame* ReadFrame(int* stream, int* flags) = 0;
  virtual const void* GetCodecExtraData(int stream, unsigned* size) = 0;
  virtual bool GetAudioFrameInfo(int stream, AudioFrameInfo* info) = 0;
  virtual void Free() = 0;

 protected:
  ~IAVCompressedSource() = default;
};

struct IAVSource2 {
  virtual void* GetInterface(const char* name) = 0;
  virtual int Seek(unsigned ms) = 0;
  virtual int NextFrame() = 0;
  virtual int PreFrame() = 0;
  virtual int GetDuration() = 0;
  virtual int GetCurTime() = 0;
  virtual const void* GetCodecExtraData(int id, unsigned* size) = 0;
  virtual int ReadFrame(FrameInfo* frame, DesireType want, int stream) = 0;
  virtual int Eof() = 0;
  virtual void Free() = 0;
  virtual void HasAV(bool* video, bool* audio) = 0;
  virtual bool GetAudioFrameInfo(int id, AudioFrameInfo* info) = 0;
  virtual bool GetAudioFrameInfoByIndex(int index, AudioFrameInfo* info) = 0;
  virtual const void* GetCodecExtraDataByIndex(int index, unsigned* size) = 0;

 protected:
  ~IAVSource2() = default;
};

}  // namespace AVBased
