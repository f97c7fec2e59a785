#include "KavroBased/Memory.h"

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "KavroBased/service/Exception.h"

void* _aligned_malloc(size_t size, size_t alignment) {
  void* block = nullptr;
  // The system wants a power of two that a pointer fits into.
  const size_t allowed = std::bit_ceil(std::max(alignment, sizeof(void*)));
  return ::posix_memalign(&block, allowed, size) == 0 ? block : nullptr;
}

void _aligned_free(void* block) { std::free(block); }

namespace KavroBased {

MallocAllocator::~MallocAllocator() { std::free(pointer); }

void* MallocAllocator::Malloc(unsigned long newSize) {
  std::free(pointer);
  size = 0;
  pointer = std::malloc(std::max(newSize, 1ul));
  if (!pointer) Throw(e_NoMemory, "No enough memory");
  size = newSize;
  return pointer;
}

}  // namespace KavroBased
