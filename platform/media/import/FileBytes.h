#pragma once

#include <optional>

#include "KavroBased/CFileStream.h"
#include "KavroBased/service/Guard.h"

namespace AVBased {

// What a source of a file answers to "IKavroStream": the file's bytes, opened when they are first asked for.
class CFileBytes {
 public:
  KavroBased::IKavroStream* Get(const std::string& path) {  // stays this object's; null with a reason
    if (!stream_) Guard([&] { stream_.emplace(path, toRead); });
    return stream_ ? &*stream_ : nullptr;
  }

 private:
  static constexpr unsigned short toRead = 0;

  std::optional<KavroBased::CFileStream> stream_;
};

}  // namespace AVBased
