/*
 * Keeps what callers set, namely source, callbacks, trims and state, and builds a CPlayback from
 * it when something must run or be drawn. While one exists, position and shown picture come from
 * it; Halt destroys it and keeps its picture in shown_, and GetPlayback makes the next from
 * position_ and shown_. The state starts as closed, and OpenAudioOutput must change that before
 * Play or a step does anything. The source is not owned here.
 */
#include <algorithm>
#include <limits>
#include <string_view>

#include "KavroBased/service/Guard.h"
#include "player/CPlayback.h"

using namespace AVBased;

namespace {

// About 12 days in ms; half the range of int leaves room for adding to it.
constexpr int noEnd = std::numeric_limits<int>::max() / 2;

// Values that int cannot hold become noEnd instead of negative: 4294967295 gives 1073741823.
int ToInt(unsigned ms) { return static_cast<int>(std::min<unsigned>(ms, noEnd)); }

// What callers set and ask for. What runs is a CPlayback, which is only there while it is needed.
class CPlayer final : public IPlayer, public IPlayerAdvanced {
 public:
  void* GetInterface(const char* name) override {
    const bool known = std::string_view(name ? name : "") == "IPlayerAdvancedName";
    // The cast matters, as the caller gets a bare pointer: the second base lies at another address
    // than the first.
    return known ? static_cast<IPlayerAdvanced*>(this) : nullptr;
  }
  void Free() override { delete this; }

  bool SetSource(IAVSource* source) override {
    // The old playback uses the old source, so it must be gone before the source is replaced.
    Close();
    source_ = source;
    trimStart_ = position_ = 0;
    trimEnd_ = noEnd;
    return true;
  }

  void SetAudioOutputCallback(AudioCb callback, void* context) override {
    Callbacks changed = callbacks_;
    changed.audio = callback;
    changed.audioContext = context;
    SetCallbacks(changed);
  }
  void SetVideoOutputCallback(VideoCb callback, void* context) override {
    Callbacks changed = callbacks_;
    changed.video = callback;
    changed.videoContext = context;
    SetCallbacks(changed);
  }

  // ---- Transport

  bool OpenAudioOutput(int, int, int, int, int) override {
    // The arguments are not used, and no device is opened yet: CPlayback does that when it first
    // plays.
    return Guard(false, [&] {
      if (!source_) Throw(e_BadPointer, "There is nothing to play");
      if (IsOpen()) return true;
      Halt();
      auto* properties = static_cast<IAVSourcePropertySet*>(source_->GetInterface("IAVSourceSetProperty"));
      if (properties) {
        properties->SetProperty(spDesireFromPlayer, 1);
        properties->SetProperty(spMultiThreadedDecoding, 1);
      }
      duration_ = std::max(source_->GetDuration(), 0);
      state_ = psOpen;
      return true;
    });
  }

  void Close() override {
    Halt();
    shown_.reset();
    duration_ = 0;
    state_ = psClosed;
  }

  void Stop() override {
    if (state_ == psClosed) return;
    Halt();
    state_ = psStopped;
  }

  void Play() override {
    Guard([&] {
      if (!IsOpen()) return;
      // A file that was gone may be back.
      if (state_ != psPlaying && playback_ && playback_->HasFailed()) Seek(GetPosition());
      GetPlayback().Play();
      state_ = psPlaying;
    });
  }

  void Pause() override {
    if (state_ != psPlaying) return;
    playback_->Pause();
    state_ = psOpen;
  }

  bool Seek(unsigned ms) override {
    if (state_ == psClosed) return false;
    // std::clamp needs a lower bound that is not above the upper one; GetEnd ensures that by never
    // lying before trimStart_. With trims at 1000 and 3000, a seek to 5000 goes to 3000.
    position_ = std::clamp(ToInt(ms), trimStart_, GetEnd());
    if (playback_) playback_->Seek(position_, GetLimit());
    state_ = psOpen;
    return true;
  }

  void RefreshVideo() override {
    Guard([&] {
      if (state_ != psClosed && callbacks_.video) GetPlayback().Refresh();
    });
  }

  bool NextFrame() override {
    return Step([&] { return GetPlayback().NextFrame(); });
  }
  bool PreFrame() override {
    return Step([&] { return GetPlayback().PreFrame(trimStart_); });
  }

  // ---- Trims

