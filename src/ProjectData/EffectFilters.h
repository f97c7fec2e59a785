#pragma once

#include <string>
#include <utility>
#include <vector>

#include "ProjectData/IRZVideoEditInfo.h"

// A filter of the AV manager by its name, with what it is told.
struct RZFilter {
  const char* name;
  std::vector<std::pair<const char*, std::string>> parameters;
};

struct RZPictureEffects {
  RZPictureEffects() = default;
  explicit RZPictureEffects(const RZVideoEdits& edits);

  double brightness = 0, contrast = 0, saturation = 0;  // -100 to 100
  EffectType series = e_NoEffect;
  bool mirror = false, verReverse = false;
  int angle = 0;  // clockwise, in quarter turns; others count as none
  bool in3D = false;
  int type3D = 1, depth3D = 0;  // type 0: flat all the same
};

inline constexpr char filter3D[] = "2D_3D_TransForm";

// The filters that make these effects, in their order: what a preview runs is what the disc gets.
std::vector<RZFilter> EffectFilters(const RZPictureEffects& effects);
