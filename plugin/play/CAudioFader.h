#pragma once

#include "platform/Frames.h"

namespace AVBased {

// Multiplies a run of samples of every channel in place, clipped to the format's range. Samples count per
// channel; the run must lie inside the frame. Formats that nobody scales stay as they are.
void ProcessAudioFade(IRawAudioFrame* frame, double gain, int firstSample, int sampleCount);

// Leads the gain from one value to another over a time, in steps of 5 ms that go on from frame to frame.
class CAudioFader {
 public:
  CAudioFader(unsigned durationMs, double startGain, double endGain);
  bool Fade(IRawAudioFrame* frame);  // false once the time is over; the gain then stays

 private:
  void Step(IRawAudioFrame* frame, int firstSample, int sampleCount, unsigned ms);

  double gain_, step_;
  unsigned duration_, elapsed_ = 0;
};

}  // namespace AVBased
