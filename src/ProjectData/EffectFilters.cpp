/*
 * Turns picture effects into a list of named filters with their parameters as text. The order is
 * fixed: colours, the one effect of the series, flips, quarter turn, 3D. What changes nothing adds
 * no filter, so default effects give an empty list.
 */
#include "ProjectData/EffectFilters.h"

#include <QByteArray>

// The edits hold neither a turn nor 3D, so those members keep their defaults.
RZPictureEffects::RZPictureEffects(const RZVideoEdits& edits)
    : brightness(edits.brightness),
      contrast(edits.contrast),
      saturation(edits.saturation),
      series(edits.effect),
      mirror(edits.mirror),
      verReverse(edits.verReverse) {}

std::vector<RZFilter> EffectFilters(const RZPictureEffects& effects) {
  std::vector<RZFilter> filters;

  // Cuts off after two decimals: 0.005 counts as nothing, 0.02 counts.
  const auto counts = [](double value) { return static_cast<int>(value * 100) != 0; };
  // Writes a decimal point whatever the locale: 12.5 becomes 12.500.
  const auto text = [](double value) { return QByteArray::number(value, 'f', 3).toStdString(); };
  if (counts(effects.brightness) || counts(effects.contrast) || counts(effects.saturation))
    filters.push_back({"brightness_contrast",
                       {{"brightness", text(effects.brightness)},
                        {"contrast", text(effects.contrast)},
                        {"saturation", text(effects.saturation)}}});

  // Indexed by EffectType, so the order must follow the enum.
  static constexpr const char* series[] = {
      nullptr, "simple_gauss_blur", "simple_laplacian_sharpen", "gray", "flip_color", "invert", "aged_film"};
  if (effects.series > e_NoEffect && effects.series <= e_AgedFilm)
    filters.push_back({series[effects.series], {}});

  // Half a turn is both flips.
  const bool half = effects.angle == 180;
  // A flip that is also set cancels its half of the turn: 180 degrees with mirror leaves only the
  // vertical flip.
  const bool mirror = effects.mirror != half, vertical = effects.verReverse != half;
  if (mirror || vertical)
    filters.push_back({"reverse", {{"mirror", mirror ? "1" : "0"}, {"vertical", vertical ? "1" : "0"}}});
  if (effects.angle == 90 || effects.angle == 270)
    filters.push_back({"EffectNameRotate90X", {{"Rotate90XDerection", effects.angle == 90 ? "2" : "1"}}});
  if (effects.in3D && effects.type3D != 0)
    filters.push_back(
        {filter3D,
         {{"2d_3d_depth", std::to_string(effects.depth3D)}, {"2d_3d_type", std::to_string(effects.type3D)}}});
  return filters;
}
