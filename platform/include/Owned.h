#pragma once

#include <memory>

// Platform objects end with their own Free() or Release(), never with delete.
struct EndObject {
  template <class T>
  void operator()(T* object) const {
    if constexpr (requires { object->Free(); })
      object->Free();
    else
      object->Release();
  }
};

// An object that its holder must end. Interfaces take and give plain pointers; whoever receives one to
// keep wraps it at once.
template <class T>
using Owned = std::unique_ptr<T, EndObject>;
