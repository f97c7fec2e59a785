#pragma once

#include <deque>
#include <mutex>
#include <vector>

namespace KavroBased {

// A queue of bytes.
class CDataBuffer2 {
 public:
  explicit CDataBuffer2(bool locking) : locking_(locking) {}  // locking: several threads may use it

  void Push(const void* data, unsigned long count);  // a copy; throws e_NoMemory and is then unchanged
  unsigned long Pop(void* to, unsigned long count);  // how many there were; a null target drops them
  unsigned long GetDataSize() const;
  void Clear();

 private:
  std::unique_lock<std::mutex> Lock() const;

  bool locking_;
  mutable std::mutex mutex_;
  std::deque<std::vector<unsigned char>> chunks_;
  unsigned long taken_ = 0;  // bytes already popped from the first chunk
  unsigned long size_ = 0;
};

}  // namespace KavroBased
