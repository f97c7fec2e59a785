#pragma once

#include <atomic>
#include <cmath>
#include <exception>
#include <optional>
#include <set>
#include <thread>

#include "media/export/Encoder.h"
#include "media/export/FilmPlan.h"
#include "media/export/PictureFinisher.h"
#include "media/export/PictureQueue.h"
#include "media/export/dvd/GroupWriter.h"

namespace AVBased {

// What pictures take at most, in bit/s, when their codec loses nothing: no rate can hold it. 0 for any other.
int64_t LosslessRate(const SStreamParams& wanted);

// The picture half of an export: any pictures in, a constant rate out. The caller's thread only copies;
// scaling and encoding go on beside it.
class CVideoTrack {
 public:
  // soundRate: bit/s that the sound beside it takes.
  CVideoTrack(COutput& output, const STrackPlan& wanted, int soundRate, const std::vector<double>& keyTimes,
              unsigned threads, CPassLog& log);
  ~CVideoTrack();

  void Write(IRawVideoFrame* frame, double ms);  // in the output's time; throws also what failed meanwhile
  double GetEnd() const { return endMs_; }       // of what was written, ms
  void End(double latestMs = HUGE_VAL);  // the last picture stands no longer; returns when all is encoded

 private:
  void EncodeAll();
  void Encode(AVFrame* pixels, long long from, long long to);
  void Rethrow();

  CEncoder encoder_;
  std::optional<CGroupWriter> groups_;  // does the encoding for a DVD
  std::set<long long> keys_;            // places of planned key pictures
  double rate_ = 25;                    // places a second
  int placesPerPicture_ = 1;            // more: pictures keep their own times, and none is repeated
  CPictureFinisher finisher_;
  std::unique_ptr<CPictureQueue> queue_;
  long long lastPlace_ = -1;
  double endMs_ = 0;
  std::atomic<long long> end_ = 0;  // in pictures
  std::exception_ptr failure_;      // of the thread; read once failed_ is set
  std::atomic<bool> failed_ = false;
  std::thread thread_;
};

}  // namespace AVBased
