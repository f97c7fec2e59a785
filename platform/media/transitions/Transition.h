#pragma once

#include <string>

#include "media/filters/Failures.h"
#include "media/filters/VideoFilter.h"
#include "media/pixels/Overlay.h"

namespace AVBased {

// What shows at one place of the frame while the old picture gives way to the new one.
struct Mix {
  float next;        // the new picture's share; below 0 counts as 0, above 1 as 1
  float oldX, newX;  // the column of either picture that stands here; beyond its edges it is clear
};

// The change at its progress from 0 to 1. Sizes and places count pixels; a pixel's middle is at ….5.
struct Stage {
  float width, height, progress;
  float sine, cosine;  // of the progress as a part of a full turn
};

// A transition's mix for one pixel, and the same for a row, compiled into one loop.
using MixPixel = Mix(const Stage& stage, float x, float y);
using MixRow = void (*)(const Stage& stage, float x, float y, int count, Mix* row);

template <MixPixel mix>
void ForRow(const Stage& stage, float x, float y, int count, Mix* row) {
  for (int i = 0; i < count; ++i) row[i] = mix(stage, x + static_cast<float>(i), y);
}

// The share at the smooth edge of a mask, of a distance in pixels that is positive inside.
inline float Edge(float distance) { return distance + 0.5f; }

// A slideshow's picture and, from a start time on, its change into the next one, over the incoming frame.
// All transitions are this filter; each only adds its mix.
class Transition : public VideoFilter {
 public:
  Transition(IAVManager* manager, MixRow mix) : manager_(manager), mix_(mix) {}
  bool FollowsTheTime() const override { return true; }

 private:
  // A file's first picture, fitted into the frame with clear space around it.
  struct Still {
    std::string path;
    QImage fitted;
  };

  void Set(std::string_view name, const char* value) override;
  void Apply(IRawVideoFrame* frame, int ms, const Placement& placement) override;
  void Draw(IRawVideoFrame* frame, int ms);
  const QImage& Fit(Still& still, QSize size);

  IAVManager* manager_;
  MixRow mix_;
  double duration_ = 0, start_ = 0;  // ms; the start may lie before the first frame
  Still old_, next_;
  Failures failures_;
};

}  // namespace AVBased
