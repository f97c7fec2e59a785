#pragma once

#include "media/import/Film.h"
#include "platform/IAVSource2.h"

namespace AVBased {

// Reads streams of one film without decoding them. Throws for an id that the film lacks, or that is named
// twice.
IAVCompressedSource* MakePacketSource(std::shared_ptr<const FilmInfo> film, const std::vector<int>& ids);

}  // namespace AVBased
