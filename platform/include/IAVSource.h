#pragma once

#include "platform/Frames.h"

namespace AVBased {

enum DesireType : int32_t { dtEither = 0, dtVideo = 1, dtAudio = 2 };

// One opened movie that yields decoded pictures and sound. Used by one thread at a time.
// Time 0 is the file's first instant.
struct IAVSource {
  virtual void* GetInterface(const char* name) = 0;  // null when not offered
  // Exact: the next picture is the one on screen at that time (stamped with that time if it began
  // earlier), the next sound starts at that time's sample. Nothing earlier is delivered.
  virtual int Seek(unsigned ms) = 0;
  virtual int NextFrame() = 0;
  virtual int PreFrame() = 0;
  virtual int GetDuration() = 0;  // ms
  virtual int GetCurTime() = 0;   // the last video stamp delivered; the last audio stamp without video
  // True: at least one of the two frames is set, the other is null. Both are valid until the next call.
  // False: every selected stream is exhausted (Eof() is true), or reading failed (Eof() is false and the
  // reason is the last exception). A stream that ends early never ends the others.
  // `want` names the kind to deliver as long as there is any: a picture in place of sound has no sound before
  // it. `flags` may be null; it is -1 after opening and seeking, and its low (high) half is cleared once a
  // picture (a sound) was delivered.
  virtual int ReadFrame(IRawAudioFrame** audio, IRawVideoFrame** video, int* flags, DesireType want) = 0;
  virtual int Eof() = 0;
  virtual void Free() = 0;
  virtual void HasAV(bool* video, bool* audio) = 0;

 protected:
  ~IAVSource() = default;
};

using T_AVSourcePropertyID = int;
enum : T_AVSourcePropertyID {
  spDesireFromPlayer = 0,  // 1: a player reads; timelines lead it past clips that can't be opened or read
  spMultiThreadedDecoding = 1,
  spPictureDuration = 2,  // ms a still picture lasts
  spPictureInterval = 3,  // ms between two copies of it
  spHoldLastPicture = 4,  // 1: the last picture of a film lasts until its sound has ended too
  spPassed = 5,           // ms, until the next seek: pictures that others have replaced by then are left out
};

struct IAVSourcePropertySet {  // "IAVSourceSetProperty", of importers (before CreateRawSource) and of sources
  virtual int SetProperty(T_AVSourcePropertyID id, int value) = 0;

 protected:
  ~IAVSourcePropertySet() = default;
};

struct IDVDControl {  // "IDVDControl"
  virtual void SetAngle(int angle) = 0;
  virtual int GetSubtitle() = 0;
  virtual void SetSubtitle(int index) = 0;

 protected:
  ~IDVDControl() = default;
};

struct IChangeTrack {  // "IChangeTrack"
  virtual void SetVideoTrack(int id) = 0;
  virtual void SetAudioTrack(int id) = 0;
  virtual void SetSubtitleTrack(int id) = 0;

 protected:
  ~IChangeTrack() = default;
};

}  // namespace AVBased
