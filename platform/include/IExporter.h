#pragma once

#include <cstdint>

#include "platform/IAVSource2.h"

struct IProfile;

namespace AVBased {

struct SConvertTask;

// Any frame is accepted: it is scaled, resampled, repeated or dropped to what the profile asks for, by its
// time stamps alone. The first write error is kept: every later call returns false with its reason.
struct IEncodingMuxer {
  virtual void SetThreadCount(unsigned) = 0;
  // How much of a DVD's film is seen before its bits are shared out; 12 s unless set. Less takes less memory,
  // 16 MB a second, and does for a film that is much the same throughout.
  virtual void SetLookAhead(unsigned ms) = 0;
  // Each pass gets the same frames, and writes the file anew with what the one before has learnt.
  virtual bool SetEncodingPass(int passes) = 0;
  // For a file that may only get so large, from the next BeginWriting on; 0: any size. It ends with the last
  // picture that fits, or the last sound where there are none, and drops whatever else it gets.
  virtual void SetLargestSize(uint64_t bytes) = 0;
  // Where what didn't fit begins, in ms by the frames' stamps; -1: there was room for all. From any thread.
  virtual int GetFullFrom() = 0;
  virtual bool BeginWriting() = 0;
  virtual bool WriteVideo(int stream, IRawVideoFrame* frame) = 0;  // the frame stays the caller's
  virtual bool WriteAudio(int stream, IRawAudioFrame* frame) = 0;
  // What has left the encoders; the first stream's bytes include what the container adds. From any thread.
  virtual void GetWritten(int stream, uint64_t* bytes, unsigned* ms) = 0;
  virtual bool EndWriting() = 0;  // only true here and from Close means that the file is complete

 protected:
  ~IEncodingMuxer() = default;
};

// Packets go into the file as they are, at the times of their stamps. Only a stream that was given its
// source's codec data before BeginWriting is in the file; those tell all that the audio info does. Errors are
// kept as above.
struct INoEncodingMuxer {
  virtual void SetCodecData(int stream, const void* data, unsigned bytes) = 0;
  virtual void SetAudioInfo(int stream, const AudioFrameInfo* info) = 0;
  virtual bool BeginWriting() = 0;
  virtual bool Write(int stream, ICompressedFrame* frame) = 0;
  virtual bool EndWriting() = 0;

 protected:
  ~INoEncodingMuxer() = default;
};

// Writes the streams and chapters that the profile lists (avsrcutils/StreamParams.h); a stream's index is its
// place there. Copied streams and all subtitles need their codec data. Stamps are the output's own time, and
// frames those of FrameInfo; an empty packet is passed over. One thread may write decoded pictures and sound
// while another writes the rest. Errors are kept as above.
struct IMultiMuxer2 {
  virtual bool SetEncodingPass(int passes) = 0;
  virtual void SetThreadCount(unsigned) = 0;
  virtual void SetCodecData(int stream, const void* data, unsigned bytes) = 0;
  virtual void SetAudioInfo(int stream, const AudioFrameInfo* info) = 0;
  virtual void GetWritten(int stream, uint64_t* bytes, unsigned* ms) = 0;
  virtual bool BeginWriting() = 0;
  virtual bool Write(int stream, bool compressed, StreamType type, void* frame) = 0;
  virtual bool EndWriting() = 0;

 protected:
  ~IMultiMuxer2() = default;
};

// Encodes anew exactly the pictures that begin in a task's range, and their sound, by the task's complete
// profile. To be called in this order, with the same task.
struct IAccurateTrim {
  virtual bool Trim(const SConvertTask* task) = 0;  // finds the range
  virtual bool Open() = 0;
  // Tells its progress in the record and obeys what is asked there. True: the state says finished or
  // cancelled.
  virtual bool Write(const SConvertTask* task) = 0;
  virtual int Release() = 0;

 protected:
  ~IAccurateTrim() = default;
};

// Order: profile, open, writer, then per pass begin, write, end; close.
struct IExporter {
  virtual bool SetProfile(IProfile* profile) = 0;  // copied
  virtual bool Open(const char* path) = 0;         // a source as its own destination is refused
  virtual bool OpenStream(KavroBased::IKavroStream* stream) = 0;
  virtual const MovieInfo* GetMovieInfo() = 0;  // its stream ids are the indexes for writing
  virtual void SetKeyFrames(const double* ms,
                            unsigned count) = 0;   // an I picture at or right after each time
  virtual IEncodingMuxer* GetEncodingMuxer() = 0;  // the exporter's own
  virtual INoEncodingMuxer* GetPacketMuxer() = 0;
  virtual IMultiMuxer2* GetMultiMuxer() = 0;
  virtual bool Close() = 0;
  virtual void Release() = 0;

 protected:
  ~IExporter() = default;
};

}  // namespace AVBased
