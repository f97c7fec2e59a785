#pragma once

#include <cstdint>

#include "KavroBased/service/Exception.h"

// Places in the process's CMemFileMapping, which must exist. Each is its offset and nothing else, so that it
// may lie in the file itself.
namespace KavroBased {

struct KAVRO_API CMemFileMapTypePtr {
  void* GetPtr() const;  // null for the offset 0, and outside the data area

  uint32_t m_offset = 0;
};

struct KAVRO_API CSharedString {
  explicit CSharedString(const char* text = nullptr);

  // Null: no text. A first text takes room from the end of the area, if there is some. Room is never given
  // back, so a later one replaces it only when it is at least two characters shorter.
  CSharedString& operator=(const char* text);

  uint32_t m_offset = 0;
};

}  // namespace KavroBased
