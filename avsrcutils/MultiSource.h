#pragma once

#include <functional>

#include "platform/IAVSource2.h"

namespace AVBased {

// An importer's CreateRawSource2, made of its simpler sources: one for each stream that is decoded, and one
// for all packets. atEnd, if given, is told how many ms were read when all are exhausted, and may throw.
IAVSource2* MakeMultiSource(IAVImporter* importer, unsigned movie, const SMItemInfo* items, unsigned count,
                            std::function<void(int)> atEnd = {});

}  // namespace AVBased
