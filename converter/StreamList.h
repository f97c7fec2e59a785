#pragma once

#include <vector>

#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IAVSource2.h"

namespace AVBased {

struct SStreamList {
  std::vector<SMItemInfo> items;  // by their place in the output
  bool forEditing = false;        // pictures are written in an editing codec
};

// The streams of a multi-stream task: those that its URL lists, else those of its profile, where the second
// of a kind means the movie's second. The profile gets from the movie what it leaves open: sizes, rates,
// languages, and the range's chapters when it has none; of a timeline, from its first clip. Throws when there
// is no list, or when the two don't agree. importer: stands on the movie.
SStreamList SettleStreams(IAVManager* manager, IAVImporter* importer, const SConvertTask& task,
                          const MovieInfo* movie, bool forEditing);

}  // namespace AVBased
