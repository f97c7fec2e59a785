/*
 * Fades the loudness from one factor to another over a stretch of time. Apply works out where each
 * moment lies in the fade from the block's own time stamp, so nothing is carried over from block
 * to block. With the default factors, both 1, the sound stays as it is.
 */
#include <algorithm>

#include "media/filters/AudioFilter.h"
#include "media/filters/Number.h"

namespace AVBased {

namespace {

class AudioFader : public AudioFilter {
  void Set(std::string_view name, const char* value) override {
    double* setting = name == "fader_start_time"    ? &start_
                      : name == "fader_duration"    ? &duration_
                      : name == "fader_start_scale" ? &startScale_
                      : name == "fader_end_scale"   ? &endScale_
                                                    : nullptr;
    if (setting) *setting = ToNumber(value, *setting);
  }

  void Apply(IRawAudioFrame* frame) override {
    const unsigned channels = frame->GetChannels(), rate = frame->GetSampleRate();
    const auto samples = GetSamples(frame);
    if (channels == 0 || rate == 0) return;
    // Negative as long as the fade hasn't begun.
    const double begin =
        static_cast<double>(frame->GetTimeStamp()) / audioTicksPerMs - start_;  // into the fade
    // Goes on by one sample of each channel, so that all channels of a moment get the same factor.
    for (size_t i = 0; i + channels <= samples.size(); i += channels) {
      const float factor = ScaleAt(begin + 1000.0 * static_cast<double>(i / channels) / rate);
      for (unsigned channel = 0; channel < channels; ++channel)
        samples[i + channel] = Scale(samples[i + channel], factor);
    }
  }

  float ScaleAt(double ms) const {
    // Outside the fade the nearer end's factor holds. From 1 to 0 in 1000 ms, the factor at 250 ms
    // is 0.75. Without a duration it jumps at the start.
    const double part = duration_ > 0 ? std::clamp(ms / duration_, 0.0, 1.0) : ms >= 0;
    return static_cast<float>(startScale_ + (endScale_ - startScale_) * part);
  }

  double start_ = 0, duration_ = 0;  // ms
  double startScale_ = 1, endScale_ = 1;
};

const Offer<IAudioFilter> offer("audio_fader", [](IAVManager*) -> IAudioFilter* { return new AudioFader; });

}  // namespace

}  // namespace AVBased
