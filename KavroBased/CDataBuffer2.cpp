/*
 * Keeps bytes in the order they came, each Push as a chunk of its own, while Pop takes them from
 * the front regardless of chunk borders. taken_ marks how far the first chunk is used, and size_
 * equals the bytes of all chunks minus taken_.
 */
#include "KavroBased/CDataBuffer2.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "KavroBased/service/Exception.h"

namespace KavroBased {

std::unique_lock<std::mutex> CDataBuffer2::Lock() const {
  // Without locking the returned lock owns nothing, so callers need not care.
  return locking_ ? std::unique_lock(mutex_) : std::unique_lock(mutex_, std::defer_lock);
}

void CDataBuffer2::Push(const void* data, unsigned long count) {
  if (!data || count == 0) return;
  const auto lock = Lock();
  const auto* bytes = static_cast<const unsigned char*>(data);
  try {
    chunks_.emplace_back(bytes, bytes + count);
  } catch (const std::bad_alloc&) {
    Throw(e_NoMemory, "No enough memory");
  } catch (const std::length_error&) {
    Throw(e_NoMemory, "No enough memory");
  }
  size_ += count;
}

unsigned long CDataBuffer2::Pop(void* to, unsigned long count) {
  const auto lock = Lock();
  unsigned long popped = 0;
  while (popped < count && !chunks_.empty()) {
    const auto& chunk = chunks_.front();
    // With chunks of 4 and 6 bytes, a Pop of 5 takes 4, drops that chunk, then takes 1 and leaves
    // taken_ at 1.
    const unsigned long part = std::min<unsigned long>(count - popped, chunk.size() - taken_);
    if (to) std::memcpy(static_cast<unsigned char*>(to) + popped, chunk.data() + taken_, part);
    popped += part;
    taken_ += part;
    if (taken_ < chunk.size()) break;
    chunks_.pop_front();
    taken_ = 0;
  }
  size_ -= popped;
  return popped;
}

unsigned long CDataBuffer2::GetDataSize() const {
  const auto lock = Lock();
  return size_;
}

void CDataBuffer2::Clear() {
  const auto lock = Lock();
  chunks_.clear();
  taken_ = size_ = 0;
}

}  // namespace KavroBased
