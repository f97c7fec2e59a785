#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/IExporter.h"
#include "platform/IProfile.h"

namespace AVBased {
struct IAVManager;
}

// Plays a timeline into an MPEG stream. All of it throws with the reason.
struct TimelineEncoder {
  // What the timeline says that it lasts, and what was written of it. ms
  struct Lengths {
    double declared = 0, pictures = 0, sound = 0;
    void Check(const std::string& what) const;  // throws when they differ by more than rounding explains
  };

  AVBased::IAVManager* manager = nullptr;
  IProfile* profile = nullptr;
  unsigned threads = 1;
  // Called now and then with the film time reached, ms; what it throws ends the work.
  std::function<void(double ms)> progress;
  bool isMenu = false;  // several are encoded at once, and have no scenes to look ahead for

  double GetLength(const std::string& timeline) const;  // ms
  Lengths Encode(const std::string& timeline, const std::vector<double>& keyTimes,
                 KavroBased::IKavroStream* target) const;
};
