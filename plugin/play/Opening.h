#pragma once

#include <string>

#include "KavroBased/service/Exception.h"
#include "avsrcutils/CSourceURL.h"

// What all who open an item's files need.
namespace AVBased {

template <class T>
T* Ask(auto* object, const char* name) {
  return object ? static_cast<T*>(object->GetInterface(name)) : nullptr;
}

// Throws what is pending, with the name of the file that it is about.
[[noreturn]] inline void ThrowAbout(const std::string& url, const std::string& otherwise) {
  const CBaseException pending(GetKavroException());
  const std::string reason = pending.GetCode() != 0 ? pending.GetExceptionMsg() : otherwise;
  const std::string path = CSourceURL(url).GetFilePath();
  const bool named = reason.find(path) != std::string::npos;
  Throw(pending.GetCode() != 0 ? pending.GetCode() : e_General, named ? reason : path + ": " + reason);
}

}  // namespace AVBased
