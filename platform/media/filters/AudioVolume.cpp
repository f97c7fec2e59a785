/*
 * Makes a sound louder or quieter by one factor for all its samples, whatever their channel.
 */
#include <algorithm>

#include "media/filters/AudioFilter.h"
#include "media/filters/Number.h"

namespace AVBased {

namespace {

class AudioVolume : public AudioFilter {
  void Set(std::string_view name, const char* value) override {
    if (name == "audio_volume") percent_ = std::clamp(ToNumber(value, percent_), 0.0, 1600.0);
  }

  void Apply(IRawAudioFrame* frame) override {
    // At the upper limit of 1600 percent the factor is 16, so a sample of 3000 would be 48000 and
    // is clipped to 32767.
    const float factor = static_cast<float>(percent_ / 100);
    for (int16_t& sample : GetSamples(frame)) sample = Scale(sample, factor);
  }

  double percent_ = 100;
};

const Offer<IAudioFilter> offer("audio_volume", [](IAVManager*) -> IAudioFilter* { return new AudioVolume; });

}  // namespace

}  // namespace AVBased
