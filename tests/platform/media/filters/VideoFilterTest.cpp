/*
 * Applies each video filter to painted pictures and checks the result by colour, mostly in both
 * BGRA and planar YUV. The table of effects feeds the tests that hold for many filters; others
 * look at one property, such as flips, bars, transparency or turning. Nearly all follow one path:
 * paint a frame, make a filter by name, process the frame in place, then compare single colours or
 * a second painted picture. Tolerances allow for rounding and for the halved colour resolution of
 * YUV.
 */
#include <gtest/gtest.h>

#include "KavroBased/service/Exception.h"
#include "Painting.h"

using namespace AVBased;

namespace {

constexpr unsigned formats[] = {pfBGRA, pfYUV420P};

Colour Meadow(int x, int y) {  // soft enough for half the colour, uneven enough to tell all directions apart
  return {40 + x + y / 2, 200 - x, 60 + 2 * y - x / 4};
}

struct Effect {
  const char* name;
  Parameters parameters;
};

const Effect effects[] = {
    {"brightness_contrast", {{"brightness", "20.000"}, {"contrast", "-30.000"}, {"saturation", "50.000"}}},
    {"simple_gauss_blur", {}},
    {"simple_laplacian_sharpen", {}},
    {"gray", {}},
    {"flip_color", {}},
    {"invert", {}},
    {"aged_film", {}},
    {"reverse", {{"mirror", "1"}, {"vertical", "0"}}},
    {"reverse", {{"mirror", "0"}, {"vertical", "1"}}},
};

}  // namespace

TEST(VideoFilters, ChangeThePictureAlikeInBothFormats) {
  // A fine pattern in grey gives blur and sharpening something to do.
  const Painter scene = [](int x, int y) {
    // The stripes are three columns wide and shift red, green and blue alike, so they live in the
    // brightness and survive the halved colour. All values stay between 22 and 215, so none is
    // clipped while painting.
    const int grain = x % 6 < 3 ? 15 : -15;
    const Colour c = Meadow(x, y);
    return Colour{c.r + grain, c.g + grain, c.b + grain};
  };
  for (const Effect& effect : effects) {
    SCOPED_TRACE(effect.name);
    Frame results[2];
    for (int i = 0; i < 2; ++i) {
      const auto filter = MakeFilter(effect.name, effect.parameters);
      ASSERT_TRUE(filter);
      EXPECT_EQ(filter->GetKind(), videoEffectKind);
      filter->SetParameter("duration", "-1");
      results[i] = Paint(formats[i], 96, 64, scene);
      // Both formats need the same time stamp, since the aged film draws its flaws from it.
      results[i]->SetTimeStamp(1240);
      filter->ProcessFrameInPlace(nullptr, noVideoTime, results[i].get());
      // Guards against a filter that does nothing, which would pass the comparison of the formats
      // below.
      EXPECT_GT(Difference(results[i].get(), Paint(formats[i], 96, 64, scene).get()), 8);
    }
    EXPECT_LE(Difference(results[0].get(), results[1].get(), 5), 9);
  }
}

TEST(VideoFilters, MakeTheColoursThatTheirNamesPromise) {
  const Colour brick{200, 90, 60};
  // The grey of brick is about 120. Flipping the colour mirrors each channel about it: 200 becomes
  // 40. Saturation 50 stretches the distance by half: 80 above becomes 120 above, giving 240.
  // Contrast 100 doubles the distance from 128: 120 becomes 112. Blur and sharpening must leave a
  // flat colour as it is.
  const struct {
    Effect effect;
    Colour expected;
  } cases[] = {
      {{"gray", {}}, {120, 120, 120}},
      {{"invert", {}}, {55, 165, 195}},
      {{"flip_color", {}}, {40, 150, 180}},
      {{"brightness_contrast", {{"brightness", "100"}, {"saturation", "-100"}}}, {247, 247, 247}},
      {{"brightness_contrast", {{"brightness", "-100.000"}, {"saturation", "-100.000"}}}, {0, 0, 0}},
      {{"brightness_contrast", {{"contrast", "-100.000"}, {"saturation", "-100"}}}, {128, 128, 128}},
      {{"brightness_contrast", {{"contrast", "100.000"}, {"saturation", "-100"}}}, {112, 112, 112}},
      {{"brightness_contrast", {{"saturation", "50"}}}, {240, 75, 30}},
      {{"simple_gauss_blur", {}}, brick},
      {{"simple_laplacian_sharpen", {}}, brick},
      {{"reverse", {{"mirror", "0"}, {"vertical", "0"}}}, brick},
  };
  for (const unsigned format : formats)
    for (const auto& [effect, expected] : cases) {
      const Frame frame = Paint(format, 32, 16, [&](int, int) { return brick; });
      MakeFilter(effect.name, effect.parameters)->ProcessFrameInPlace(nullptr, 0, frame.get());
      const Colour found = ColourAt(frame.get(), 9, 9);
      EXPECT_LE(found.DistanceTo(expected), 4) << effect.name << ": " << found << ", not " << expected;
    }
}

