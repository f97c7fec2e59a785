/*
 * Stores texts and pointers in the process's mapping as offsets, which hold in both processes
 * although the addresses may differ.
 */
#include "KavroBased/CSharedString.h"

#include <cstring>

#include "KavroBased/CMemFileMapping.h"

namespace KavroBased {

namespace {
CMemFileMapping& Mapping() { return *CMemFileMapping::GetInstance(0, nullptr); }
}  // namespace

void* CMemFileMapTypePtr::GetPtr() const {
  void* place = nullptr;
  if (m_offset != 0) Mapping().ReadData(m_offset, 1, &place);
  return place;
}

CSharedString::CSharedString(const char* text) { *this = text; }

CSharedString& CSharedString::operator=(const char* text) {
  if (!text) {
    m_offset = 0;
    return *this;
  }
  const auto bytes = static_cast<unsigned>(std::strlen(text)) + 1;
  const char* old = Mapping().ReadText(m_offset);
  // With 5 characters in place, a text of 3 has 4 bytes and is written over them; one of 4 has 5
  // and is dropped.
  if (old && bytes >= std::strlen(old)) return *this;
  if (!old) m_offset = Mapping().MallcMemory(bytes, nullptr);
  if (void* place = CMemFileMapTypePtr{m_offset}.GetPtr()) std::memmove(place, text, bytes);
  return *this;
}

}  // namespace KavroBased
