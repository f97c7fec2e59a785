#pragma once

#include <span>
#include <string_view>

#include "media/Registry.h"
#include "platform/Filters.h"
#include "platform/Owned.h"

namespace AVBased {

// What all audio filters share. A filter is a subclass that changes a block's samples in place.
class AudioFilter : public IAudioFilter {
 public:
  void SetParameter(const char* name, const char* value) override;
  void Seek(long long) override {}
  IRawAudioFrame* ProcessFrame(IRawAudioFrame* frame) override;
  void ProcessFrameInPlace(IRawAudioFrame* frame) override;
  void Release() override { delete this; }

 protected:
  virtual ~AudioFilter() = default;

  virtual void Set(std::string_view name, const char* value) = 0;
  virtual void Apply(IRawAudioFrame* frame) = 0;

  // The samples of all channels in turn. Sources and players deliver nothing else; throws for other formats.
  static std::span<int16_t> GetSamples(IRawAudioFrame* frame);
  static int16_t Scale(int16_t sample, float factor);  // clips

 private:
  Owned<IRawAudioFrame> result_;
};

}  // namespace AVBased