TEST(VideoFilters, AFlippedPictureKeepsTheOrderOfItsFields) {
  for (const bool upperFirst : {true, false}) {
    // The field that is shown first is light.
    const Frame frame = Paint(pfYUV420P, 32, 16, [&](int, int y) {
      // With the upper field first the even rows are light, otherwise the odd ones. Both colours
      // are grey, so sharing colour samples between the fields does no harm.
      return y % 2 == !upperFirst ? Colour{200, 200, 200} : Colour{40, 40, 40};
    });
    frame->SetInterlaced(true);
    frame->SetTopFieldFirst(upperFirst);
    MakeFilter("reverse", {{"vertical", "1"}})->ProcessFrameInPlace(nullptr, 0, frame.get());
    // Sixteen rows turned over put row 0 at 15, so even rows become odd ones. The flag has to
    // follow, or the dark field would be shown first.
    EXPECT_GT(ColourAt(frame.get(), 8, frame->IsTopFieldFirst() ? 0 : 1).g, 150);
  }
}

TEST(VideoFilters, FlipsAreExactWhicheverWayTheRowsRun) {
  // Even sides keep each 2 by 2 colour block whole when flipped, so no difference at all is
  // allowed. The colour planes are 17 by 9, which gives them a middle column and row.
  const int width = 34, height = 18;
  for (const unsigned format : formats)
    for (const bool topDown : {true, false})
      for (const auto& [mirror, vertical] : {std::pair{1, 0}, {0, 1}, {1, 1}}) {
        const Frame frame = Paint(format, width, height, Meadow, topDown);
        MakeFilter("reverse", {{"mirror", mirror ? "1" : "0"}, {"vertical", vertical ? "1" : "0"}})
            ->ProcessFrameInPlace(nullptr, 0, frame.get());
        // The expected picture is always painted top down, so a frame with rows running upwards
        // must still look the same. The bindings are copied by name because lambdas cannot capture
        // them directly before C++20.
        const Frame expected =
            Paint(format, width, height, [&, mirror = mirror, vertical = vertical](int x, int y) {
              return Meadow(mirror ? width - 1 - x : x, vertical ? height - 1 - y : y);
            });
        EXPECT_EQ(Difference(frame.get(), expected.get()), 0) << format << topDown << mirror << vertical;
      }
}

TEST(VideoFilters, LeaveTheBarsBlackAndKnowWhereTheyWent) {
  int bars[4] = {8, 4, 2, 6};  // left, top, right, bottom
  const int width = 40, height = 30;
  // The picture covers x 8 to 37 and y 4 to 23. Its edges lie on even positions, so no colour
  // sample mixes bar and picture.
  const auto inside = [&](int x, int y) { return x >= 8 && x < width - 2 && y >= 4 && y < height - 6; };
  for (const unsigned format : formats)
    for (const Effect& effect : effects) {
      const bool flips = std::string(effect.name) == "reverse";
      // Flips move the bars, so they are checked separately below.
      if (flips) continue;
      const Frame frame = Paint(format, width, height, [&](int x, int y) {
        return inside(x, y) ? Colour{90, 160, 200} : Colour{};
      });
      frame->SetBorderData(bars, sizeof bars);
      MakeFilter(effect.name, effect.parameters)->ProcessFrameInPlace(nullptr, 0, frame.get());
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
          if (!inside(x, y)) {
            // Inverting or brightening would lift black, and blur would draw the picture into the
            // bars, if the filter did not keep to the inside.
            ASSERT_LE(ColourAt(frame.get(), x, y).DistanceTo({}), 1)
                << effect.name << " at " << x << ' ' << y;
          }
    }

  const Frame frame = Paint(pfBGRA, width, height, Meadow);
  frame->SetBorderData(bars, sizeof bars);
  MakeFilter("reverse", {{"mirror", "1"}, {"vertical", "1"}})->ProcessFrameInPlace(nullptr, 0, frame.get());
  void* data = nullptr;
  int bytes = 0;
  frame->GetBorderData(&data, &bytes);
  ASSERT_EQ(bytes, 16);
  const int* moved = static_cast<int*>(data);
  // Left and right change places, and so do top and bottom: 8 4 2 6 becomes 2 6 8 4.
  EXPECT_EQ((std::vector<int>(moved, moved + 4)), (std::vector<int>{2, 6, 8, 4}));
}

