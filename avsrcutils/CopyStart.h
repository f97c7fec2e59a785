#pragma once

#include "platform/IAVImporter.h"

namespace AVBased {

// Copied pictures have to begin with a key picture: the time of the last one up to `ms`, or `ms` itself when
// there is none. video: a stream's id; timelines have their own lists.
int FindCopyStart(IAVImporter* importer, unsigned movie, int video, int ms);

}  // namespace AVBased
