#pragma once

#include "KavroBased/service/Exception.h"

// Returns what a call gave, or throws the error that it left; e_BadPointer "Bad pointer" when it left none.
template <class T>
T* NotNullOrPending(T* pointer, std::source_location where = std::source_location::current()) {
  if (!pointer && GetKavroException()->GetExceptionCode() != 0) throw CBaseException(GetKavroException());
  return NotNull(pointer, where);
}
