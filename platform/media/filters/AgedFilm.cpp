#include <algorithm>
#include <cmath>
#include <vector>

#include "media/filters/VideoFilter.h"
#include "media/pixels/Colour.h"

namespace AVBased {

namespace {

uint32_t Random(uint32_t seed) {  // equal seeds give equal numbers: a film seen twice has the same scratches
  seed = (seed ^ seed >> 16) * 0x7FEB352D;
  seed = (seed ^ seed >> 15) * 0x846CA68B;
  return seed ^ seed >> 16;
}

int Random(uint32_t seed, int from, int to) {
  return from + static_cast<int>(Random(seed) % static_cast<uint32_t>(to - from + 1));
}

void AddGrain(const int8_t* __restrict grain, int count, uint8_t* __restrict luma) {
  for (int x = 0; x < count; ++x)
    luma[x] = static_cast<uint8_t>(std::clamp<int16_t>(static_cast<int16_t>(luma[x] + grain[x]), 0, 255));
}

struct Scratch {
  int left, top, bottom, strength;
};

// A worn print: brown instead of colours, faded, grainy, scratched and unsteady in its light.
class AgedFilm : public VideoFilter {
  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    // The stamp, not the time given: previews give the same time for every picture.
    const uint32_t now = static_cast<uint32_t>(frame->GetTimeStamp());
    const Picture picture(frame, Picture::withoutPads);
    const int width = picture.Width(), height = picture.Height();
    const int speck = std::max(1, height / 500);  // grain and scratches keep their size on the screen
    MakeGrain(width, speck);

    std::vector<Scratch> scratches;
    for (uint32_t i = 0; i < 4; ++i) {
      const uint32_t seed = Random((now + i * 97) / 280 * 4 + i);  // each lasts for some pictures
      if (seed % 3 == 0) continue;
      const int top = Random(seed + 1, -height, height / 2);
      const int trembling = Random(now * 4 + i, -speck, speck);
      scratches.push_back({Random(seed + 2, 0, width) + trembling, top,
                           top + Random(seed + 3, height / 2, height * 2), seed & 64 ? 46 : -38});
    }

    const int flicker = Random(now, -7, 7);
    ColourTables tables;
    for (int value = 0; value < 256; ++value)
      tables.luma[value] = static_cast<uint8_t>(
          std::clamp((value - black) * (232 + 2 * flicker) / 256 + black + 10 + flicker / 2, black, white));
    tables.blue.fill(noColour - 20);
    tables.red.fill(noColour + 14);

    Recolour(picture, tables, [&](uint8_t* luma, int count, int y) {
      const int8_t* grain = &grain_[Random(now * 8191 + static_cast<uint32_t>(y / speck)) % grainStarts];
      AddGrain(grain, count, luma);
      for (const Scratch& scratch : scratches) {
        if (y < scratch.top || y >= scratch.bottom) continue;
        for (int x = std::max(scratch.left, 0); x < std::min(scratch.left + speck, width); ++x)
          luma[x] = static_cast<uint8_t>(std::clamp(luma[x] + scratch.strength, 0, 255));
      }
    });
  }

  // One long row of noise; every row of every picture begins somewhere else in it.
  void MakeGrain(int width, int speck) {
    if (grain_.size() == static_cast<size_t>(width) + grainStarts && speck == speck_) return;
    speck_ = speck;
    grain_.resize(static_cast<size_t>(width) + grainStarts);
    for (size_t i = 0; i < grain_.size(); ++i) {
      const uint32_t seed = static_cast<uint32_t>(i) / static_cast<uint32_t>(speck) * 2;
      grain_[i] = static_cast<int8_t>(Random(seed, -9, 9) + Random(seed + 1, -9, 9));
    }
  }

  static constexpr uint32_t grainStarts = 4096;
  std::vector<int8_t> grain_;
  int speck_ = 0;
};

const Offer<IVideoFilter> offer("aged_film", [](IAVManager*) -> IVideoFilter* { return new AgedFilm; });

}  // namespace

}  // namespace AVBased
