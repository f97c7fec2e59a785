#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/FrameHelpers.h"
#include "platform/IPlayer.h"
#include "platform/Owned.h"
#include "player/CPlayClock.h"
#include "player/CSoundBuffer.h"
#include "player/CSoundOutput.h"

using SharedPicture = std::shared_ptr<AVBased::IRawVideoFrame>;

struct PlayerCallbacks {
  AudioCb audio = nullptr;
  void* audioContext = nullptr;
  VideoCb video = nullptr;
  void* videoContext = nullptr;
  bool operator==(const PlayerCallbacks&) const = default;
};

// One opened source while it plays or stands. One thread reads ahead, one hands out pictures when their time
// has come, one hands out sound. Sound leads the clock: whatever is late, it is never dropped.
// All times are in ms of the source.
class CPlayback {
 public:
  // Stands at `start` and plays to `end` at most. Nothing is read before Play, Refresh or a step.
  // shown: the picture on screen, may be null. stays: Refresh gives that one, not the start's.
  CPlayback(AVBased::IAVSource* source, const PlayerCallbacks& callbacks, int start, int end,
            SharedPicture shown, bool stays);
  ~CPlayback();  // then no callback runs any more and nobody uses the source

  void Seek(int ms, int end);  // and stands there
  void Play();
  void Pause();
  void Refresh();
  // Wait until the picture is read. False: there is none.
  bool NextFrame();
  bool PreFrame(int start);

  int GetPosition();
  bool IsOver();
  bool HasFailed();              // reading did, and ended there
  SharedPicture GetShown();      // null: none yet
  SharedPicture AwaitPicture();  // the one on screen, or soon there: waits until it is read

 private:
  using Lock = std::unique_lock<std::mutex>;

  void Read();
  std::optional<AVBased::DesireType> GetWanted() const;  // none: enough lies ready
  void ReadOnce(Lock& lock, AVBased::DesireType want);
  void TakePicture(SharedPicture picture);
  void TakeSound(AVBased::IRawAudioFrame* sound);
  void CheckEnd(bool exhausted);

  void ShowPictures();
  SharedPicture GetDue();  // null: none
  bool IsNextDue() const;
  double GetDelay() const;  // ms for which the next picture should have been on screen

  void PlaySound();
  void PlayChunk(Lock& lock);
  bool IsReady() const;  // the first picture is on screen: sound may begin
  void Move(bool on);    // sound and clock

  void SeekTo(int ms);
  int TellPosition();
  void Halt();
  void CatchUp(Lock& lock);  // waits until shown_ is the picture of the position, while it stands
  void StopToStep(Lock& lock);
  SharedPicture FetchPicture(Lock& lock);  // waits; null: there is none
  void StandAt(SharedPicture picture);

  AVBased::IAVSource* const source_;
  const PlayerCallbacks callbacks_;
  const bool withPictures_, withSound_;              // that somebody wants and the source has
  AVBased::IAVSourcePropertySet* const properties_;  // may be null

  std::mutex mutex_;  // guards all that follows
  std::condition_variable changed_;
  bool ending_ = false;
  bool running_ = false;  // as the caller wants it; the clock runs once there is something to hear and see

  // Reading
  unsigned seeks_ = 0;  // what belongs to an earlier one is thrown away
  bool seeking_ = false, reading_ = false;
  int start_ = 0, end_ = 0;
  bool picturesGoOn_ = false, soundGoesOn_ = false;
  bool failed_ = false;
  int reached_ = 0;              // by pictures
  std::optional<int> finish_;    // where it all ends, once that is known
  std::optional<int> stepBack_;  // only the pictures around this one are wanted
  std::deque<SharedPicture> pictures_;
  CSoundBuffer sound_;
  Owned<IAudioResampler> resampler_;

  // Showing
  SharedPicture shown_;
  bool current_ = false;    // shown_ belongs to the position, not to where playback stood before a seek
  bool presented_ = false;  // its callback is done
  bool refresh_ = false;
  std::optional<int> drawing_;  // the time of a new picture that is not on screen yet

  // Sounding
  std::unique_ptr<CSoundOutput> output_;
  int64_t soundAt_ = 0;  // the next sample for the output
  CPlayClock clock_;
  int position_ = 0;      // as last told
  bool stepped_ = false;  // the sound that lies ready belongs elsewhere
  bool over_ = false;

  std::jthread reader_;
  std::thread shower_, sounder_;
};
