/*
 * Plays one source with three threads that share one mutex and one condition variable. Read fills
 * pictures_ and sound_ ahead of time, ShowPictures gives pictures to the video callback when the
 * clock reaches them, and PlaySound passes sound through the audio callback to the device and
 * corrects the clock by what was played. The lock is released around reading, seeking and
 * callbacks; seeks_ is compared afterwards, and what belongs to an earlier seek is dropped. SeekTo
 * clears reading_, and the source rests until Play, Refresh or a step sets it again. CheckEnd
 * fixes finish_, from which PlaySound tells that playback is over.
 */
#include "player/CPlayback.h"

#include <algorithm>
#include <chrono>

#include "frame/Errand.h"
#include "frame/StillPicture.h"

using namespace AVBased;
using namespace std::chrono_literals;

namespace {

constexpr size_t picturesAhead = 3;
constexpr int chunk = 1024;                             // samples that a callback gets
constexpr int64_t soundAhead = CSoundOutput::rate / 3;  // read
constexpr int64_t outputAhead = 3 * chunk;              // processed: edits are heard that much later
constexpr auto soundTick = 10ms, silence = 20ms, warmUp = 300ms;

constexpr int64_t ToSample(int64_t ms) { return ms * CSoundOutput::rate / 1000; }
constexpr int ToMs(int64_t sample) { return static_cast<int>(sample * 1000 / CSoundOutput::rate); }

int EndOf(IRawVideoFrame* picture) {
  return picture->GetTimeStamp() + static_cast<int>(picture->GetDuration());
}

// The source only lends its picture, so a copy is kept. It must not be modified, because the same
// one may be drawn again.
SharedPicture Keep(IRawVideoFrame* lent) {
  IRawVideoFrame* own = lent->Clone();
  if (!own) return nullptr;
  own->SetCanBeModified(false);
  return {own, EndObject()};
}

bool Has(IAVSource* source, DesireType kind) {
  bool video = false, audio = false;
  source->HasAV(&video, &audio);
  return kind == dtVideo ? video : audio;
}

}  // namespace

CPlayback::CPlayback(IAVSource* source, const PlayerCallbacks& callbacks, int start, int end,
                     SharedPicture shown, bool stays)
    : source_(source),
      callbacks_(callbacks),
      withPictures_(callbacks.video && Has(source, dtVideo)),
      withSound_(Has(source, dtAudio)),
      properties_(static_cast<IAVSourcePropertySet*>(source->GetInterface("IAVSourceSetProperty"))),
      end_(end) {
  SeekTo(start);
  // After SeekTo, which clears current_, and before the move, which empties shown.
  current_ = stays && shown;
  shown_ = std::move(shown);
  reader_ = std::jthread([this](std::stop_token stop) {
    CErrand::Heed(stop);
    Read();
  });
  shower_ = std::thread([this] { ShowPictures(); });
  sounder_ = std::thread([this] { PlaySound(); });
}

CPlayback::~CPlayback() {
  {
    const Lock lock(mutex_);
    // Set under the lock, so that no thread can miss it between testing its condition and falling
    // asleep.
    ending_ = true;
    Move(false);
  }
  changed_.notify_all();
  reader_.request_stop();  // a film without key pictures may be sought for seconds
  reader_.join();
  for (std::thread* thread : {&shower_, &sounder_}) thread->join();
}

// ---- Transport

void CPlayback::SeekTo(int ms) {
  // The caller holds the lock, except in the constructor, where no thread runs yet. The clock is
  // held before it is set to the new place. Read seeks in the source later, so several seeks in a
  // row may cost only one there.
  Move(false);
  if (output_) output_->Clear();
  ++seeks_;
  seeking_ = true;
  running_ = reading_ = refresh_ = current_ = presented_ = stepped_ = over_ = failed_ = false;
  start_ = reached_ = position_ = ms;
  picturesGoOn_ = withPictures_;
  soundGoesOn_ = withSound_;
  finish_.reset();
  stepBack_.reset();
  pictures_.clear();
  soundAt_ = ToSample(ms);
  sound_.Start(soundAt_);
  clock_.Set(ms);
}

void CPlayback::Seek(int ms, int end) {
  const Lock lock(mutex_);
  end_ = end;
  SeekTo(ms);
}

