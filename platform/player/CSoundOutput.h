#pragma once

#include <chrono>
#include <cstdint>

// Plays packed 16-bit stereo. Where no device opens, or none a second time, it is silent but takes as long as
// one would. Samples count for each channel. It ends on the thread that made it.
class CSoundOutput {
 public:
  static constexpr int rate = 44100;
  static constexpr int latencyMs = 23;  // from leaving the queue to being heard

  CSoundOutput();  // holds its sound until Run; may take a while
  ~CSoundOutput();
  CSoundOutput(const CSoundOutput&) = delete;
  CSoundOutput& operator=(const CSoundOutput&) = delete;

  void Run();
  void Hold();  // what is left plays after the next Run
  void Clear();
  void Write(const int16_t* samples, int count);
  int64_t GetLeft();  // samples written that were not heard yet

 private:
  using Clock = std::chrono::steady_clock;

  unsigned device_ = 0;  // 0: none
  bool running_ = false;
  int64_t left_ = 0;  // without a device: at that time
  Clock::time_point since_;
};
