#pragma once

#include <mutex>

namespace KavroBased {

class CXMutex {  // recursive
 public:
  bool Lock(unsigned ms = 0xFFFFFFFF);  // false: still held by another thread after that time
  void Unlock() { mutex_.unlock(); }
  void lock() { Lock(); }  // both for std::lock_guard
  void unlock() { Unlock(); }

 private:
  std::recursive_mutex mutex_;
};

// The same behind a handle. A null handle throws e_BadPointer.
CXMutex* init_critical();
void enter_critical(CXMutex* handle);
void leave_critical(CXMutex* handle);
void delete_critical(CXMutex* handle);

}  // namespace KavroBased
