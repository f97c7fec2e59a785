#include "KavroBased/service/Guard.h"
#include "plugin/CTesselin.h"

// The manager calls it whenever it needs an importer of timelines.
extern "C" KAVRO_API AVBased::IAVImporter* CreateImporter(AVBased::IAVManager* manager) {
  return Guard<AVBased::IAVImporter*>(nullptr, [&] {
    NotNull(manager);
    GetKavroException()->Clear();
    return new AVBased::CTesselin(manager);
  });
}
