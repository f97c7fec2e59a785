#include "KavroBased/service/Guard.h"

// A plug-in whose only operation fails.
extern "C" KAVRO_API bool OpenFilm() {
  return Guard(false, []() -> bool { Throw(e_FileOperation, "The film\nis damaged"); });
}
