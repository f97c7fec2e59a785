#include <memory>

#include "Film.h"
#include "Picture.h"

// The curtain opens on the stage of the ground picture. Its cloth is the picture's own: the closed curtain is
// the parted one, spread over half the stage, fold by fold.

namespace {

float Ease(float t) {
  t = std::clamp(t, 0.f, 1.f);
  return t * t * (3 - 2 * t);
}

// The left half of the stage. The right half is another one, seen in a mirror.
struct Half {
  Picture ground;
  std::vector<float> edge;     // of the parted curtain, in each row
  std::vector<float> valance;  // the lower end of the cloth that hangs across, in each column
  int band, bandEnd;           // rows of the cord that holds the curtain aside
};

Half Study(const QImage& picture) {
  Half half{Picture(picture), {}, {}, 0, 0};
  const Picture& g = half.ground;
  const int middle = g.w / 2;
  const auto isGold = [](Colour c) { return c.g > .6f * c.r && c.r - c.b > 35; };
  for (int x = 0; x < g.w; ++x) {
    int y = g.h / 6;
    while (y > 0 && !isGold(g.At(x, y))) --y;
    half.valance.push_back(y + 1);
  }
  const float lowest = *std::max_element(half.valance.begin(), half.valance.end());
  for (int y = 0; y < g.h; ++y) {
    int x = middle;
    while (x > 0 && g.At(x, std::max(y, int(lowest) + 8)).r - g.At(x, std::max(y, int(lowest) + 8)).g < 55)
      --x;
    half.edge.push_back(x + 1);
  }
  for (int y = g.h / 2; y < g.h; ++y)
    if (isGold(g.At(20, y)) && g.At(20, y).r > 90) {
      if (!half.band) half.band = y - 6;
      half.bandEnd = y + 7;
    }
  // The cord itself isn't red: there the edge runs straight on.
  for (int y = half.band; y < half.bandEnd; ++y) {
    const float share = float(y - half.band) / (half.bandEnd - half.band);
    half.edge[y] = half.edge[half.band - 1] * (1 - share) + half.edge[half.bandEnd] * share;
  }
  return half;
}

// open: 0 closed, 1 as in the ground picture
void PaintHalf(Picture& painted, const Half& half, float open, bool mirrored) {
  const Picture& g = half.ground;
  const float lowest = *std::max_element(half.valance.begin(), half.valance.end());
  const float settled = Ease((open - .82f) / .18f), light = .3f + .7f * Ease(open * 1.6f),
              closed = 1 - Ease(open);
  for (int y = 0; y < g.h; ++y) {
    const float fromCord = std::abs(float(y - half.band)) / g.h;  // the cord pulls, the rest follows
    const float edge =
        half.edge[y] + (g.w / 2 + 6 - half.edge[y]) * (1 - Ease(open * 1.25f - .35f * fromCord));
    for (int x = 0; x < g.w / 2; ++x) {
      const Colour& final = g.At(x, y);
      Colour colour = final;
      if (y >= half.valance[x]) {
        if (x < edge) {
          // Under the valance the cloth is taken from further down, without the shadow that lies there.
          const float row = std::max(float(y), lowest + 50),
                      shadow = .8f * std::exp((half.valance[x] - y) / 26);
          const auto cloth = [&](float from) {
            const float width = half.edge[int(from)], hem = .13f * width, inside = edge - x;
            return g.Sample(
                width - (inside < hem ? inside : hem + (inside - hem) * (width - hem) / (edge - hem)), from);
          };
          // The closed curtain has neither the cord nor the creases around it.
          const float above = half.band - 1 - .13f * g.h * closed, below = half.bandEnd + .08f * g.h * closed;
          if (row > above && row < below) {
            const float share = (row - above) / (below - above);
            colour = cloth(above) * (1 - share) + cloth(below) * share;
          } else {
            colour = cloth(row);
          }
          colour = colour * (1 - shadow) * std::min(1.f, (edge - x) / 2);
        } else {
          colour = final * (light * (1 - .7f * std::exp((edge - x) / 40)));
        }
        colour = colour * (1 - settled) + final * settled;
      }
      painted.At(mirrored ? g.w - 1 - x : x, y) = colour;
    }
  }
}

}  // namespace

std::function<QImage(int)> MatineeOpening(const QImage& ground) {
  const auto left = std::make_shared<Half>(Study(ground));
  const auto right = std::make_shared<Half>(Study(ground.mirrored(true, false)));
  return [=](int frame) {
    const float open = std::clamp((frame - 6) / 62.f, 0.f, 1.f);
    Picture painted(ground.width(), ground.height());
    PaintHalf(painted, *left, open, false);
    PaintHalf(painted, *right, open, true);
    return painted.ToImage().scaledToWidth(720, Qt::SmoothTransformation);
  };
}
