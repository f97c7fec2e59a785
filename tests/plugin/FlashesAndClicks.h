/*
 * Measures whether picture and sound stay together. FlashesAndClicks makes a clip in which both
 * mark each second, Brightness is the look that Play must be given, and Flashes and Clicks turn
 * what was played into two lists of times for ExpectTogether to compare.
 */
#pragma once

#include <cstdlib>
#include <string>
#include <vector>

#include "platform/media/import/Clips.h"
#include "plugin/Played.h"

// Clips that show a flash whenever they sound a click.
namespace played {

inline int Brightness(IRawVideoFrame* frame) {
  unsigned rowBytes = 0, stride = 0, rows = 0;
  const uint8_t* plane = frame->GetBuffer(0, &rowBytes, &stride, &rows);
  // Row bytes are halved in steps of four, so with four-byte pixels this reads a pixel's first
  // byte: 1280 gives 640, pixel 160 of 320.
  return plane[rows / 2 * stride + rowBytes / 8 * 4];
}

// White pictures and a click every second; the first ones at 0.
inline std::string FlashesAndClicks(const std::string& name, const std::string& video,
                                    const std::string& audio, const std::string& codecs, int seconds = 10) {
  const std::string length = "d=" + std::to_string(seconds) + ":";
  return MakeClip(name, "-f lavfi -i \"color=black:s=320x240:" + length + video +
                            ",drawbox=t=fill:c=white:enable='lt(mod(t+0.001,1),0.07)'\" -f lavfi -i "
                            "\"aevalsrc='if(lt(mod(t,1),0.01),0.9*sin(6283*t),0)':" +
                            length + audio + "\" " + codecs);
}

// When they came, ms.
inline std::vector<int> Flashes(const Played& all) {
  std::vector<int> flashes;
  // A flash lasts several pictures: of white ones at 0 and 40 ms only the first counts, as 40 is
  // within 200.
  for (const Picture& picture : all.pictures)
    if (picture.source > 128 && (flashes.empty() || picture.at - flashes.back() > 200))
      flashes.push_back(picture.at);
  return flashes;
}

inline std::vector<int> Clicks(const Played& all) {
  std::vector<int> clicks;
  for (const Sound& sound : all.sounds)
    for (size_t i = 0; i < sound.samples.size(); ++i) {
      if (std::abs(sound.samples[i]) < 6000) continue;
      const int at = static_cast<int>(sound.at + i * 1000.0 / sound.rate);
      if (clicks.empty() || at - clicks.back() > 200) clicks.push_back(at);
    }
  return clicks;
}

inline void ExpectTogether(const Played& all, size_t count) {
  const std::vector<int> flashes = Flashes(all), clicks = Clicks(all);
  // The counts come first, so that the loop stays within both lists.
  ASSERT_EQ(flashes.size(), count);
  ASSERT_EQ(clicks.size(), count);
  for (size_t i = 0; i < count; ++i) ASSERT_NEAR(flashes[i], clicks[i], 40) << "number " << i;
}

}  // namespace played
