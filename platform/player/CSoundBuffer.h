#pragma once

#include <cstdint>
#include <vector>

// Stereo sound by its place in time, which counts samples since the source's first instant. It is silent
// where nothing was put.
class CSoundBuffer {
 public:
  void Start(int64_t at);  // empty from there on
  // Follows what is there; only a gap that can be heard counts.
  void Put(int64_t at, const int16_t* samples, int count);
  void FillTo(int64_t end);  // with silence
  int64_t GetEnd() const { return begin_ + static_cast<int64_t>(samples_.size() / 2); }

  void Take(int64_t at, int count, int16_t* to);  // and forgets what lies before its end

 private:
  std::vector<int16_t> samples_;
  int64_t begin_ = 0;
};
