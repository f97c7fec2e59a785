#pragma once

#include "avsrcutils/StreamParams.h"
#include "media/import/StreamDescription.h"

namespace AVBased {

// One stream of the output, and what makes it. Its codec is named as FFmpeg does.
struct STrackPlan : SStreamParams {
  std::string options;      // for the encoder, "name=value:name=value"
  bool keepsTimes = false;  // pictures stay at their own times where the file can tell those
  std::shared_ptr<const CStreamDescription> source;  // of what is copied, and of subtitles
  unsigned lookAhead = 12000;                        // ms, of a DVD's pictures
};

struct SFilmPlan {
  std::vector<STrackPlan> tracks;
  std::vector<SChapterParams> chapters;
};

SFilmPlan PlanFilm(IProfile* profile);     // its pictures and its sound
SFilmPlan PlanStreams(IProfile* profile);  // the streams and chapters that it lists

}  // namespace AVBased
