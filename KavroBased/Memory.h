#pragma once

#include <cstddef>

void* _aligned_malloc(size_t size, size_t alignment);  // null: no memory
void _aligned_free(void* block);

namespace KavroBased {

// One block from malloc, freed with its holder.
struct MallocAllocator {
  MallocAllocator() = default;
  ~MallocAllocator();
  MallocAllocator(const MallocAllocator&) = delete;
  MallocAllocator& operator=(const MallocAllocator&) = delete;

  void* Malloc(unsigned long newSize);  // in place of the block held; throws e_NoMemory

  void* pointer = nullptr;
  unsigned long size = 0;
};

}  // namespace KavroBased
