#pragma once

#include <string>

namespace KavroBased {

// Reserves a name for a temporary file and creates no file. No two are ever the same, in this process or
// another.
class CTmpFile {
 public:
  CTmpFile(const std::string& folder, const std::string& ext);  // "" is the system's temporary folder
  ~CTmpFile();
  CTmpFile(const CTmpFile&) = delete;
  CTmpFile& operator=(const CTmpFile&) = delete;

  void SetOwned(bool owned) { owned_ = owned; }  // an owned file goes with this object; off at first
  const std::string& GetFilePathName() const { return path_; }

 private:
  std::string path_;
  bool owned_ = false;
};

}  // namespace KavroBased
