#pragma once

#include "avsrcutils/SourceHelpers.h"

namespace AVBased {

// Timelines open timelines. One that names itself would do so without end: 16 levels are the limit, for
// opening and reading alike. Stands around whatever may open or read another file on this thread.
class CNesting {
 public:
  CNesting();  // throws when that is too deep
  ~CNesting();
  // Throws as soon as any level below was too deep, so that the whole chain fails, not just its last link.
  static void Check();
};

// A source together with the importer that its movie description belongs to.
IAVSource* MakeNestedSource(OpenedSource opened);

}  // namespace AVBased
