#pragma once

#include "KavroBased/service/Exception.h"

namespace AVBased {
struct IAVImporter;
struct IAVManager;
struct IExporter;
}  // namespace AVBased

// Films are read and written in a library of its own, whose two functions these are. It brings a hundred
// other libraries along, so the manager loads it with the first film, and programs start without it.
extern "C" {
KAVRO_API AVBased::IAVImporter* CreateFilmImporter(AVBased::IAVManager* manager);
KAVRO_API AVBased::IExporter* CreateFilmExporter(AVBased::IAVManager* manager);
}