// Stands where it was last told to be. If that place's picture is not on screen yet, it still comes.
void CPlayback::Halt() {
  running_ = false;
  Move(false);
  // The clock may lag behind a position already told or have run past the end; from here on it
  // agrees with the position.
  clock_.Set(TellPosition());
  changed_.notify_all();
}

void CPlayback::Play() {
  const Lock lock(mutex_);
  // The source has been read on for the steps, so pictures and sound are both started afresh from
  // the position.
  if (stepped_) SeekTo(position_);
  running_ = reading_ = true;
  changed_.notify_all();
}

void CPlayback::Pause() {
  const Lock lock(mutex_);
  Halt();
}

void CPlayback::Refresh() {
  const Lock lock(mutex_);
  refresh_ = true;
  if (!current_) reading_ = true;
  changed_.notify_all();
}

int CPlayback::GetPosition() {
  const Lock lock(mutex_);
  return TellPosition();
}

int CPlayback::TellPosition() {
  // With the end at 5000 and the clock at 5020 this gives 5000, and stays there if the device then
  // pulls the clock back to 4980. Only SeekTo and StandAt lower the position.
  const int now = std::min(static_cast<int>(clock_.GetTime()), finish_.value_or(end_));
  return position_ = std::max(position_, now);
}

bool CPlayback::IsOver() {
  const Lock lock(mutex_);
  return over_;
}

bool CPlayback::HasFailed() {
  const Lock lock(mutex_);
  return failed_;
}

SharedPicture CPlayback::GetShown() {
  const Lock lock(mutex_);
  return shown_;
}

SharedPicture CPlayback::AwaitPicture() {
  Lock lock(mutex_);
  // After a seek no picture can come until something asks for reading, so waiting without reading_
  // would not end.
  if (!current_ && reading_) {
    changed_.wait(lock, [&] { return current_ || !pictures_.empty() || !picturesGoOn_; });
    // It stays in the queue, for ShowPictures has yet to draw it.
    if (!current_ && !pictures_.empty()) return pictures_.front();
  }
  if (!running_) CatchUp(lock);
  return shown_;
}

// ---- Steps

void CPlayback::CatchUp(Lock& lock) {
  while (current_ && !stepped_ && reading_) {
    // With the clock at 100 and pictures of 40 ms at 40 and 80, both are taken; the second reaches
    // 120, so there is no need to wait for another.
    changed_.wait(lock, [&] { return IsNextDue() || reached_ > clock_.GetTime() || !picturesGoOn_; });
    if (!IsNextDue()) return;
    shown_ = FetchPicture(lock);
    refresh_ = true;
    changed_.notify_all();
  }
}

void CPlayback::StopToStep(Lock& lock) {
  Halt();
  // With refresh_ set, ShowPictures would take the first picture after a seek away from
  // FetchPicture. Below, stepped_ keeps it from taking those that are due.
  refresh_ = false;
  CatchUp(lock);
  stepped_ = reading_ = true;
  changed_.notify_all();
}

SharedPicture CPlayback::FetchPicture(Lock& lock) {
  changed_.wait(lock, [&] { return !pictures_.empty() || !picturesGoOn_; });
  if (pictures_.empty()) return nullptr;
  SharedPicture picture = std::move(pictures_.front());
  pictures_.pop_front();
  return picture;
}

void CPlayback::StandAt(SharedPicture picture) {
  position_ = picture->GetTimeStamp();
  clock_.Set(position_);
  shown_ = std::move(picture);
  current_ = refresh_ = true;
  changed_.notify_all();
}

bool CPlayback::NextFrame() {
  Lock lock(mutex_);
  StopToStep(lock);
  // Right after a seek the picture of that place has not been taken yet. It comes first, and the
  // step goes on from there; if it is the only one, it is shown and the result is false.
  if (!current_) {
    SharedPicture first = FetchPicture(lock);
    if (!first) return false;
    StandAt(std::move(first));
  }
  SharedPicture next = FetchPicture(lock);
  if (!next) return false;
  StandAt(std::move(next));
  return true;
}

