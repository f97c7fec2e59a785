/*
 * Changes brightness, contrast and saturation by exchanging values through tables. Apply fills the
 * tables from the current settings for each picture, so a new setting shows from the next one on.
 * The arithmetic is done for 256 values instead of for each pixel.
 */
#include <algorithm>
#include <cmath>

#include "media/filters/Number.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Colour.h"

namespace AVBased {

namespace {

class BrightnessContrast : public VideoFilter {
  void Set(std::string_view name, const char* value) override {
    double* setting = name == "brightness"   ? &brightness_
                      : name == "contrast"   ? &contrast_
                      : name == "saturation" ? &saturation_
                                             : nullptr;
    if (setting) *setting = std::clamp(ToNumber(value, *setting), -100.0, 100.0);
  }

  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    constexpr double middle = (black + white) / 2.0, halfRange = (white - black) / 2.0;
    ColourTables tables;
    for (int value = 0; value < 256; ++value) {
      // Contrast stretches around the middle: 100 doubles the distance from it, -100 makes all one
      // grey. Brightness 100 lifts the middle to white.
      const double luma = middle + (value - middle) * (1 + contrast_ / 100) + halfRange * brightness_ / 100;
      // At -100 nothing but noColour is left.
      const double colour = noColour + (value - noColour) * (1 + saturation_ / 100);
      tables.luma[value] = static_cast<uint8_t>(std::lround(std::clamp<double>(luma, black, white)));
      // The upper limit lies as far above noColour as black lies below it.
      tables.blue[value] = tables.red[value] =
          static_cast<uint8_t>(std::lround(std::clamp<double>(colour, black, 2 * noColour - black)));
    }
    Recolour(Picture(frame, Picture::withoutPads), tables);
  }

  double brightness_ = 0, contrast_ = 0, saturation_ = 0;  // -100 to 100
};

const Offer<IVideoFilter> offer("brightness_contrast",
                                [](IAVManager*) -> IVideoFilter* { return new BrightnessContrast; });

}  // namespace

}  // namespace AVBased
