#pragma once

#include <string>

namespace KavroBased {

// A file in the making: it goes with this object unless Keep was called. It is written beside its place, so
// that an older one of its name stays until then, and two that are made at once don't mix. It gets the older
// one's owner and rights. What is no plain file, such as a pipe, is written to as it is.
class CNewFile {
 public:
  explicit CNewFile(const std::string& path);  // throws when the older one is protected
  ~CNewFile();
  CNewFile(const CNewFile&) = delete;
  CNewFile& operator=(const CNewFile&) = delete;

  const std::string& GetPath() const { return written_; }  // where to write it
  void Keep();                                             // gives it its name; throws

 private:
  std::string path_, written_;
  bool kept_ = false;
};

}  // namespace KavroBased
