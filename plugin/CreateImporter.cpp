#include "KavroBased/service/Guard.h"

// The timeline importer is not built yet.
extern "C" KAVRO_API void* CreateImporter(void*) {
  return Guard<void*>(nullptr, []() -> void* { Throw(e_NotOffered, "Timelines can't be opened yet"); });
}