TEST(VideoFilters, ANewFrameIsTheFiltersAndLeavesTheOldOneAlone) {
  const auto filter = MakeFilter("invert");
  const Frame frame = Paint(pfYUV420P, 32, 32, Meadow);
  frame->SetTimeStamp(4321);
  frame->SetDuration(40);
  // The result is held by a bare pointer and not released here. It belongs to the filter, which
  // therefore has to outlive it.
  IRawVideoFrame* result = filter->ProcessFrame(nullptr, 0, frame.get());
  ASSERT_TRUE(result);
  EXPECT_EQ(Difference(frame.get(), Paint(pfYUV420P, 32, 32, Meadow).get()), 0);
  EXPECT_GT(Difference(frame.get(), result), 40);
  EXPECT_EQ(result->GetTimeStamp(), 4321);
  EXPECT_EQ(result->GetDuration(), 40u);
  EXPECT_EQ(result->GetDuplicatedCount(nullptr), 1u);
}

TEST(VideoFilters, AnAgedFilmFlickersButIsTheSameWhenSeenAgain) {
  // Each call makes a new filter, so equal pictures cannot come from remembered state, only from
  // the time stamp.
  const auto aged = [](int stamp) {
    Frame frame = Paint(pfYUV420P, 64, 64, Meadow);
    frame->SetTimeStamp(stamp);
    MakeFilter("aged_film")->ProcessFrameInPlace(nullptr, 0, frame.get());
    return frame;
  };
  EXPECT_EQ(Difference(aged(5000).get(), aged(5000).get()), 0);
  EXPECT_GT(Difference(aged(5000).get(), aged(5040).get()), 5);
}

TEST(VideoFilters, BlurLetsNoHiddenColourShineThrough) {
  const Frame frame = Paint(pfBGRA, 32, 32, [](int x, int) {
    return x < 16 ? Colour{250, 250, 250, 255} : Colour{0, 0, 0, 0};
  });
  MakeFilter("simple_gauss_blur")->ProcessFrameInPlace(nullptr, 0, frame.get());
  const Colour edge = ColourAt(frame.get(), 16, 16);
  // Plain averaging would mix in the hidden black: with alpha below 200, red would stay below 197.
  // Weighting by alpha keeps it near 250.
  EXPECT_GT(edge.r, 240);
  EXPECT_GT(edge.a, 40);
  EXPECT_LT(edge.a, 200);
}

TEST(VideoFilters, ATurnedPictureFitsTheWindowThatIsCutOutLater) {
  const Colour red{220, 30, 30}, blue{30, 40, 220};
  // A 160 by 90 picture turns into 90 by 160 and is shrunk by 90/160 to fit the height, which
  // makes it 51 by 90. A square is expected at 76, not at its full size.
  const struct {
    int width, height;
    const char* direction;
    int turnedWidth, turnedHeight;
    Colour above;
  } cases[] = {
      {160, 90, "2", 51, 90, red},  // clockwise: the left side comes up
      {160, 90, "1", 51, 90, blue},
      {90, 160, "2", 90, 51, red},
      {100, 100, "2", 76, 76, red},
  };
  for (const unsigned format : formats)
    for (const auto& c : cases) {
      const Frame frame =
          Paint(format, c.width, c.height, [&](int x, int) { return x < c.width / 2 ? red : blue; });
      MakeFilter("EffectNameRotate90X", {{"Rotate90XDerection", c.direction}})
          ->ProcessFrameInPlace(nullptr, 0, frame.get());
      // For 160 by 90 this gives left 54 and top 0, so only the sides have an empty margin to look
      // at. The square has one of 12 all round.
      const int left = (c.width - c.turnedWidth) / 2, top = (c.height - c.turnedHeight) / 2;
      // YUV has no alpha, so there the empty margin is opaque black.
      const Colour clear = format == pfBGRA ? Colour{0, 0, 0, 0} : Colour{};
      // Samples are taken a few pixels away from the edge, where rounding and smoothing could
      // blend the colours.
      EXPECT_LE(ColourAt(frame.get(), c.width / 2, top + 6).DistanceTo(c.above), 4) << c.width << c.direction;
      if (left > 4) {
        EXPECT_LE(ColourAt(frame.get(), left - 4, c.height / 2).DistanceTo(clear), 1) << c.width;
      }
      if (top > 4) {
        EXPECT_LE(ColourAt(frame.get(), c.width / 2, top - 4).DistanceTo(clear), 1) << c.width;
      }
    }
}

TEST(VideoFilters, WorkAtAnySize) {
  std::vector<Effect> all(std::begin(effects), std::end(effects));
  all.push_back({"EffectNameRotate90X", {{"Rotate90XDerection", "2"}}});
  all.push_back({"2D_3D_TransForm", {{"2d_3d_depth", "100"}}});
  for (const unsigned format : formats)
    for (const auto& [width, height] : {std::pair{1, 1}, {2, 9}, {7, 1}, {33, 17}})
      for (const Effect& effect : all) {
        const Frame frame = Paint(format, width, height, Meadow);
        // The last error is shared by the whole program, so one left by an earlier round would be
        // blamed on this filter.
        GetKavroException()->Clear();
        MakeFilter(effect.name, effect.parameters)->ProcessFrameInPlace(nullptr, 0, frame.get());
        EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), "")
            << effect.name << ' ' << width << ' ' << height;
      }
}
