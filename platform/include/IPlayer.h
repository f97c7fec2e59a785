#pragma once

#include "platform/Frames.h"
#include "platform/IAVSource.h"

enum PlayerState {
  psPlaying = 0,
  psOpen = 1,
  psClosed = 2,
  psStopped = 3,
};

// Both are called on the player's threads, never on the caller's. The sound is packed 16-bit stereo at
// 44.1 kHz and changed in place; sourceMs is its position in the source. The picture is lent for the call and
// must stay as it is: it may be shown again.
using AudioCb = void (*)(void* context, void* data, unsigned bytes, AVBased::KavroSampleFormat format,
                         int sourceMs, int);
using VideoCb = void (*)(void* context, AVBased::IRawVideoFrame* frame);

// Used by one thread, and not by the callbacks. Positions and durations count in the whole source, in ms, never
// from the trim points.
struct IPlayer {
  virtual void* GetInterface(const char* name) = 0;  // "IPlayerAdvancedName"
  virtual void Free() = 0;
  // Opens the source last set: false without one. Needs neither a sound device nor a source with sound.
  virtual bool OpenAudioOutput(int channels, int rate, int format, int, int) = 0;
  virtual void Close() = 0;  // returns when no callback runs or will run; the source stays set
  virtual void Play() = 0;
  virtual void Pause() = 0;
  virtual void Stop() = 0;  // as Close, but duration and current frame stay known
  // Synchronous: GetPosition then answers exactly the target, within the trim points, and never less.
  // Shows nothing by itself; the next Play or RefreshVideo shows the target's picture.
  virtual bool Seek(unsigned ms) = 0;
  virtual int GetState() = 0;       // PlayerState
  virtual void RefreshVideo() = 0;  // asynchronous: the current picture once more
  virtual bool IsEof() = 0;         // the last picture and sound were presented
  virtual void SetAudioOutputCallback(AudioCb callback, void* context) = 0;
  virtual void SetVideoOutputCallback(VideoCb callback,
                                      void* context) = 0;  // without one no picture is decoded
  virtual unsigned GetDuration() = 0;
  virtual unsigned GetPosition() = 0;
  virtual void GetCurrentFrame(
      AVBased::IRawVideoFrame** frame) = 0;  // a Clone, the caller's; null: none shown yet
  // Only stores the pointer, which stays the caller's: unbind a source before freeing it.
  virtual bool SetSource(AVBased::IAVSource* source) = 0;

 protected:
  ~IPlayer() = default;
};

struct IPlayerAdvanced {
  virtual bool NextFrame() = 0;
  virtual bool PreFrame() = 0;
  virtual bool SetTrimStartPoint(unsigned ms) = 0;  // trims survive Stop and Close, not SetSource
  virtual bool SetTrimEndPoint(unsigned ms) = 0;
  virtual unsigned GetTrimStartPoint() = 0;
  virtual unsigned GetTrimEndPoint() = 0;
  // Of the picture shown: which 0 its time stamp (64 bits), 1 its duration (32 bits).
  virtual bool GetBorderTime(int which, void* value, int* scratch) = 0;

 protected:
  ~IPlayerAdvanced() = default;
};

IPlayer* CreatePlayer();  // makes no thread and opens no device before it must