bool CPlayback::PreFrame(int start) {
  constexpr int back = 1000;
  Lock lock(mutex_);
  StopToStep(lock);
  if (!current_) {
    SharedPicture first = FetchPicture(lock);
    if (!first) return false;
    StandAt(std::move(first));
  }
  const SharedPicture shown = shown_;
  const int from = shown->GetTimeStamp();
  if (from <= start) return false;

  SeekTo(std::max(start, from - back));
  // Set after SeekTo, which clears it. The lock is held throughout, so the reader cannot start in
  // between.
  stepBack_ = from;
  StopToStep(lock);
  changed_.wait(lock, [&] { return !stepBack_; });
  // What lies ready is the picture before, the one on screen, and the next. After a seek the one on screen
  // may have begun earlier than it says.
  const auto later = std::find_if(pictures_.begin(), pictures_.end(),
                                  [&](const SharedPicture& one) { return one->GetTimeStamp() > from; });
  // For 1040 on screen the queue holds 1000, 1040 and 1080: later is at 2, so found is 0. Picture
  // 1000 is shown, while 1040 and 1080 stay for the next steps.
  auto found = later - pictures_.begin() - 2;
  // For 1020 on screen with 1000 and 1040 ready, found is -1, yet 1000 began earlier and is taken.
  if (found < 0 && later != pictures_.begin() && pictures_.front()->GetTimeStamp() < from) found = 0;
  const bool exists = found >= 0;
  SharedPicture before = exists ? pictures_[static_cast<size_t>(found)] : shown;
  pictures_.erase(pictures_.begin(), exists ? pictures_.begin() + found + 1 : later);
  StandAt(std::move(before));
  return exists;
}

// ---- Reading

void CPlayback::Read() {
  Lock lock(mutex_);
  while (true) {
    std::optional<DesireType> want;
    changed_.wait(lock, [&] { return ending_ || (reading_ && (seeking_ || (want = GetWanted()))); });
    if (ending_) return;
    if (!seeking_) {
      ReadOnce(lock, *want);
      continue;
    }
    // Cleared before the lock is released: a seek that comes meanwhile sets it again and is served
    // in the next round.
    seeking_ = false;
    const unsigned seeks = seeks_;
    const int to = start_;
    lock.unlock();
    const bool found = source_->Seek(static_cast<unsigned>(to));
    resampler_.reset(CreateAudioResampler(sfS16, CSoundOutput::rate, 2, 0, 0, true, 0));
    lock.lock();
    if (found || seeks != seeks_) continue;
    failed_ = true;
    CheckEnd(true);
  }
}

std::optional<DesireType> CPlayback::GetWanted() const {
  if (finish_) return {};
  // picturesAhead is no limit here, as TakePicture drops the older ones itself.
  if (stepBack_) return dtVideo;
  const bool room = picturesGoOn_ && pictures_.size() < picturesAhead;
  if (room && !current_ && pictures_.empty()) return dtVideo;  // a seek shows its picture at once
  // Where a film has no sound, asking for it brings more pictures: without room for them only what is due.
  const int64_t ahead = room || !picturesGoOn_ ? soundAhead : chunk;
  if (soundGoesOn_ && sound_.GetEnd() < soundAt_ + ahead) return dtAudio;
  if (room) return dtVideo;
  return {};
}

void CPlayback::ReadOnce(Lock& lock, DesireType want) {
  const unsigned seeks = seeks_;
  const bool playing = running_;
  // No picture is passed that a pause would still come back to, nor the last.
  const int now = std::min(TellPosition(), end_ - 1);
  const bool late = picturesGoOn_ && reached_ < now;
  lock.unlock();
  if (late && properties_) properties_->SetProperty(spPassed, now);
  IRawAudioFrame* audio = nullptr;
  IRawVideoFrame* video = nullptr;
  const bool read = source_->ReadFrame(&audio, &video, nullptr, want), failed = !read && !source_->Eof();
  SharedPicture picture = video && withPictures_ ? Keep(video) : nullptr;
  // What is left to do for a film's pixels is done here, while the picture before is drawn.
  if (picture && playing && !picture->GetInterface(stillPictureName))
    picture->GetBuffer(0, nullptr, nullptr, nullptr);
  if (audio) audio = resampler_ ? resampler_->Process(audio) : nullptr;
  lock.lock();
  if (seeks != seeks_) return;
  failed_ = failed;
  // A picture in place of sound has no sound before it.
  if (video && want == dtAudio) sound_.FillTo(ToSample(std::min(video->GetTimeStamp(), end_)));
  if (picture) TakePicture(std::move(picture));
  if (audio) TakeSound(audio);
  // Nor has sound in place of a picture one before it.
  if (audio && want == dtVideo) reached_ = std::max(reached_, ToMs(sound_.GetEnd()));
  CheckEnd(!read || (video && !withPictures_));  // sound is asked for as long as there is any
  changed_.notify_all();
}

