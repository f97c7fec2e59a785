/*
 * Offers the film importer and exporter under their names and passes requests on to a separately
 * loaded library.
 */
#include "media/Codecs.h"

#include <dlfcn.h>

#include "KavroBased/Paths.h"
#include "KavroBased/System.h"
#include "media/Registry.h"

namespace AVBased {

namespace {

template <class Function>
Function Find(const char* name) {
  static void* const library = [] {
    Dl_info here;
    // Asks for the binary that holds this very code, so the library is found beside it, whatever
    // the working directory is.
    dladdr(reinterpret_cast<void*>(&Find<Function>), &here);
    void* loaded = KavroBased::load_dll(KavroBased::extract_file_path(here.dli_fname) + "libkavrocodecs.so");
    // A throw leaves the static unset, so the next request tries to load again.
    if (!loaded) Throw(e_NotOffered, std::string("Can't open films: ") + dlerror());
    return loaded;  // for good: threads of its codecs may still end
  }();
  return reinterpret_cast<Function>(KavroBased::get_proc_addr(library, name));
}

const Offer<IAVImporter> importer("FFImporter", [](IAVManager* manager) {
  return Find<decltype(&CreateFilmImporter)>("CreateFilmImporter")(manager);
});
const Offer<IExporter> exporter("FFExporter", [](IAVManager* manager) {
  return Find<decltype(&CreateFilmExporter)>("CreateFilmExporter")(manager);
});

}  // namespace

}  // namespace AVBased
