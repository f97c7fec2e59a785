#include <gtest/gtest.h>

#include "Painting.h"
#include "avsrcutils/CRawAudioFrame.h"

using namespace AVBased;

namespace {

// Stereo at 1000 Hz, so that a sample lasts a millisecond.
struct Block {
  explicit Block(std::vector<int16_t> content, long long ms) : samples(std::move(content)) {
    frame.GetBuffer(0)->data = reinterpret_cast<uint8_t*>(samples.data());
    frame.GetBuffer(0)->length = static_cast<unsigned>(samples.size() * 2);
    frame.SetTimeStamp(ms * audioTicksPerMs);
  }

  std::vector<int16_t> samples;
  CRawAudioFrame frame{sfS16, true, true, 1000, 2, 3, false};
};

Owned<IAudioFilter> MakeAudioFilter(const char* name, Parameters parameters) {
  Owned<IAudioFilter> filter(Manager().CreateAudioFilter(name));
  for (const auto& [key, value] : parameters) filter->SetParameter(key, value);
  return filter;
}

}  // namespace

TEST(AudioFilters, VolumeClipsInsteadOfWrapping) {
  const struct {
    const char* percent;
    std::vector<int16_t> expected;
  } cases[] = {
      {"0", {0, 0, 0, 0}}, {"50", {500, -500, 10000, -15000}}, {"400", {4000, -4000, 32767, -32768}}};
  for (const auto& [percent, expected] : cases) {
    Block block({1000, -1000, 20000, -30000}, 0);
    MakeAudioFilter("audio_volume", {{"audio_volume", percent}})->ProcessFrameInPlace(&block.frame);
    EXPECT_EQ(block.samples, expected) << percent;
  }
}

TEST(AudioFilters, AFadeFollowsTheTimeOfEverySample) {
  const auto fade = [](const char* from, const char* to, long long ms) {
    Block block(std::vector<int16_t>(8, 1000), ms);
    MakeAudioFilter("audio_fader", {{"fader_start_time", "100"},
                                    {"fader_duration", "4"},
                                    {"fader_start_scale", from},
                                    {"fader_end_scale", to}})
        ->ProcessFrameInPlace(&block.frame);
    return block.samples;
  };
  using Samples = std::vector<int16_t>;
  EXPECT_EQ(fade("0", "1.00", 50), Samples(8, 0));
  EXPECT_EQ(fade("0", "1.00", 99), (Samples{0, 0, 0, 0, 250, 250, 500, 500}));
  EXPECT_EQ(fade("1.00", "0", 101), (Samples{750, 750, 500, 500, 250, 250, 0, 0}));
  EXPECT_EQ(fade("1.00", "0", 5000), Samples(8, 0));
}
