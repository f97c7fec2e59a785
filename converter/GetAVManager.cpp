/*
 * Loads the library that makes the AV manager from the program's own folder, finds its factory by
 * name and calls it.
 */
#include "converter/GetAVManager.h"

#include <dlfcn.h>

#include "KavroBased/Paths.h"
#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"

using namespace KavroBased;

AVBased::IAVManager* GetAVManager(const char* folder, IMessageHandler* handler) {
  return Guard<AVBased::IAVManager*>(nullptr, [&] {
    void* library = load_dll(extract_file_path(get_executable_path()) + "sarnel.dylib");
    if (!library) Throw(e_General, std::string("cannot load sarnel,") + ::dlerror());
    void* factory = get_proc_addr(library, "CreateAVManager");
    if (!factory)
      Throw(e_General, std::string("can not find function address(CreateAVManager),") + ::dlerror());
    // The pointer's type is that of the declared CreateAVManager, so declaration and library must
    // agree on the signature.
    return reinterpret_cast<decltype(&CreateAVManager)>(factory)(folder, handler);
  });
}
