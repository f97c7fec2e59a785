#pragma once

#include "platform/IAVImporter.h"

// Several streams at once, decoded or as packets. A source is used by one thread at a time. Time 0 is the
// file's first instant; packets that only prepare a decoder may be stamped below it.
namespace AVBased {

struct SMItemInfo {
  int id = 0;
  StreamType type = stNone;
  bool compress = false;  // hand on the stream's packets instead of decoding them
};

struct FrameInfo {
  // ICompressedFrame when compressed, else by its type IRawVideoFrame, IRawAudioFrame or ISubtitleFrame: a
  // pointer to exactly that interface. It stays the source's until the next read; its stamps may be changed.
  void* frame = nullptr;
  int stream = 0;  // the position in the list that the source was made with
  int tag = 0;     // the stream's id
  bool compressed = false;
  int flags = 0;  // as those of IAVSource::ReadFrame
  StreamType type = stNone;
};

struct AudioFrameInfo {
  KavroSampleFormat format = sfNone;
  unsigned rate = 0, channels = 0;
  long long layout = 0;
  unsigned frameSize = 0, bitRate = 0;
};

// The packets of some streams, in the file's order.
struct IAVCompressedSource {
  virtual int GetDuration() = 0;  // ms
  // Pictures go on with the first key picture from that time, sound with its first packet from there; a
  // subtitle that is on screen then is stamped with that time.
  virtual int Seek(unsigned ms) = 0;
  // stream: gets the packet's stream id; flags may be null. The packet is valid until the next call.
  // Null: the end (Eof() is true), or reading failed (the reason is the last exception).
  virtual ICompressedFrame* ReadFrame(int* stream, int* flags) = 0;
  virtual int Eof() = 0;
  // All that a writer of ours must know of the stream with that id. Only to be handed to its SetCodecData, as
  // it is and while this source lives. Null and size 0 for a stream that is not read.
  virtual const void* GetCodecExtraData(int stream, unsigned* size) = 0;
  virtual bool GetAudioFrameInfo(int stream, AudioFrameInfo* info) = 0;  // false: no sound that is read
  virtual void Free() = 0;

 protected:
  ~IAVCompressedSource() = default;
};

// One frame at a time of the streams in a list. "id" is a stream's id, "index" its position in the list.
struct IAVSource2 {
  virtual void* GetInterface(const char* name) = 0;
  // Decoded streams as in IAVSource, packets and subtitles as in IAVCompressedSource. 0: it can't seek.
  virtual int Seek(unsigned ms) = 0;
  virtual int NextFrame() = 0;
  virtual int PreFrame() = 0;
  virtual int GetDuration() = 0;  // ms
  virtual int GetCurTime() = 0;
  // As in IAVCompressedSource, of copied streams and of all subtitles.
  virtual const void* GetCodecExtraData(int id, unsigned* size) = 0;
  // True: one frame, the one that is due next, so that no stream is ever far ahead; `want` prefers a kind
  // that is decoded. A stream that ends early never ends the others. False: all are exhausted (Eof() is
  // true), or reading failed (the reason is the last exception). The last argument is always -1.
  virtual int ReadFrame(FrameInfo* frame, DesireType want, int) = 0;
  virtual int Eof() = 0;
  virtual void Free() = 0;
  virtual void HasAV(bool* video, bool* audio) = 0;
  virtual bool GetAudioFrameInfo(int id, AudioFrameInfo* info) = 0;  // of copied sound
  virtual bool GetAudioFrameInfoByIndex(int index, AudioFrameInfo* info) = 0;
  virtual const void* GetCodecExtraDataByIndex(int index, unsigned* size) = 0;

 protected:
  ~IAVSource2() = default;
};

}  // namespace AVBased
