#pragma once

#include "media/filters/VideoFilter.h"
#include "media/pixels/Colour.h"

namespace AVBased {

// An effect without parameters that only exchanges colours.
class ColourFilter : public VideoFilter {
 public:
  explicit ColourFilter(void (*define)(ColourTables& tables)) { define(tables_); }

 protected:
  void Apply(IRawVideoFrame* frame, int, const Placement&) override {
    Recolour(Picture(frame, Picture::withoutPads), tables_);
  }

 private:
  ColourTables tables_;
};

}  // namespace AVBased
