#pragma once

#include "media/import/Film.h"

namespace AVBased {

// Reads one film. video, audio: a stream's id, noStream or firstStream; throws for an id of another kind.
// The file is only opened when something is read: timelines make many sources just to describe them.
IAVSource* MakeFFSource(std::shared_ptr<const FilmInfo> film, int video, int audio, bool threads);

}  // namespace AVBased