void CPlayback::TakePicture(SharedPicture picture) {
  const int time = picture->GetTimeStamp();
  reached_ = std::max(reached_, EndOf(picture.get()));
  if (time >= end_) {
    picturesGoOn_ = false;
    stepBack_.reset();
    return;
  }
  pictures_.push_back(std::move(picture));
  if (!stepBack_) return;
  // With 1040 searched, 960, 1000 and 1040 leave 1000 and 1040; then 1080 is added and ends the
  // search.
  if (time > *stepBack_)
    stepBack_.reset();
  else if (pictures_.size() > 2)
    pictures_.pop_front();
}

void CPlayback::TakeSound(IRawAudioFrame* sound) {
  constexpr int64_t second = 1000 * audioTicksPerMs;
  const int64_t at = (sound->GetTimeStamp() * CSoundOutput::rate + second / 2) / second, end = ToSample(end_);
  // A frame may cross the end: with end at 44100, 1024 samples from 43500 keep 600. One that
  // starts past it gives a negative count and puts nothing.
  const int64_t count = std::min<int64_t>(sound->GetSamplesCount(), end - at);
  unsigned bytes = 0;
  const auto* samples = reinterpret_cast<const int16_t*>(sound->GetBuffer(0, &bytes));
  if (count > 0) sound_.Put(at, samples, static_cast<int>(count));
  if (count < sound->GetSamplesCount() || sound_.GetEnd() >= end) soundGoesOn_ = false;
}

void CPlayback::CheckEnd(bool exhausted) {
  if (exhausted) {
    picturesGoOn_ = soundGoesOn_ = false;
    stepBack_.reset();
  }
  if (picturesGoOn_ || soundGoesOn_ || finish_) return;
  // With pictures until 5000, sound until 5020 and end_ at 9000, all ends at 5020.
  finish_ = std::min(end_, std::max(reached_, ToMs(sound_.GetEnd())));
  changed_.notify_all();
}

// ---- Showing

void CPlayback::ShowPictures() {
  Lock lock(mutex_);
  while (!ending_) {
    SharedPicture due = GetDue();
    if (!due) {
      if (clock_.IsRunning() && !pictures_.empty()) {
        const double rest = pictures_.front()->GetTimeStamp() - clock_.GetTime();
        // The microsecond more makes up for the fraction that is cut off, so that the picture is
        // due on waking.
        changed_.wait_for(lock, std::chrono::microseconds(static_cast<int64_t>(rest * 1000) + 1));
      } else {
        changed_.wait(lock);
      }
      continue;
    }
    if (due != shown_) drawing_ = due->GetTimeStamp();
    shown_ = due;
    current_ = true;
    refresh_ = false;
    const unsigned seeks = seeks_;
    changed_.notify_all();  // there is room for the next
    lock.unlock();
    callbacks_.video(callbacks_.videoContext, due.get());
    lock.lock();
    drawing_.reset();
    // A picture of the old place must not let the sound of the new one begin.
    if (seeks == seeks_) presented_ = true;
    changed_.notify_all();
  }
}

bool CPlayback::IsNextDue() const {
  return !pictures_.empty() && pictures_.front()->GetTimeStamp() <= clock_.GetTime();
}

// Measures the picture being drawn, else the next one ready, else the place that reading has
// reached. Negative means there is still time.
double CPlayback::GetDelay() const {
  if (drawing_) return clock_.GetTime() - *drawing_;
  if (!pictures_.empty()) return clock_.GetTime() - pictures_.front()->GetTimeStamp();
  // ReadOnce also moves reached_ on by sound where a film has no pictures; otherwise such a
  // stretch would count as lateness and hold the clock.
  return picturesGoOn_ ? clock_.GetTime() - reached_ : 0;
}

