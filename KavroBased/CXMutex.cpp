#include "KavroBased/CXMutex.h"

#include "KavroBased/System.h"
#include "KavroBased/service/Exception.h"

namespace KavroBased {

bool CXMutex::Lock(unsigned ms) {
  if (ms == 0xFFFFFFFF) {
    mutex_.lock();
    return true;
  }
  const uint64_t end = KavroBased_GetTicks() + ms;
  while (!mutex_.try_lock()) {
    if (KavroBased_GetTicks() >= end) return false;
    KavroBased_Sleep(10);
  }
  return true;
}

CXMutex* init_critical() { return new CXMutex; }
void enter_critical(CXMutex* handle) { NotNull(handle)->Lock(); }
void leave_critical(CXMutex* handle) { NotNull(handle)->Unlock(); }
void delete_critical(CXMutex* handle) { delete NotNull(handle); }

}  // namespace KavroBased
