#include "KavroBased/Paths.h"

#include <filesystem>

#include "KavroBased/Texts.h"

namespace KavroBased {

std::string extract_file_path(const std::string& path) { return path.substr(0, path.rfind('/') + 1); }

std::string extract_file_name(const std::string& path) {
  const std::string trimmed = TrimRight(path, "/");
  return trimmed.substr(trimmed.rfind('/') + 1);
}

std::string extract_file_ext(const std::string& path) {
  const size_t dot = path.find_last_of("./\\");
  return dot == std::string::npos || path[dot] != '.' ? std::string() : path.substr(dot);
}

std::string change_file_ext(const std::string& path, const std::string& ext) {
  return path.substr(0, path.size() - extract_file_ext(path).size()) + ext;
}

std::string include_path_backslash(const std::string& path) { return TrimRight(path, "/") + "/"; }

std::string get_executable_path() { return std::filesystem::read_symlink("/proc/self/exe").string(); }

}  // namespace KavroBased
