#pragma once

#include <chrono>

// Where playback stands, in ms. Sound devices tell in jumps how far they are: time runs evenly by itself and
// is only led by them.
class CPlayClock {
 public:
  void Set(double ms) {
    base_ = ms;
    since_ = Clock::now();
  }
  void Run() {
    since_ = Clock::now();
    running_ = true;
  }
  void Hold() {
    base_ = GetTime();
    running_ = false;
  }
  bool IsRunning() const { return running_; }

  double GetTime() const {
    const std::chrono::duration<double, std::milli> gone = Clock::now() - since_;
    return running_ ? base_ + gone.count() : base_;
  }

  void Hear(double ms) {  // the device is there
    constexpr double far = 100, share = 0.05;
    const double error = ms - GetTime();
    base_ += error > far || error < -far ? error : error * share;
  }

 private:
  using Clock = std::chrono::steady_clock;

  double base_ = 0;
  Clock::time_point since_;
  bool running_ = false;
};
