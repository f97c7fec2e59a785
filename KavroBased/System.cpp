#include "KavroBased/System.h"

#include <dlfcn.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>

namespace KavroBased {

void KavroBased_Sleep(unsigned ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

uint64_t KavroBased_GetTicks() {
  using namespace std::chrono;
  static const auto first = steady_clock::now();
  return static_cast<uint64_t>(duration_cast<milliseconds>(steady_clock::now() - first).count());
}

int get_cpu_count() { return std::max(1, static_cast<int>(::sysconf(_SC_NPROCESSORS_ONLN))); }

void* load_dll(const std::string& path) { return ::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL); }
void* get_proc_addr(void* library, const char* name) { return ::dlsym(library, name); }
void free_dll(void* library) { ::dlclose(library); }

}  // namespace KavroBased
