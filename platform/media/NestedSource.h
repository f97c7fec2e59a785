#pragma once

#include <atomic>
#include <functional>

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

// Takes the depth along to helper threads that open or read files for this one.
class CNestingLevel {
 public:
  CNestingLevel();
  ~CNestingLevel();  // what was too deep for a helper is so for this thread

  void Run(const std::function<void()>& body);  // on any thread; what it throws is only recorded

 private:
  const int depth_;
  std::atomic<bool> tooDeep_ = false;
};

// A source together with the importer that its movie description belongs to.
IAVSource* MakeNestedSource(OpenedSource opened);

}  // namespace AVBased