SharedPicture CPlayback::GetDue() {
  if (!withPictures_) return nullptr;
  SharedPicture due;
  const auto take = [&] {
    due = std::move(pictures_.front());
    pictures_.pop_front();
  };
  // The first picture after a seek is taken even if it begins later than the clock.
  if (!current_ && (running_ || refresh_) && !pictures_.empty()) take();
  // Of several that are due only the last is shown.
  while (!stepped_ && IsNextDue()) take();
  if (due && running_) TellPosition();  // which never goes back behind it
  return !due && current_ && refresh_ ? shown_ : due;
}

// ---- Sounding

bool CPlayback::IsReady() const { return presented_ || (!picturesGoOn_ && pictures_.empty()); }

void CPlayback::Move(bool on) {
  // Only PlaySound starts the clock, after it has opened output_. Before that a call with false
  // ends here, while output_ may still be null.
  if (on == clock_.IsRunning()) return;
  if (on) {
    output_->Run();
    clock_.Run();
  } else {
    output_->Hold();
    clock_.Hold();
  }
  changed_.notify_all();
}

void CPlayback::PlaySound() {
  Lock lock(mutex_);
  while (true) {
    changed_.wait(lock, [&] { return ending_ || (running_ && !over_ && IsReady()); });
    if (ending_) break;
    if (!output_) {
      // Opened without the lock, and then everything is tested again, as the caller may have
      // paused or sought meanwhile.
      lock.unlock();
      auto opened = std::make_unique<CSoundOutput>();
      lock.lock();
      output_ = std::move(opened);
      continue;
    }

    // Whoever only wants to see a picture plays and pauses at once: that must not be heard.
    if (soundAt_ == ToSample(start_)) {
      const auto halted = [&] { return ending_ || !running_; };
      if (changed_.wait_for(lock, silence, halted)) continue;
      // Decoders take a while for the next pictures, too.
      changed_.wait_for(lock, warmUp,
                        [&] { return halted() || !picturesGoOn_ || pictures_.size() >= picturesAhead; });
      if (halted()) continue;
    }

    const int64_t left = output_->GetLeft();
    const bool done = finish_ && soundAt_ >= ToSample(*finish_);
    // Where sound ends before the pictures nothing is lacking: chunks of silence follow until the
    // end.
    const bool lacks = !done && soundGoesOn_ && sound_.GetEnd() < soundAt_ + chunk;
    // A film that is too much for this machine goes on when its pictures have caught up. With the time that
    // drawing takes, they stay within 0.3 s of the position.
    const int patience = clock_.IsRunning() ? 220 : 0;
    // Once held, the clock goes on only when nothing is late any more: it stops at 221 ms and
    // starts again at 0.
    const bool behind = GetDelay() > patience;
    // With 88200 samples handed over, 2205 of them left and a rate of 44100, 85995 have been
    // taken, which is 1950 ms; the latency comes off that.
    if (left > 0 && clock_.IsRunning()) clock_.Hear(ToMs(soundAt_ - left) - CSoundOutput::latencyMs);
    // Between the two cases nothing changes, so a device that ran dry is first filled up to
    // outputAhead again.
    if (behind || (lacks && left == 0))
      Move(false);
    else if (left >= outputAhead || done)
      Move(true);
    if (done && left == 0 && pictures_.empty() && clock_.GetTime() >= *finish_) {
      over_ = true;
      Move(false);
    } else if (behind || done || lacks || left >= outputAhead) {
      changed_.wait_for(lock, soundTick);
    } else {
      PlayChunk(lock);
    }
  }
  output_.reset();
}

void CPlayback::PlayChunk(Lock& lock) {
  int16_t samples[chunk * 2];
  sound_.Take(soundAt_, chunk, samples);
  const unsigned seeks = seeks_;
  const int time = ToMs(soundAt_);
  lock.unlock();
  if (callbacks_.audio) callbacks_.audio(callbacks_.audioContext, samples, sizeof samples, sfS16, time, 0);
  lock.lock();
  // SeekTo has already set soundAt_ to the new place, where this chunk must not be heard.
  if (seeks != seeks_) return;
  output_->Write(samples, chunk);
  soundAt_ += chunk;
  changed_.notify_all();  // there is room for more
}
