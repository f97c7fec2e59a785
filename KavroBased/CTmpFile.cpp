/*
 * Builds a unique file name in a folder, by default the system's temporary one, and removes the
 * file at the end if it is owned.
 */
#include "KavroBased/CTmpFile.h"

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <filesystem>
#include <random>

#include "KavroBased/Paths.h"

namespace KavroBased {

CTmpFile::CTmpFile(const std::string& folder, const std::string& ext) {
  static std::atomic<unsigned> count = 0;
  std::random_device random;
  char name[40];
  // At most 29 characters and the zero, so 40 suffice.
  std::snprintf(name, sizeof name, "tmpf%x-%08x%08x", ++count, random(), random());
  path_ = include_path_backslash(folder.empty() ? std::filesystem::temp_directory_path().string() : folder) +
          name + ext;
}

CTmpFile::~CTmpFile() {
  if (owned_) ::unlink(path_.c_str());
}

}  // namespace KavroBased
