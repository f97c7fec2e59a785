#pragma once

#include <utility>

#include "KavroBased/service/Exception.h"

// Makes the exception being handled the thread's last error. Only to be called inside a catch block.
KAVRO_API void RecordCurrentException(std::source_location where = std::source_location::current()) noexcept;

// The catch convention: whatever the body throws becomes the thread's last error, and `failure` is returned.
// Every interface method, slot and callback that others call stands in one.
template <class R, class F>
R Guard(R failure, F&& body, std::source_location where = std::source_location::current()) noexcept {
  try {
    return std::forward<F>(body)();
  } catch (...) {
    RecordCurrentException(where);
    return failure;
  }
}

template <class F>
void Guard(F&& body, std::source_location where = std::source_location::current()) noexcept {
  try {
    std::forward<F>(body)();
  } catch (...) {
    RecordCurrentException(where);
  }
}
