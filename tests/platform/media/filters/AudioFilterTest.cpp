/*
 * Runs the volume, fade and replacement audio filters over small stereo blocks and compares the
 * samples afterwards. A Block lends its own vector to a raw audio frame, so what a filter writes
 * through the frame is read back from the vector. Filters get their parameters before the first
 * block. The replacement test also needs the ffmpeg program, which makes the sound to be played.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <cstdlib>
#include <filesystem>

#include "Painting.h"
#include "avsrcutils/CRawAudioFrame.h"

using namespace AVBased;

namespace {

// Stereo at 1000 Hz, so that a sample lasts a millisecond.
struct Block {
  explicit Block(std::vector<int16_t> content, long long ms) : samples(std::move(content)) {
    // The frame points into the vector, so samples must not be resized while the frame is in use.
    frame.GetBuffer(0)->data = reinterpret_cast<uint8_t*>(samples.data());
    frame.GetBuffer(0)->length = static_cast<unsigned>(samples.size() * 2);
    frame.SetTimeStamp(ms * audioTicksPerMs);
  }

  std::vector<int16_t> samples;
  CRawAudioFrame frame{sfS16, true, true, 1000, 2, 3, false};
};

Owned<IAudioFilter> MakeAudioFilter(const char* name, const Parameters& parameters) {
  Owned<IAudioFilter> filter(Manager().CreateAudioFilter(name));
  for (const auto& [key, value] : parameters) filter->SetParameter(key, value);
  return filter;
}

}  // namespace

TEST(AudioFilters, VolumeClipsInsteadOfWrapping) {
  // At 400 percent 20000 would become 80000 and is held at 32767, and -30000 at -32768.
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
  // The block holds four stereo pairs, one per millisecond from ms on. From 99 they fall on 99,
  // 100, 101 and 102, so a rise that starts at 100 and takes 4 ms scales them by 0, 0, 0.25 and
  // 0.5.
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

// The file says which of its tenths of a second is heard: each is louder than the one before.
TEST(AudioFilters, AReplacementFollowsTheTimeAndLoopsOrFallsSilent) {
  const QTemporaryDir folder;
  const std::string path = (folder.path() + "/is this it?.wav").toStdString();
  ASSERT_EQ(
      std::system(
          ("ffmpeg -v error -f lavfi -i 'aevalsrc=floor(t*10+0.001)/20|floor(t*10+0.001)/20:s=8000:d=0.5' '" +
           path + "'")
              .c_str()),
      0);
  // The sound lasts 500 ms: looped, 1200 lands at 200, in tenth 2, while 900 without a loop is
  // past the end.
  const struct {
    const char* loop;
    int seek;
    std::vector<int> tenths;
  } cases[] = {
      {"0", 0, {0, 1, 2, 3, 4, 0, 0}},         {"0", 300, {3, 4, 0}}, {"0", 900, {0}},
      {"1", 300, {3, 4, 0, 1, 2, 3, 4, 0, 1}}, {"1", 1200, {2, 3}},
  };
  for (const auto& [loop, seek, tenths] : cases) {
    const auto filter = MakeAudioFilter("audio_replace",
                                        {{"audio_replace_path", path.c_str()}, {"audio_replace_loop", loop}});
    filter->Seek(seek * audioTicksPerMs);
    for (const int tenth : tenths) {
      // 100 stereo pairs last a tenth of a second. The filling of 77 lies outside the tolerance of
      // 60, so silence has to be written. The time stamp stays 0: the position comes from Seek and
      // the blocks already filled.
      Block block(std::vector<int16_t>(200, 77), 0);
      filter->ProcessFrameInPlace(&block.frame);
      EXPECT_NEAR(block.samples[100], tenth * 32768 / 20, 60) << loop << " from " << seek;
      EXPECT_NEAR(block.samples[101], tenth * 32768 / 20, 60);
    }
  }

  // A file that is away is silent until it is back.
  const std::string away = path + ".away";
  std::filesystem::rename(path, away);
  const auto filter = MakeAudioFilter("audio_replace", {{"audio_replace_path", path.c_str()}});
  // One filter serves both rounds: the first puts the file back after its check, the second seeks
  // again and must hear tenth 3, which is 4915.
  for (const int expected : {0, 3 * 32768 / 20}) {
    filter->Seek(300 * audioTicksPerMs);
    Block block({7, 7}, 0);
    filter->ProcessFrameInPlace(&block.frame);
    EXPECT_NEAR(block.samples[0], expected, 60);
    if (expected == 0) std::filesystem::rename(away, path);
  }
}