  bool SetTrimStartPoint(unsigned ms) override { return SetTrim(trimStart_, ms); }
  bool SetTrimEndPoint(unsigned ms) override { return SetTrim(trimEnd_, ms); }
  unsigned GetTrimStartPoint() override { return static_cast<unsigned>(trimStart_); }
  unsigned GetTrimEndPoint() override { return static_cast<unsigned>(GetEnd()); }

  // ---- What plays

  int GetState() override { return state_; }
  bool IsEof() override { return playback_ && playback_->IsOver(); }
  unsigned GetDuration() override { return static_cast<unsigned>(duration_); }
  unsigned GetPosition() override {
    return static_cast<unsigned>(playback_ ? playback_->GetPosition() : position_);
  }

  void GetCurrentFrame(IRawVideoFrame** frame) override {
    if (!frame) return;
    // Waits for a picture that is still being read. The caller gets a copy of its own.
    const SharedPicture shown = playback_ ? playback_->AwaitPicture() : shown_;
    *frame = shown ? shown->Clone() : nullptr;
  }

  bool GetBorderTime(int which, void* value, int*) override {
    return Guard(false, [&] {
      const SharedPicture shown = playback_ ? playback_->GetShown() : shown_;
      if (!shown) Throw(e_General, "No picture was shown yet");
      // The caller's value must have room for 8 bytes if which is 0, which asks for the time, and
      // else for 4, the duration.
      if (which == 0)
        *static_cast<int64_t*>(NotNull(value)) = shown->GetTimeStamp();
      else
        *static_cast<int32_t*>(NotNull(value)) = static_cast<int32_t>(shown->GetDuration());
      return true;
    });
  }

 private:
  using Callbacks = PlayerCallbacks;

  ~CPlayer() = default;

  bool IsOpen() const { return state_ == psPlaying || state_ == psOpen; }

  // The last position that can be sought, and where playing ends at the latest: a film may be longer than it
  // says, so its own length is no limit.
  int GetEnd() const { return std::max(trimStart_, std::min(trimEnd_, duration_ > 0 ? duration_ : noEnd)); }
  // With a duration of 5000, a trim at 3000 ends playing at 3000; without a trim a film that lasts
  // 5040 is played to its end.
  int GetLimit() const { return trimEnd_ < duration_ ? GetEnd() : noEnd; }

  CPlayback& GetPlayback() {
    // After Stop the last picture remains the one that RefreshVideo draws, which the last argument
    // tells.
    if (!playback_)
      playback_ = std::make_unique<CPlayback>(source_, callbacks_, position_, GetLimit(), shown_,
                                              state_ == psStopped);
    return *playback_;
  }

  void Halt() {
    if (playback_) shown_ = playback_->GetShown();
    playback_.reset();
    // Whoever wants to keep the position must read it before calling this.
    position_ = trimStart_;
  }

  template <class F>
  bool Step(F step) {
    return Guard(false, [&] {
      if (!IsOpen()) return false;
      state_ = psOpen;
      return step();
    });
  }

  bool SetTrim(int& point, unsigned ms) {
    if (!source_) return false;
    // Taken before point changes, as point is one of the two trims that the limit depends on.
    const int limit = GetLimit();
    point = ToInt(ms);
    if (!IsOpen()) {
      Halt();
      return true;
    }
    const int position = static_cast<int>(GetPosition()), inside = std::clamp(position, trimStart_, GetEnd());
    // At 2000, a start moved from 0 to 1000 disturbs nothing. Moved to 2500, playback is sought
    // there, and goes on if it was playing.
    if (position == inside && limit == GetLimit()) return true;
    const bool playing = state_ == psPlaying;
    Seek(static_cast<unsigned>(inside));
    if (playing) Play();
    return true;
  }

  void SetCallbacks(const Callbacks& callbacks) {
    if (callbacks == callbacks_) return;
    const int position = static_cast<int>(GetPosition());
    // A CPlayback cannot change its callbacks, so the old one goes and a new one is made at the
    // same place.
    Halt();
    position_ = position;
    callbacks_ = callbacks;
    if (state_ == psPlaying) Play();
  }

  IAVSource* source_ = nullptr;
  Callbacks callbacks_;
  PlayerState state_ = psClosed;
  int duration_ = 0, position_ = 0;  // the position holds while nothing runs
  int trimStart_ = 0, trimEnd_ = noEnd;
  SharedPicture shown_;  // while nothing runs
  std::unique_ptr<CPlayback> playback_;
};

}  // namespace

IPlayer* CreatePlayer() {
  return Guard<IPlayer*>(nullptr, [] { return new CPlayer; });
}
