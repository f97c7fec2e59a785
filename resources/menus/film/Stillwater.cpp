#include <memory>
#include <numbers>

#include "Film.h"
#include "Picture.h"

// The lake breathes: its reflections sway, the small waves drift across them, and high clouds move on.

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

struct Lake {
  Picture ground, still, waves;  // ground = still + waves, below the shore
  int shore, ridge;              // the water begins here; the highest peak
};

// Waves are what differs from the mean of a stretch of the surface; stretches are longer when closer.
void PartWater(Lake& lake) {
  for (int y = lake.shore; y < lake.ground.h; ++y) {
    const int reach = 1 + (y - lake.shore) / 16;
    for (int x = 0; x < lake.ground.w; ++x) {
      Colour sum;
      float weight = 0;
      for (int j = -reach; j <= reach; ++j) {
        const int row = std::clamp(y + j, lake.shore, lake.ground.h - 1);
        for (int i = -2 * reach; i <= 2 * reach; ++i) {
          sum = sum + lake.ground.At(std::clamp(x + i, 0, lake.ground.w - 1), row);
          ++weight;
        }
      }
      lake.still.At(x, y) = sum * (1 / weight);
      lake.waves.At(x, y) = lake.ground.At(x, y) - lake.still.At(x, y);
    }
  }
}

// What flows on for ever although the loop is short: two copies half a round apart, each faded out while it
// jumps back. `even` keeps the strength of fine patterns, which two unlike copies would dull.
template <class Sample>
Colour Flow(int frame, int rounds, bool even, Sample sample) {
  Colour sum;
  float squares = 0;
  for (const double offset : {0., .5}) {
    const float phase = Phase(frame, rounds, offset), weight = 1 - std::abs(2 * phase - 1);
    sum = sum + sample(phase - .5f) * weight;
    squares += weight * weight;
  }
  return even ? sum * (1 / std::sqrt(squares)) : sum;
}

// Grain would fill the film and come and go with its key frames: neighbours that differ by no more are mixed.
Picture WithoutGrain(const Picture& from) {
  Picture smooth = from;
  for (int y = 1; y < from.h - 1; ++y)
    for (int x = 1; x < from.w - 1; ++x) {
      Colour sum;
      float count = 0;
      for (int i = 0; i < 9; ++i) {
        const Colour& near = from.At(x + i % 3 - 1, y + i / 3 - 1);
        if (std::abs(near.Brightness() - from.At(x, y).Brightness()) > 5) continue;
        sum = sum + near;
        ++count;
      }
      smooth.At(x, y) = sum * (1 / count);
    }
  return smooth;
}

}  // namespace

std::function<QImage(int)> StillwaterLoop(const QImage& picture) {
  const bool wide = picture.height() == 404;
  const Picture ground = WithoutGrain(Picture(picture));
  const auto lake = std::make_shared<Lake>(
      Lake{ground, ground, Picture(ground.w, ground.h), wide ? 273 : 363, wide ? 192 : 257});
  PartWater(*lake);

  return [lake](int frame) {
    Picture painted = lake->ground;
    for (int y = 0; y < lake->ridge; ++y) {
      const float high = 1 - float(y) / lake->ridge, drift = 13 * high;
      for (int x = 0; x < painted.w; ++x)
        painted.At(x, y) =
            Flow(frame, 2, false, [&](float t) { return lake->ground.Sample(x - drift * t, y); });
    }
    const float time = kTurn * frame / kLoop;
    for (int y = lake->shore; y < painted.h; ++y) {
      const float near = float(y - lake->shore) / (painted.h - lake->shore), far = 1 / (near + .2f);
      const float sway = 2.2f * near + .35f, drift = 44 * near + 5;
      for (int x = 0; x < painted.w; ++x) {
        const float across = (x - 360) * far * .013f + std::sin(x * .019f + far * 2.3f) +
                             .6f * std::sin(x * .043f - far * 4.1f);  // never in step with each other
        const float swell = std::sin(across * 1.7f + far * 2.1f - 7 * time) +
                            .7f * std::sin(-across * 2.9f + far * 3.7f + 1 - 11 * time) +
                            .5f * std::sin(across * 5.3f + far * 5.9f + 4 - 16 * time);
        const Colour still = lake->still.Sample(x + sway * swell, y + .8f * sway * swell);
        const Colour waves = Flow(frame, 5, true, [&](float t) {
          return lake->waves.Sample(x - drift * t + sway * swell, y + .5f * sway * swell - 2 * near * t);
        });
        painted.At(x, y) = still * (1 + .07f * swell * near) + waves;
      }
    }
    return painted.ToImage();
  };
}
